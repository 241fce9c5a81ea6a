#pragma once

class QPainter;

/// The coloured meteors behind a long wait. They fall at a slant, and burst into drops where they land.
class MeteorEngine {
public:
    struct Meteor {
        double x, y, vx, vy, length, width, hue;
    };
    struct Drop {
        double x, y, vx, vy, size, hue, life;
    };

    /// Moves everything on to `now`, in seconds. A long gap counts as a short one.
    void step(double now, QSizeF size);
    void draw(QPainter &painter) const;

    const std::vector<Meteor> &meteors() const { return meteors_; }
    const std::vector<Drop> &drops() const { return drops_; }

private:
    void spawnMeteor(double width, double baseHue);
    void splash(double x, double groundY, double hue);

    static constexpr double spawnPerSec = 7;

    std::vector<Meteor> meteors_;
    std::vector<Drop> drops_;
    std::optional<double> last_, start_;
    double owed_ = 0;
};
