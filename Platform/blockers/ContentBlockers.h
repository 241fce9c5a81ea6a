#pragma once

#include "Platform/tasks/Task.h"

/// Lists of rules by which the person's browser blocks content. A list is named by the path of its file; those of
/// the person and of other programs stay as they are. Ask for one change at a time.
class ContentBlockers {
public:
    static ContentBlockers &shared();
    virtual ~ContentBlockers() = default;

    /// Whether there is a browser that takes such lists.
    virtual bool isSupported() const = 0;
    bool isEnabled(const QString &file) const;
    /// Switching a list on lets the browser block at all, too. False when it failed.
    Task<bool> setEnabled(QString file, bool isOn);
    /// Tells the browser, if it has the list, that the file has changed. False when that failed.
    Task<bool> reload(QString file);

protected:
    /// The addresses of all lists that the browser has.
    virtual QStringList filters() const = 0;
    virtual bool setFilters(const QStringList &addresses) = 0;
    virtual bool isBlocking() const = 0;
    virtual bool startBlocking() = 0;

private:
    bool isListed(const QString &file) const;
    Task<bool> list(QString file);
    Task<bool> replaceListed(QString file, std::optional<QString> copy);
};
