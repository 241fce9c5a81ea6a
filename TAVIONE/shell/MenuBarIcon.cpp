#include "TAVIONE/shell/MenuBarIcon.h"

#include "Platform/texts/Texts.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIUIKit/text/SymbolPicture.h"

#include <QPainter>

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
    const QString symbol = symbolFor(VPNManager::shared().status);
    // Most bars are dark, but not all desktops say so: an edge keeps the white apart from a light one.
    const bool onLight = Desktop::shared().scheme == Desktop::Scheme::Light;
    QIcon icon;
    for (const int size : {16, 22, 24, 32, 48}) {
        QPixmap picture(size, size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        const auto edge = SymbolPicture::draw(symbol, size, onLight ? "transparent" : "#80000000");
        for (const QPoint side : {QPoint(1, 0), QPoint(-1, 0), QPoint(0, 1), QPoint(0, -1)})
            painter.drawImage(side, edge);
        painter.drawImage(0, 0, SymbolPicture::draw(symbol, size, onLight ? "#15171c" : "white"));
        painter.end();
        icon.addPixmap(picture);
    }
    icon_.setIcon(icon);
}
