#include "TAVIUIKit/tests/Scene.h"

#include "TAVIUIKit/UIKit.h"

#include <gtest/gtest.h>

#include <QQmlComponent>
#include <QQmlEngine>
#include <QTest>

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
    view_.show();
    view_.requestActivate();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&view_));
}

QObject *Scene::object(const QString &name) const
{
    // Popups hang their content on the window, not on the item that declares them.
    auto *found = view_.rootObject()->findChild<QObject *>(name);
    const std::function<QObject *(QQuickItem *)> search = [&](QQuickItem *item) -> QObject * {
        if (item->objectName() == name)
            return item;
        for (auto *child : item->childItems())
            if (auto *object = search(child))
                return object;
        return nullptr;
    };
    if (!found)
        found = search(view_.contentItem());
    EXPECT_TRUE(found) << "no " << name.toStdString();
    return found;
}

void Scene::set(const char *property, const QVariant &value)
{
    EXPECT_TRUE(view_.rootObject()->setProperty(property, value)) << property;
    settle();
}

void Scene::press(Qt::Key key, Qt::KeyboardModifiers modifiers)
{
    QTest::keyClick(&view_, key, modifiers);
    settle();
}

void Scene::click(const QString &name)
{
    const auto *target = item(name);
    click(target->mapToScene(QPointF(target->width() / 2, target->height() / 2)).toPoint());
}

void Scene::click(QPoint place)
{
    QTest::mouseClick(&view_, Qt::LeftButton, Qt::NoModifier, place);
    settle();
}

QString Scene::focus() const
{
    const auto *item = view_.activeFocusItem();
    while (item && item->objectName().isEmpty())
        item = item->parentItem();
    return item ? item->objectName() : QString();
}

QStringList Scene::tabRound()
{
    QStringList reached;
    for (press(Qt::Key_Tab); !reached.contains(focus()) && reached.size() < 100; press(Qt::Key_Tab))
        reached << focus();
    return reached;
}
