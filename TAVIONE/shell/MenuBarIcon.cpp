#include "TAVIONE/shell/MenuBarIcon.h"

#include "Platform/texts/Texts.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIUIKit/text/SymbolPicture.h"

MenuBarIcon::MenuBarIcon()
{
    status_ = VPNManager::shared().status.observe([this](const VPNStatus &) { draw(); });
    scheme_ = Desktop::shared().scheme.observe([this](Desktop::Scheme) { draw(); });
    QObject::connect(&icon_, &QSystemTrayIcon::activated, &icon_, [this](QSystemTrayIcon::ActivationReason reason) {
        if (reason == QSystemTrayIcon::Trigger)
            MacWindowManager::shared().togglePanel(icon_.geometry());
    });
    language_ = Texts::shared().language.observe([this](const QString &) { fillMenu(); });
    icon_.setContextMenu(&menu_);
    icon_.setToolTip("TAVIONE");
    draw();
    icon_.show();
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
    menu_.addAction(localized("open_main_window"), &windows, &MacWindowManager::showMainWindow);
    menu_.addAction(localized("settings"), &windows, &MacWindowManager::showSettingsWindow);
    menu_.addSeparator();
    menu_.addAction(localized("quit_button"), qApp, &QCoreApplication::quit);
}

void MenuBarIcon::draw()
{
    // The bars of most desktops are dark unless the person asked for light.
    const QColor color = Desktop::shared().scheme == Desktop::Scheme::Light ? "#15171c" : "white";
    const QString symbol = symbolFor(VPNManager::shared().status);
    QIcon icon;
    for (const int size : {16, 22, 24, 32, 48})
        icon.addPixmap(QPixmap::fromImage(SymbolPicture::draw(symbol, size, color)));
    icon_.setIcon(icon);
}
