#include "TAVIONE/launch/MenuBarIcon.h"

#include "Platform/desktop/AnnouncedStart.h"
#include "Platform/keychain/Keychain.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIUIKit/text/SymbolPicture.h"

#include <QPainter>
#include <QStyleHints>

MenuBarIcon::MenuBarIcon()
{
    status_ = VPNManager::shared().effectiveStatus.observe([this](const VPNStatus &) { draw(); });
    QObject::connect(&icon_, &QSystemTrayIcon::activated, &icon_, [this](QSystemTrayIcon::ActivationReason reason) {
        if (reason != QSystemTrayIcon::Trigger)
            return;
        // On Plasma the second click of a double click comes too, and would close the panel again.
        const std::chrono::milliseconds pause(QGuiApplication::styleHints()->mouseDoubleClickInterval());
        const auto now = Clock::shared().uptime();
        if (now - std::exchange(clickedAt_, now) > pause)
            FirstRunCoordinator::shared().togglePanel(icon_.geometry());
    });
    const auto endStart = [this] {
        startEnd_ = Clock::shared().after(AnnouncedStart::announcement, AnnouncedStart::endOurs);
    };
    QObject::connect(&icon_, &QSystemTrayIcon::activated, &icon_, endStart);
    QObject::connect(&menu_, &QMenu::triggered, &icon_, endStart);
    // Where the menu is a window of ours, it would go with the panel. Such trays tell the icon's place.
    QObject::connect(&menu_, &QMenu::aboutToShow, &icon_, [this] {
        if (icon_.geometry().isValid())
            MacWindowManager::shared().closePanel();
    });
    language_ = Texts::shared().language.observe([this](const QString &) { fillMenu(); });
    icon_.setContextMenu(&menu_);
    icon_.setToolTip(localized("app_name"));
    draw();
    icon_.show();
    // So that the first click finds it ready.
    idle_ = Clock::shared().after(1s, [] { MacWindowManager::shared().panel(); });
}

VPNStatus MenuBarIcon::shownStatus()
{
    return VPNManager::shared().effectiveStatus;
}

QString MenuBarIcon::symbolFor(const VPNStatus &status)
{
    switch (status.state) {
    case VPNStatus::connecting:
    case VPNStatus::disconnecting:
        return "shield.lefthalf.filled";
    case VPNStatus::connected:
        return "shield.fill";
    case VPNStatus::disconnected:
    case VPNStatus::error:
        break;
    }
    return "shield";
}

void MenuBarIcon::fillMenu()
{
    auto &windows = MacWindowManager::shared();
    menu_.clear();
    const auto open = [](MacWindowManager::Kind kind) {
        Keychain::shared().hurry();
        FirstRunCoordinator::shared().open(kind);
    };
    menu_.addAction(localized("open_main_window"), &windows, [open] { open(MacWindowManager::Main); });
    menu_.addAction(localized("settings"), &windows, [open] { open(MacWindowManager::Settings); });
    menu_.addSeparator();
    menu_.addAction(localized("quit_button"), qApp, &QCoreApplication::quit);
}

QImage MenuBarIcon::pictureFor(const VPNStatus &status, int size)
{
    // No desktop says what colour its bar has. These show on black and on white, and their shadow on what lies between.
    const QString symbol = symbolFor(status);
    const QColor color = symbol == "shield.fill" ? 0x22a447 : symbol == "shield" ? 0x8c919b : 0xd18400;
    const int margin = std::max(1, size / 11);
    const auto shield = [&](const QColor &ink) { return SymbolPicture::draw(symbol, size - 2 * margin, ink); };

    QImage picture(size, size, QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.drawImage(margin, margin + 1, shield(QColor(0, 0, 0, 110)));
    painter.drawImage(margin, margin, shield(color));
    return picture;
}

void MenuBarIcon::draw()
{
    const VPNStatus status = shownStatus();
    auto &icon = icons_[symbolFor(status)];
    if (icon.isNull()) {
        for (const int size : {16, 22, 24, 32, 48})
            icon.addPixmap(QPixmap::fromImage(pictureFor(status, size)));
    }
    if (icon.cacheKey() == icon_.icon().cacheKey())
        return;
    icon_.setIcon(icon);
    // GNOME may miss a change that closely follows another, and on a busy computer the first reminder too.
    const auto remind = [this] { icon_.setIcon(icon_.icon()); };
    reminders_[0] = Clock::shared().after(0.5s, remind);
    reminders_[1] = Clock::shared().after(3s, remind);
}
