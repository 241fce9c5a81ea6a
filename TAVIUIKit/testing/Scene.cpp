#include "TAVIUIKit/testing/Scene.h"

#include "TAVIUIKit/UIKit.h"

#include <gtest/gtest.h>

#include <QQmlComponent>
#include <QQmlEngine>

Scene::Scene(const QByteArray &markup, QSize size)
{
    installUIKit(*view_.engine());
    auto *component = new QQmlComponent(view_.engine(), &view_);
    component->setData("import QtQuick\nimport TAVIUIKit\n" + markup, QUrl("qrc:/Scene.qml"));
    view_.setContent(component->url(), component, component->create());
    if (!view_.rootObject())
        throw std::runtime_error(component->errorString().toStdString());
    view_.setResizeMode(QQuickView::SizeRootObjectToView);
    view_.resize(size);
    turnTo(view_);
}

void Scene::set(const char *property, const QVariant &value)
{
    EXPECT_TRUE(view_.rootObject()->setProperty(property, value)) << property;
    settle();
}
