#pragma once

#include "Platform/values/Observation.h"
#include "TAVICore/content/HomeContent.h"
#include "TAVIUIKit/forms/RowList.h"

#include <QtQml/qqmlregistration.h>

struct CardRow {
    Q_GADGET
    QML_VALUE_TYPE(cardRow)
    Q_PROPERTY(QString title READ title CONSTANT)
    Q_PROPERTY(QString body READ body CONSTANT)
    Q_PROPERTY(QString imageUrl READ imageUrl CONSTANT)
    /// The text and symbol of the card's button; both are empty if it has none.
    Q_PROPERTY(QString actionText READ actionText CONSTANT)
    Q_PROPERTY(QString actionSymbol READ actionSymbol CONSTANT)

public:
    MobileCard card;

    QString title() const { return card.title; }
    QString body() const { return card.body; }
    QString imageUrl() const;
    QString actionText() const { return card.cta ? card.cta->label : QString(); }
    QString actionSymbol() const;

    bool operator==(const CardRow &) const = default;
};

/// The service's cards below the connect control, and the one that is opened.
class CardCarouselModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QAbstractListModel *cards READ cards CONSTANT)
    Q_PROPERTY(int count READ count NOTIFY changed)
    Q_PROPERTY(bool showsDetail MEMBER showsDetail_ NOTIFY changed)
    /// The opened card, which stays as it is when the list changes.
    Q_PROPERTY(CardRow selected MEMBER selected_ NOTIFY changed)

public:
    CardCarouselModel();

    QAbstractListModel *cards() { return &rows_; }
    int count() const { return rows_.rowCount(); }

    Q_INVOKABLE void appear();
    /// Shows the card's detail, or runs its action at once if it has one and no body text.
    Q_INVOKABLE void open(int index);
    Q_INVOKABLE void actOnSelected();

Q_SIGNALS:
    void changed();

private:
    RowList rows_;
    bool showsDetail_ = false;
    CardRow selected_;
    Observation cards_;
};
