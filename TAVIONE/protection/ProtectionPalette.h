#pragma once

#include "TAVIUIKit/theme/Theme.h"

/// The colours of the DNS protection's screens, attached to the item that asks. They follow its look:
///
///     Label { color: ProtectionPalette.orange }
class ProtectionPalette : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("attached only")
    QML_ATTACHED(ProtectionPalette)
    Q_PROPERTY(QColor card READ card NOTIFY changed)
    Q_PROPERTY(QColor cardBorder READ cardBorder NOTIFY changed)
    Q_PROPERTY(QColor textSecondary READ textSecondary NOTIFY changed)
    Q_PROPERTY(QColor textTertiary READ textTertiary NOTIFY changed)
    Q_PROPERTY(QColor green READ green NOTIFY changed)
    Q_PROPERTY(QColor cyan READ cyan NOTIFY changed)
    Q_PROPERTY(QColor purple READ purple NOTIFY changed)
    Q_PROPERTY(QColor orange READ orange NOTIFY changed)
    Q_PROPERTY(QColor red READ red NOTIFY changed)
    Q_PROPERTY(QColor redTint READ redTint NOTIFY changed)
    Q_PROPERTY(QColor greenTint READ greenTint NOTIFY changed)
    Q_PROPERTY(QColor subtleFill READ subtleFill NOTIFY changed)
    Q_PROPERTY(QColor pink READ pink NOTIFY changed)
    Q_PROPERTY(QColor yellow READ yellow NOTIFY changed)
    Q_PROPERTY(QColor blue READ blue NOTIFY changed)
    Q_PROPERTY(QColor segmentSelected READ segmentSelected NOTIFY changed)

public:
    static ProtectionPalette *qmlAttachedProperties(QObject *object) { return new ProtectionPalette(object); }
    explicit ProtectionPalette(QObject *object);

    QColor card() const { return theme_.pick(0xff1c1c1e, 0xffffffff); }
    QColor cardBorder() const { return theme_.pick(0x24ffffff, 0x38282e3c); }
    QColor textSecondary() const { return theme_.pick(0x9eebebf5, 0xc7282c38); }
    QColor textTertiary() const { return theme_.pick(0x6bebebf5, 0x9e282c38); }
    QColor green() const { return theme_.pick(0xff67ce67, 0xff1f8a3c); }
    QColor cyan() const { return theme_.pick(0xff6dd0f9, 0xff0a7fb0); }
    QColor purple() const { return theme_.pick(0xffc04fe0, 0xff9a34c7); }
    QColor orange() const { return theme_.pick(0xfff0a35a, 0xff9a4a06); }
    QColor red() const { return theme_.pick(0xffeb534e, 0xffd93636); }
    QColor redTint() const { return theme_.pick(0x29eb534e, 0x1ad93636); }
    QColor greenTint() const { return theme_.pick(0x2967ce67, 0x1f1f8a3c); }
    QColor subtleFill() const { return theme_.pick(0x1aebebf5, 0x14282e3c); }
    QColor pink() const { return theme_.pick(0xffff6b9a, 0xffc2185b); }
    QColor yellow() const { return theme_.pick(0xfff8d748, 0xff8a6a00); }
    QColor blue() const { return theme_.pick(0xff5e9bff, 0xff0a6fe8); }
    QColor segmentSelected() const { return theme_.pick(0xe6636366, 0xffffffff); }

Q_SIGNALS:
    void changed();

private:
    const Theme &theme_;
};
