#include "TAVIONE/protection/ProtectionPageModel.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/texts/Texts.h"

ProtectionPageModel::ProtectionPageModel()
{
    connect(&protection, &DNSProtectionModel::changed, this, &ProtectionPageModel::update);
    language_ = Texts::shared().language.observe([this](const QString &) { update(); }, Published<QString>::SkipFirst);
    activity_ = Desktop::shared().isActive.observe(
        [this](bool isActive) {
            if (isActive && isShown_)
                comeBack();
        },
        Published<bool>::SkipFirst | Published<bool>::SkipRepeats);
}

void ProtectionPageModel::setShown(bool isShown)
{
    if (std::exchange(isShown_, isShown) == isShown)
        return;
    Q_EMIT shownChanged();
    if (isShown)
        comeBack();
}

void ProtectionPageModel::update()
{
    makeRows();
    Q_EMIT changed();
}
