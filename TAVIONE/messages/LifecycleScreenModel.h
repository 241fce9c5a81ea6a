#pragma once

#include "TAVIONE/messages/LifecycleRow.h"

/// The screen that MacBottomSheetHost presents. It keeps the last one while the sheet slides away.
class LifecycleScreenModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool hasHero MEMBER hasHero_ NOTIFY changed)
    Q_PROPERTY(QList<LifecycleRow> rows READ rows NOTIFY changed)
    Q_PROPERTY(int growingGaps READ growingGaps NOTIFY changed)

public:
    LifecycleScreenModel();

    QList<LifecycleRow> rows() const { return rows_; }
    int growingGaps() const { return int(std::ranges::count_if(rows_, &LifecycleRow::gapGrows)); }

    /// What sizes are multiplied by on a screen of this size.
    Q_INVOKABLE static double scaleFor(double width, double height);
    /// Performs a row's action, or "close".
    Q_INVOKABLE static void perform(const QString &action);

Q_SIGNALS:
    void changed();

private:
    void follow();

    bool hasHero_ = false;
    QList<LifecycleRow> rows_;
};
