/*
 * Checks that the mascot's movie stops by itself on its last frame and that a click starts it for
 * one more run.
 */
#include "Gallery/Look.h"

#include <QTest>

TEST(Mascot, PlaysOnceAndAgainAtAClick)
{
    const TestWorld world;
    Page page("PardixHeroView", {}, {320, 240});
    Hands hands(page);
    const auto *movie = hands.item("mascot");
    const auto rests = [movie] { return !movie->property("playing").toBool(); };
    ASSERT_TRUE(waitUntil(rests));
    // Frames count from zero, so a movie of 48 frames rests at 47.
    EXPECT_EQ(movie->property("currentFrame").toInt(), movie->property("frameCount").toInt() - 1);
    look(page, "Resting");

    hands.click(QPoint(10, 100));
    // Checked at once, before the replay can have ended.
    EXPECT_FALSE(rests());
    look(page, "Clicked");
    EXPECT_TRUE(waitUntil(rests));
}
