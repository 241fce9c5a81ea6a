#pragma once

/// Ctrl+Q quits, Ctrl+W closes the window, Ctrl+comma opens the settings: in every window, also while a sheet is open,
/// which would keep them from shortcuts of the markup.
class Shortcuts : public QObject {
public:
    Shortcuts();

private:
    bool eventFilter(QObject *object, QEvent *event) override;
};
