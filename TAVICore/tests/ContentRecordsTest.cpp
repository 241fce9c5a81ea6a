/*
 * Decodes what the service sends for the home screen, pictures, cabinet links and lifecycle
 * screens, with faults planted in it. A faulty part falls out and its neighbours stay, but how
 * much goes with it differs: one field, one item or a whole carousel. A reply whose outermost
 * shape is wrong, or which lacks its required part, still fails to decode.
 */
#include "Platform/json/Json.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/content/HomeContent.h"
#include "TAVICore/content/LifecycleScreens.h"
#include "TAVICore/content/RemoteConfig.h"

#include <gtest/gtest.h>

TEST(ContentRecords, APartOfTheHomeScreenCostsOnlyItself)
{
    const auto reply = decode<MobileCardsResponse>(R"({
        "carousels": {
            "under_button": [{"id": 1, "order": 1, "title": "t", "body": "b"}, {"id": 2, "order": 2, "body": "b"}],
            "above_map": [{"id": 3, "order": 1, "title": "t", "body": "b", "tile": {"aspectRatio": 1}}]},
        "tiles": {"aspectRatio": 1.5, "builtin": {"a": {"imageUrl": "HTTPS://example.com/a"}, "b": 5}},
        "rails": {"configs_1": [
            {"id": "1", "imageUrl": "https://example.com", "action": {"type": "app", "value": "settings"}},
            {"id": "2", "imageUrl": "https://example.com"},
            {"id": "3", "imageUrl": "https://example.com", "action": {"type": "url", "value": "x"}}]}})");
    // The second card has no title, and that costs the whole carousel, including its sound first
    // card. The other carousel is untouched.
    EXPECT_TRUE(reply.carousels.underButton.isEmpty());
    ASSERT_EQ(reply.carousels.aboveMap.size(), 1);
    // A tile without an imageUrl is dropped while its card stays.
    EXPECT_FALSE(reply.carousels.aboveMap[0].tile);
    EXPECT_EQ(reply.tiles->builtin.keys(), QStringList("a"));
    // The picture has no ratio of its own and takes the 1.5 of the tiles around it.
    EXPECT_EQ(reply.tiles->image("a")->ratio, 1.5);
    EXPECT_FALSE(reply.tiles->image("b"));
    // In a rail the item is the unit: number 2 has no action and falls out, while 3 stays with "x"
    // as its url.
    ASSERT_EQ(reply.rails->configs1.size(), 2);
    EXPECT_EQ(reply.rails->configs1[1].id, "3");
    EXPECT_EQ(decode<MobileCardsResponse>(encode(reply)), reply);

    // Tiles of the wrong type read as absent. The carousels object may be empty but must be there.
    const auto bare = decode<MobileCardsResponse>(R"({"carousels": {}, "tiles": []})");
    EXPECT_FALSE(bare.tiles || bare.rails);
    EXPECT_FALSE(tryDecode<MobileCardsResponse>(R"({"rails": {}})"));
}

TEST(ContentRecords, OnlySoundPicturesAreShown)
{
    // The columns are address, own ratio, fallback and the ratio shown, where 0 means no picture.
    // An own ratio goes first even when it is out of range: 7 is refused and not rescued by the
    // fallback 1.5. Addresses need https and a host.
    const std::tuple<const char *, std::optional<double>, std::optional<double>, double> cases[] = {
        {"https://example.com/a", {}, 1.5, 1.5},
        {"https://example.com/a", 7, 1.5, 0},
        {"https://example.com/a", 0.3, {}, 0},
        {"https://example.com/a", 4.99, {}, 4.99},
        {"https://example.com/a", {}, {}, 0},
        {"http://example.com/a", 1, {}, 0},
        {"https:///a", 1, {}, 0},
        {"example.com/a", 1, {}, 0},
    };
    for (const auto &[address, ratio, fallback, shown] : cases) {
        const auto picture = MobileTileImage{address, ratio}.resolved(fallback);
        EXPECT_EQ(picture ? picture->ratio : 0, shown) << address;
    }
}

TEST(ContentRecords, CabinetLinksAreReadKeyByKey)
{
    const auto links = decode<CabinetLinksConfig>(R"({"web": "yes", "telegram": true, "telegramUrl": "  ",
        "webLabel": 5, "telegramLabel": " T ", "labels": {"web": {"de": " Konto ", "fr": null, "it": "", "pt": "P"}}})");
    EXPECT_FALSE(links.web || links.telegramUrl || links.webLabel);
    EXPECT_EQ(links.telegram, true);
    // Labels are trimmed, and a null or empty one costs only itself.
    EXPECT_EQ(links.webLabels, (QMap<QString, QString>{{"de", "Konto"}, {"pt", "P"}}));
    // The first argument picks web (true) or telegram (false). The region is dropped when needed,
    // so pt-BR finds pt, and capitals don't matter. Without a label for the language the general
    // one is used, which exists here only for telegram.
    EXPECT_EQ(links.label(true, "pt-BR"), "P");
    EXPECT_EQ(links.label(true, "DE"), "Konto");
    EXPECT_EQ(links.label(true, "fr"), std::nullopt);
    EXPECT_EQ(links.label(false, "fr"), "T");
    // A label of the wrong type, unlike a null, costs the whole map, including the sound "en".
    EXPECT_TRUE(decode<CabinetLinksConfig>(R"({"labels": {"web": {"de": 5, "en": "a"}}})").webLabels.isEmpty());
    EXPECT_FALSE(tryDecode<CabinetLinksConfig>("[]"));
}

TEST(ContentRecords, SectionsOfAScreenSurviveAnything)
{
    const auto screen = decode<LifecycleScreen>(R"({"sections": [
        {"id": 5, "type": "title", "style": {"fontSize": "big", "flip": {"text": "a"}}}, {"style": 1}]})");
    EXPECT_EQ(screen.sections[0].style->flip->text, "a");
    // A bad fontSize is lost alone, while a style that isn't an object is lost as a whole.
    EXPECT_FALSE(screen.sections[0].style->fontSize || screen.sections[1].style);
    EXPECT_EQ(screen.sections[1].type, "paragraph");
    // One id is a number and the other is missing, yet the sections must remain distinguishable.
    EXPECT_NE(screen.sections[0].id, screen.sections[1].id);
    EXPECT_FALSE(tryDecode<LifecycleScreen>("{}"));

    using Action = LifecycleButtonAction;
    // No text means close. The part after "deeplink:" is kept whole, including its own colon, and
    // an unknown word, here one with a wrong capital, is kept as its value.
    const std::pair<std::optional<QString>, Action> actions[] = {
        {{}, {Action::Close}},
        {"close", {Action::Close}},
        {"open_settings", {Action::OpenSettings}},
        {"deeplink:tavi://x", {Action::Deeplink, "tavi://x"}},
        {"Close", {Action::Unknown, "Close"}},
    };
    for (const auto &[text, action] : actions)
        EXPECT_EQ(Action::fromWire(text), action);
}
