/*
 * Turns a section of a lifecycle screen into the values that a row is drawn with.
 * LifecycleRow::of() takes the defaults of the section's type, then lays the section's own style
 * over them, clamping numbers and falling back to the default for names it doesn't know. Buttons
 * and clocks return early, before the steps for box, plate and flip text. The gaps between rows
 * aren't set here, as they depend on the neighbouring row.
 */
#include "TAVIONE/messages/LifecycleRow.h"

#include "TAVICore/content/LifecycleScreens.h"

namespace {

constexpr QColor white(255, 255, 255);
constexpr QColor accent(48, 209, 88);
constexpr QColor yellow(255, 214, 10);
constexpr QColor warnOrange(255, 159, 10);
constexpr QColor warnRed(255, 69, 58);

QColor faded(QColor color, float opacity)
{
    color.setAlphaF(opacity);
    return color;
}

QColor colorNamed(const std::optional<QString> &name, const QColor &otherwise)
{
    static const QHash<QString, QColor> named{{"white", white},   {"muted", faded(white, 0.62F)}, {"accent", accent},
                                              {"yellow", yellow}, {"warn", warnOrange},           {"danger", warnRed}};
    const auto text = name.value_or("");
    // Only the seven-character form counts as a hex colour: "#30D158" is taken, while "#3D5" goes
    // on to the table of names, isn't found there and gives the fallback.
    if (text.startsWith('#') && text.size() == 7 && QColor::isValidColorName(text))
        return QColor(text);
    return named.value(text.toLower(), otherwise);
}

/// Places without a value go, with their braces.
QString substituted(const std::optional<QString> &raw, const QMap<QString, QString> &params)
{
    static const QRegularExpression place(R"(\{[^}]*\})");
    auto text = raw.value_or("");
    for (const auto &[key, value] : params.asKeyValueRange())
        text.replace('{' + key + '}', value);
    // Runs after the values are filled in, so only unfilled places are left to remove: "Hi
    // {name}{x}" with name = Ann becomes "Hi Ann".
    return text.remove(place);
}

// A type not listed here is drawn as muted text of size 15. The fill matters beyond its colour:
// of() takes a row with a visible fill as one that has a box by default.
LifecycleRow defaultsOf(const QString &type)
{
    if (type == "title")
        return {.color = white, .fontSize = 24, .fontWeight = QFont::Bold};
    if (type == "subtitle")
        return {.color = yellow, .fontSize = 16, .fontWeight = QFont::Medium, .isSubtitle = true};
    if (type == "callout")
        return {.color = accent, .fontSize = 15, .fontWeight = QFont::Medium, .fill = faded(accent, 0.12F)};
    if (type == "card")
        return {
            .color = faded(white, 0.85F), .fontSize = 14, .fill = faded(white, 0.05F), .border = faded(white, 0.07F)};
    if (type == "warn")
        return {.color = faded(white, 0.85F),
                .fontSize = 14,
                .align = Qt::AlignLeft,
                .isWarning = true,
                .fill = faded(warnOrange, 0.12F)};
    if (type == "timer")
        return {.color = warnOrange, .fontSize = 14, .fontWeight = QFont::Medium, .isClock = true};
    if (type == "button_primary" || type == "button_secondary")
        return {.isButton = true, .isPrimary = type == "button_primary"};
    return {.color = faded(white, 0.62F), .fontSize = 15};
}

// Clamps before narrowing to int, so a huge number can't wrap around. A missing value gives the
// fallback, which isn't clamped.
int within(std::optional<qint64> value, qint64 lowest, qint64 highest, int otherwise)
{
    return value ? int(std::clamp(*value, lowest, highest)) : otherwise;
}

} // namespace

LifecycleRow LifecycleRow::of(const LifecycleSection &section, const QMap<QString, QString> &params)
{
    static const QHash<QString, int> weights{
        {"regular", QFont::Normal}, {"medium", QFont::Medium}, {"semibold", QFont::DemiBold}, {"bold", QFont::Bold}};
    static const QHash<QString, int> sides{
        {"left", Qt::AlignLeft}, {"center", Qt::AlignHCenter}, {"right", Qt::AlignRight}};
    const auto style = section.style.value_or(LifecycleSectionStyle());

    auto row = defaultsOf(section.type);
    row.text = substituted(row.isButton ? section.buttonText : section.text, params);
    // One line counts as 22, so the offset stays between -66 and 66: a style asking for -5 lines
    // is held to -3 and gives -66, which is upwards.
    row.offset = 22 * within(style.offsetLines, -3, 3, 0);
    if (row.isButton) {
        row.action = section.buttonAction.value_or("close");
        return row;
    }
    row.color = colorNamed(style.color, row.color);
    // Without a usable colour in the style the symbol turns orange, while the text keeps the
    // colour of its type.
    row.symbolColor = colorNamed(style.color, warnOrange);
    row.fontSize = within(style.fontSize, 10, 40, row.fontSize);
    // Shares the style's size with the text but has its own fallback: a timer without a size has
    // text of 14 and a clock of 13.
    row.clockSize = within(style.fontSize, 10, 40, 13);
    row.fontWeight = weights.value(style.fontWeight.value_or(""), row.fontWeight);
    row.align = sides.value(style.align.value_or(""), row.align);
    if (row.isClock)
        return row;

    const bool isTinted = row.fill.alpha() > 0;
    // A missing `boxed` differs from both answers: a tinted row then keeps its box, and an
    // untinted one gets no plate. A row never has both.
    row.hasBox = isTinted && style.boxed != false;
    row.hasPlate = !isTinted && style.boxed == true;
    if (const auto &flip = style.flip) {
        // Trimming makes a text of nothing but spaces empty, which means that there is no second
        // text.
        row.flipText = substituted(flip->text, params).trimmed();
        row.flipColor = colorNamed(flip->color, row.color);
        row.flipIntervalMs = within(flip->intervalMs, 0, std::numeric_limits<int>::max(), row.flipIntervalMs);
    }
    return row;
}
