#pragma once

#include "Platform/desktop/Desktop.h"

/// A desktop that only remembers what it was asked to do.
class TestDesktop : public Desktop {
public:
    QStringList opened;
    QString copied;

    void copy(const QString &text) override { copied = text; }

protected:
    bool openChecked(const QUrl &url) override
    {
        opened << url.toString();
        return true;
    }
};
