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
    /// Of its button; without one, the symbol is empty.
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
    /// Stays as it was opened, whatever becomes of the list.
    Q_PROPERTY(CardRow selected MEMBER selected_ NOTIFY changed)

public:
    CardCarouselModel();

    QAbstractListModel *cards() { return &rows_; }
    int count() const { return rows_.rowCount(); }

    Q_INVOKABLE void appear();
    /// A card that has nothing more to say acts at once.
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
