/*
 * Turns the cards that CardsManager publishes into rows for the list. Each published list replaces
 * the rows, while open() copies one row into selected_. actOnSelected() works on that copy, so it
 * needs an open() before it.
 */
#include "TAVIONE/cards/CardCarouselModel.h"

#include "TAVIONE/cards/CardActions.h"
#include "TAVIONE/cards/CardsManager.h"

QString CardRow::imageUrl() const
{
    const auto address = card.imageUrl.value_or("");
    // An address without a host, such as icon.png, counts as no image.
    return QUrl(address).host().isEmpty() ? QString() : address;
}

QString CardRow::actionSymbol() const
{
    if (!card.cta)
        return {};
    return card.cta->action.toLower() == "deeplink" ? "arrow.up.forward.app.fill" : "arrow.up.right.square.fill";
}

CardCarouselModel::CardCarouselModel()
{
    cards_ = CardsManager::shared().underButton.observe([this](const QList<MobileCard> &cards) {
        QList<RowList::Row> rows;
        for (const auto &card : cards)
            rows << RowList::Row{QString::number(card.id), QVariant::fromValue(CardRow{card})};
        // The rows are replaced before changed() goes out, so a reader of count gets the new
        // number.
        rows_.set(rows);
        Q_EMIT changed();
    });
}

void CardCarouselModel::appear()
{
    CardsManager::shared().fetch(false);
}

void CardCarouselModel::open(int index)
{
    selected_ = rows_.rows().value(index).value.value<CardRow>();
    if (selected_.card.cta && selected_.card.body.trimmed().isEmpty())
        actOnSelected();
    else
        showsDetail_ = true;
    Q_EMIT changed();
}

void CardCarouselModel::actOnSelected()
{
    if (selected_.card.cta)
        CardActions::shared().handleCardCTA(*selected_.card.cta);
}
