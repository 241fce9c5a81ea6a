#pragma once

#include <QtQml/qqmlregistration.h>

/// The way through the small print: which page lies over the menu, and which documents are on the web instead.
class LegalMenuModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QStringList path MEMBER path_ NOTIFY changed)
    Q_PROPERTY(QString title READ title NOTIFY changed)
    Q_PROPERTY(bool showConsentNotice MEMBER showConsentNotice_ NOTIFY changed)

public:
    QString title() const;

    /// A page is named by the key of its title: a LegalDocumentType, or "legal_open_source_licenses".
    Q_INVOKABLE void open(const QString &page);
    Q_INVOKABLE static bool isOnTheWeb(const QString &page);

Q_SIGNALS:
    void changed();

private:
    QStringList path_;
    bool showConsentNotice_ = false;
};
