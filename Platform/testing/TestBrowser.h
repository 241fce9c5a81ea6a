#pragma once

#include "Platform/blockers/ContentBlockers.h"

/// The browser of a TestWorld: its settings, in memory.
class TestBrowser : public ContentBlockers {
public:
    static TestBrowser &shared() { return static_cast<TestBrowser &>(ContentBlockers::shared()); }

    bool isInstalled = true;
    /// The browser takes no lists, as when an administrator has locked its settings.
    bool refuses = false;
    bool blocks = true;
    QStringList lists;

    bool isSupported() const override { return isInstalled; }

protected:
    QStringList filters() const override { return lists; }
    bool setFilters(const QStringList &addresses) override
    {
        if (!refuses)
            lists = addresses;
        return !refuses;
    }
    bool isBlocking() const override { return blocks; }
    bool startBlocking() override { return blocks = !refuses; }
};
