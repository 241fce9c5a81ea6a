#pragma once

#include "Platform/desktop/Desktop.h"

/// A desktop that only remembers what it was asked to do.
class TestDesktop : public Desktop {
public:
    /// What the person's programs were started with, which other users of the computer can read too.
    QStringList opened;
    QString copied;
    bool hasBrowser = true;

    /// Where the person's browser has got to since the last look: what was opened, or the link behind it.
    QStringList takeVisited();

    bool knowsBrowser() const override { return hasBrowser; }
    void copy(const QString &text) override { copied = text; }

protected:
    bool openChecked(const QUrl &url) override
    {
        opened << url.toString();
        return true;
    }
};
