#pragma once

#include "Platform/tasks/TaskOwner.h"

#include <QQuickTextDocument>

/// Where a link stands in a text.
struct LinkPlace {
    Q_GADGET
    QML_VALUE_TYPE(linkPlace)
    Q_PROPERTY(QString url MEMBER url CONSTANT)
    Q_PROPERTY(int start MEMBER start CONSTANT)
    Q_PROPERTY(int end MEMBER end CONSTANT)

public:
    QString url;
    int start = 0;
    int end = 0;
};

/// One of the service's legal texts: on its way, failed, or there to be read.
class LegalDocumentModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool isLoading MEMBER isLoading_ NOTIFY changed)
    Q_PROPERTY(QString error MEMBER error_ NOTIFY changed)
    /// The document as HTML that is safe to show as rich text.
    Q_PROPERTY(QString htmlContent MEMBER htmlContent_ NOTIFY changed)

public:
    /// Loads the document "privacy_policy", "terms_of_service" or "license_agreement".
    Q_INVOKABLE void load(const QString &documentType);

    Q_INVOKABLE static QString styleSheet(bool isDark);
    /// The links of the shown text in their order, so that the keyboard can step through them.
    Q_INVOKABLE static QList<LinkPlace> linksIn(QQuickTextDocument *shown);
    Q_INVOKABLE static void open(const QString &link);

Q_SIGNALS:
    void changed();

private:
    Task<> fetch(QString documentType);

    bool isLoading_ = true;
    QString error_;
    QString htmlContent_;
    TaskOwner tasks_;
};
