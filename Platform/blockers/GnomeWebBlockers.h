#pragma once

#include "Platform/blockers/ContentBlockers.h"

/// The content filters of GNOME Web, which follows its settings at once.
class GnomeWebBlockers : public ContentBlockers {
public:
    bool isSupported() const override;

protected:
    QStringList filters() const override;
    bool setFilters(const QStringList &addresses) override;
    bool isBlocking() const override;
    bool startBlocking() override;
};
