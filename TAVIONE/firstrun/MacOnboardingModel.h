#pragma once

#include <QtQml/qqmlregistration.h>

/// The tour that the settings open. It only informs: its last page gives no consent.
class MacOnboardingModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(int totalPages MEMBER totalPages CONSTANT)
    /// Where there is none, the tour doesn't send anybody to its icon.
    Q_PROPERTY(bool hasTray READ hasTray CONSTANT)
    Q_PROPERTY(int currentPage MEMBER currentPage_ NOTIFY changed)
    Q_PROPERTY(bool isAtEnd READ isAtEnd NOTIFY changed)

public:
    static constexpr int totalPages = 7;

    MacOnboardingModel();

    static bool hasTray();
    bool isAtEnd() const { return currentPage_ == totalPages - 1; }

    Q_INVOKABLE void back();
    Q_INVOKABLE void forward();
    Q_INVOKABLE void finish();

Q_SIGNALS:
    void changed();

private:
    int currentPage_ = 0;
};
