#pragma once

#include <QColor>
#include <QtQml/qqml.h>

class QQuickItem;

/// The colours that all screens draw with, attached to the item that asks:
///
///     Rectangle { color: Theme.cardBackground }
///
/// They follow the look of the application, light or dark, at once. `Theme.dark: true` on an item
/// fixes the look of all that lies in it.
class Theme : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("attached only")
    QML_ATTACHED(Theme)
    Q_PROPERTY(bool dark READ isDark WRITE fix RESET follow NOTIFY changed)
    /// The look that the person chose, "light" or "dark".
    Q_PROPERTY(QString choice READ choice WRITE choose NOTIFY choiceChanged)

    Q_PROPERTY(QColor appBackgroundTop READ appBackgroundTop NOTIFY changed)
    Q_PROPERTY(QColor appBackgroundBottom READ appBackgroundBottom NOTIFY changed)
    Q_PROPERTY(QColor cardBackground READ cardBackground NOTIFY changed)
    Q_PROPERTY(QColor raisedFill READ raisedFill NOTIFY changed)
    Q_PROPERTY(QColor primaryText READ primaryText NOTIFY changed)
    Q_PROPERTY(QColor secondaryText READ secondaryText NOTIFY changed)
    Q_PROPERTY(QColor tertiaryText READ tertiaryText NOTIFY changed)
    Q_PROPERTY(QColor dividerTint READ dividerTint NOTIFY changed)
    Q_PROPERTY(QColor accentFill READ accentFill NOTIFY changed)
    Q_PROPERTY(QColor linkBlue READ linkBlue NOTIFY changed)
    Q_PROPERTY(QColor accentCyan READ accentCyan NOTIFY changed)
    Q_PROPERTY(QColor positiveText READ positiveText NOTIFY changed)
    Q_PROPERTY(QColor successAccent READ successAccent NOTIFY changed)
    Q_PROPERTY(QColor warningAccent READ warningAccent NOTIFY changed)
    Q_PROPERTY(QColor errorAccent READ errorAccent NOTIFY changed)
    Q_PROPERTY(QColor overlayCardBackground READ overlayCardBackground NOTIFY changed)
    Q_PROPERTY(QColor inputBackground READ inputBackground NOTIFY changed)
    Q_PROPERTY(QColor inputBorder READ inputBorder NOTIFY changed)
    Q_PROPERTY(QColor outline READ outline NOTIFY changed)
    Q_PROPERTY(QColor fieldOutline READ fieldOutline NOTIFY changed)
    Q_PROPERTY(QColor fieldFill READ fieldFill NOTIFY changed)
    Q_PROPERTY(QColor groupFill READ groupFill NOTIFY changed)
    Q_PROPERTY(QColor trackFill READ trackFill NOTIFY changed)
    Q_PROPERTY(QColor chosenFill READ chosenFill NOTIFY changed)
    Q_PROPERTY(QColor hoverFill READ hoverFill NOTIFY changed)
    Q_PROPERTY(QColor pressedFill READ pressedFill NOTIFY changed)
    Q_PROPERTY(QColor bubbleFill READ bubbleFill NOTIFY changed)
    Q_PROPERTY(QColor errorText READ errorText NOTIFY changed)
    Q_PROPERTY(QColor ground READ ground NOTIFY changed)

public:
    static Theme *qmlAttachedProperties(QObject *object);
    /// Sets the look of the whole application.
    static void setApplicationDark(bool dark);
    static bool isApplicationDark();
    /// The chosen look as it is stored, which may be any text at all.
    static QString choice();
    /// Stores the chosen look and applies it to the application.
    static void choose(const QString &look);

    explicit Theme(QObject *object);

    bool isDark() const { return dark_; }
    /// A text colour that is readable on `fill`.
    Q_INVOKABLE static QColor inkOn(const QColor &fill);
    /// The nearest colour that has a contrast of 4.5 to `other`: `Theme.readable(tint, Theme.ground)` for a text.
    Q_INVOKABLE static QColor readable(const QColor &color, const QColor &other);
    /// The contrast ratio of two colours, from 1 to 21, as the guidelines for accessibility count it.
    static double contrast(const QColor &one, const QColor &other);
    void fix(bool dark);
    void follow();

    QColor pick(QRgb dark, QRgb light) const { return QColor::fromRgba(dark_ ? dark : light); }

    QColor appBackgroundTop() const { return pick(0xff1d1f29, 0xffdce0e7); }
    QColor appBackgroundBottom() const { return pick(0xff12141b, 0xffcdd2db); }
    QColor cardBackground() const { return pick(0xff1c1c22, 0xffeceef2); }
    QColor raisedFill() const { return pick(0xff2e2e35, 0xffe1e4ea); }
    QColor primaryText() const { return pick(0xffffffff, 0xff15171c); }
    QColor secondaryText() const { return pick(0x8cebebf5, 0xc7282c38); }
    QColor tertiaryText() const { return pick(0xff98989d, 0xff5c616c); }
    QColor dividerTint() const { return pick(0xff2b2d34, 0x38282e3c); }
    QColor accentFill() const { return pick(0xff0a84ff, 0xff0a5fc8); }
    QColor linkBlue() const { return pick(0xff0a84ff, 0xff0a5fc8); }
    QColor accentCyan() const { return pick(0xff5ac8f5, 0xff0a7fb0); }
    QColor positiveText() const { return pick(0xff32d74b, 0xff156529); }
    QColor successAccent() const { return pick(0xff30d158, 0xff1f8a3c); }
    QColor warningAccent() const { return pick(0xffff9f0a, 0xff9a4a06); }
    QColor errorAccent() const { return pick(0xffff453a, 0xffd93636); }
    QColor overlayCardBackground() const { return pick(0x991c1c1e, 0xffeceef2); }
    QColor inputBackground() const { return pick(0xff3d3d3d, 0xffeceef2); }
    QColor inputBorder() const { return pick(0x52ffffff, 0xff767f90); }

    /// The edge of a surface, and the line between rows.
    QColor outline() const { return pick(0x1fffffff, 0x1f282e3c); }
    QColor fieldOutline() const { return pick(0x33ffffff, 0x47282e3c); }
    QColor fieldFill() const { return pick(0x14ffffff, 0xb3ffffff); }
    /// The background of a form's rows.
    QColor groupFill() const { return pick(0x0dffffff, 0x99ffffff); }
    /// `trackFill` lies behind a bar, a choice or a round button; `chosenFill` marks the chosen option.
    QColor trackFill() const { return pick(0x1affffff, 0x1a282e3c); }
    QColor chosenFill() const { return pick(0xff5c5f6b, 0xffffffff); }
    /// These are laid over what the pointer rests on, and over what it presses.
    QColor hoverFill() const { return pick(0x12ffffff, 0x0f15171c); }
    QColor pressedFill() const { return pick(0x24ffffff, 0x2415171c); }
    QColor bubbleFill() const { return pick(0xff333333, 0xfff4f5f8); }
    /// A shade of `errorAccent` with enough contrast for text.
    QColor errorText() const { return pick(0xffff6961, 0xffab1d1d); }
    /// The ground on which a text is hardest to read.
    QColor ground() const { return pick(0xff2e2e35, 0xffcdd2db); }

Q_SIGNALS:
    void changed();
    void choiceChanged();

private:
    void resolve();
    static void resolveBelow(const QQuickItem &item);

    std::optional<bool> fixed_;
    bool dark_;
};
