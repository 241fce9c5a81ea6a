#include "TAVIUIKit/theme/Theme.h"

#include "Platform/defaults/Defaults.h"
#include "TAVIUIKit/theme/Appearance.h"

#include <QQuickItem>

namespace {

constexpr auto choiceKey = "tavi.appTheme";

class Application : public QObject {
    Q_OBJECT
public:
    static Application &instance()
    {
        static Application application;
        return application;
    }
    bool dark = true;

Q_SIGNALS:
    void changed();
    void choiceChanged();
};

Theme *themeOf(const QObject *object)
{
    return qobject_cast<Theme *>(qmlAttachedPropertiesObject<Theme>(object, false));
}

double luminance(const QColor &color)
{
    const auto linear = [](double part) {
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

QColor blend(const QColor &from, const QColor &to, float part)
{
    return QColor::fromRgbF(std::lerp(from.redF(), to.redF(), part), std::lerp(from.greenF(), to.greenF(), part),
                            std::lerp(from.blueF(), to.blueF(), part));
}

} // namespace

Theme *Theme::qmlAttachedProperties(QObject *object)
{
    return new Theme(object);
}

void Theme::setApplicationDark(bool dark)
{
    if (std::exchange(Application::instance().dark, dark) != dark)
        Q_EMIT Application::instance().changed();
}

bool Theme::isApplicationDark()
{
    return Application::instance().dark;
}

QString Theme::choice()
{
    return Defaults::standard().get<QString>(choiceKey, "dark");
}

void Theme::choose(const QString &look)
{
    Defaults::standard().set(choiceKey, look);
    applyAppAppearance(appThemeIsDark());
    Q_EMIT Application::instance().choiceChanged();
}

QColor Theme::inkOn(const QColor &fill)
{
    // This is how bright the fill looks: green counts most, blue least.
    const float luma = 0.2126f * fill.redF() + 0.7152f * fill.greenF() + 0.0722f * fill.blueF();
    return luma > 0.55f ? 0xff0d1512 : 0xffffffff;
}

double Theme::contrast(const QColor &one, const QColor &other)
{
    const double ratio = (luminance(one) + 0.05) / (luminance(other) + 0.05);
    return std::max(ratio, 1 / ratio);
}

QColor Theme::readable(const QColor &color, const QColor &other)
{
    const QColor farthest = contrast(other, Qt::black) > contrast(other, Qt::white) ? Qt::black : Qt::white;
    QColor found = blend(other, color, color.alphaF());
    // Black or white always have enough.
    while (contrast(found, other) < 4.5)
        found = blend(found, farthest, 0.03f);
    return found;
}

Theme::Theme(QObject *object) : QObject(object), dark_(isApplicationDark())
{
    connect(&Application::instance(), &Application::changed, this, &Theme::resolve);
    connect(&Application::instance(), &Application::choiceChanged, this, &Theme::choiceChanged);
    if (const auto *item = qobject_cast<QQuickItem *>(object))
        connect(item, &QQuickItem::parentChanged, this, &Theme::resolve);
    resolve();
}

void Theme::fix(bool dark)
{
    fixed_ = dark;
    resolve();
    if (const auto *item = qobject_cast<QQuickItem *>(parent()))
        resolveBelow(*item);
}

void Theme::follow()
{
    fixed_.reset();
    resolve();
    if (const auto *item = qobject_cast<QQuickItem *>(parent()))
        resolveBelow(*item);
}

/// Takes the look of the nearest item around this one that fixes it.
void Theme::resolve()
{
    auto look = fixed_;
    for (const QObject *object = parent(); object && !look;) {
        const auto *item = qobject_cast<const QQuickItem *>(object);
        object = item ? item->parentItem() : object->parent();
        if (const auto *theme = object ? themeOf(object) : nullptr)
            look = theme->fixed_;
    }
    const bool dark = look.value_or(isApplicationDark());
    if (std::exchange(dark_, dark) != dark)
        Q_EMIT changed();
}

void Theme::resolveBelow(const QQuickItem &item)
{
    const auto children = item.childItems();
    for (const auto *child : children) {
        if (auto *theme = themeOf(child))
            theme->resolve();
        resolveBelow(*child);
    }
}

#include "Theme.moc"
