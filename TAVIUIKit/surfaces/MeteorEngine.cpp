#include "TAVIUIKit/surfaces/MeteorEngine.h"

#include <QPainter>

namespace {

double between(double low, double high)
{
    return low + QRandomGenerator::global()->generateDouble() * (high - low);
}

double fraction(double value)
{
    return std::fmod(value, 1);
}

QColor tint(double hue, double saturation, double alpha)
{
    return QColor::fromHsvF(float(hue < 0 ? hue + 1 : hue), float(saturation), 1, float(alpha));
}

} // namespace

void MeteorEngine::step(double now, QSizeF size)
{
    const double elapsed = last_ ? std::min(now - *last_, 0.05) : 0;
    last_ = now;
    const double age = now - *(start_ ? start_ : start_ = now);
    // Red at first, then once round the colours in 20 seconds.
    const double baseHue = age < 2 ? 0 : fraction((age - 2) * 0.05);

    for (owed_ += spawnPerSec * elapsed; owed_ >= 1; --owed_)
        spawnMeteor(size.width(), baseHue);

    for (auto &meteor : meteors_) {
        meteor.x += meteor.vx * elapsed;
        meteor.y += meteor.vy * elapsed;
    }
    std::erase_if(meteors_, [&](const Meteor &meteor) {
        if (meteor.y < size.height())
            return meteor.x <= -60 || meteor.x >= size.width() + 60;
        splash(meteor.x, size.height(), meteor.hue);
        return true;
    });

    for (auto &drop : drops_) {
        drop.vy += 900 * elapsed;
        drop.x += drop.vx * elapsed;
        drop.y += drop.vy * elapsed;
        drop.life -= elapsed / 0.85;
    }
    std::erase_if(drops_, [](const Drop &drop) { return drop.life <= 0; });
}

void MeteorEngine::spawnMeteor(double width, double baseHue)
{
    if (width <= 0)
        return;
    const double speed = between(340, 640);
    const double angle = between(-0.5, 0.5);
    meteors_.push_back({.x = between(-40, width + 40),
                        .y = -between(0, 80),
                        .vx = speed * std::sin(angle),
                        .vy = speed * std::cos(angle),
                        .length = between(26, 80),
                        .width = between(1, 3),
                        .hue = fraction(baseHue + between(-0.04, 0.04))});
}

void MeteorEngine::splash(double x, double groundY, double hue)
{
    const int count = QRandomGenerator::global()->bounded(6, 12);
    for (int i = 0; i < count; ++i) {
        const double speed = between(80, 280);
        const double angle = between(-std::numbers::pi, 0);
        drops_.push_back({.x = x,
                          .y = groundY - 1,
                          .vx = speed * std::cos(angle),
                          .vy = speed * std::sin(angle),
                          .size = between(1.5, 3.5),
                          .hue = fraction(hue + between(-0.12, 0.12)),
                          .life = 1});
    }
}

void MeteorEngine::draw(QPainter &painter) const
{
    painter.setRenderHint(QPainter::Antialiasing);
    for (const auto &meteor : meteors_) {
        const double speed = std::max(std::hypot(meteor.vx, meteor.vy), 1.0);
        const QPointF head(meteor.x, meteor.y);
        const QPointF tail = head - QPointF(meteor.vx, meteor.vy) / speed * meteor.length;
        QLinearGradient fade(tail, head);
        fade.setColorAt(0, tint(meteor.hue, 0.85, 0));
        fade.setColorAt(1, tint(meteor.hue, 0.85, 1));
        painter.setPen(QPen(fade, meteor.width, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(tail, head);
        painter.setPen(Qt::NoPen);
        painter.setBrush(tint(meteor.hue, 0.85, 0.9));
        painter.drawEllipse(head, meteor.width, meteor.width);
    }
    painter.setPen(Qt::NoPen);
    for (const auto &drop : drops_) {
        painter.setBrush(tint(drop.hue, 0.8, drop.life));
        painter.drawEllipse(QPointF(drop.x, drop.y), drop.size * drop.life, drop.size * drop.life);
    }
}
