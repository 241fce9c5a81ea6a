#include "TAVIONE/popover/MenuBarPopoverModel.h"

#include "TAVIONE/shell/MacWindowManager.h"

void MenuBarPopoverModel::openSettings() const
{
    MacWindowManager::shared().showSettingsWindow();
}

void MenuBarPopoverModel::openMainWindow() const
{
    MacWindowManager::shared().showMainWindow();
}

void MenuBarPopoverModel::quit() const
{
    QCoreApplication::quit();
}
