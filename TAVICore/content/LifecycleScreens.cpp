#include "TAVICore/content/LifecycleScreens.h"

#include "Platform/json/Json.h"

JSON_FIELDS(LifecycleScreen, sections)
JSON_FIELDS(LifecycleScreenShownBody, ackKey)

void LifecycleFlip::fields(JsonFields &json)
{
    json.lenient(NAMED(text, color, intervalMs));
}

void LifecycleSectionStyle::fields(JsonFields &json)
{
    json.lenient(NAMED(fontSize, fontWeight, color, align, boxed, offsetLines, flip));
}

void LifecycleSection::fields(JsonFields &json)
{
    if (!json.lenient(NAMED(id)) && json.isReading())
        id = QUuid::createUuid().toString(QUuid::WithoutBraces);
    json.lenient(NAMED(type, text, buttonText, buttonAction, style));
}

void LifecycleScreensResponse::fields(JsonFields &json)
{
    json(NAMED(version));
    json.lenientEntries(NAMED(screens));
}

void LifecycleNextResponse::fields(JsonFields &json)
{
    json(NAMED(screenId, action, ackKey));
    json.defaulted(NAMED(params));
}

LifecycleButtonAction LifecycleButtonAction::fromWire(const std::optional<QString> &text)
{
    const QString action = text.value_or("");
    if (action.isEmpty() || action == "close")
        return {Close};
    if (action == "enter_app")
        return {EnterApp};
    if (action == "open_settings")
        return {OpenSettings};
    if (action.startsWith("deeplink:"))
        return {Deeplink, action.sliced(9)};
    return {Unknown, action};
}
