/*
 * Runs GnomeWebBlockers against GSettings with a schema compiled for the test and values held in
 * memory, so the person's real browser settings stay untouched. One rule file is taken through its
 * life: missing, present, enabled, changed and disabled. After the steps the test compares the
 * browser's list of filters and the files that lie beside the rules.
 */
#include "Platform/blockers/GnomeWebBlockers.h"
#include "Platform/files/Files.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

/// The two settings of the browser, as it declares them.
static constexpr auto schemas = R"(<schemalist>
    <schema id="org.gnome.Epiphany" path="/org/gnome/epiphany/">
        <key name="content-filters" type="as"><default>['https://own.example/list.json']</default></key>
    </schema>
    <schema id="org.gnome.Epiphany.web"><key name="enable-adblock" type="b"><default>false</default></key></schema>
</schemalist>)";

TEST(ContentBlockersTest, TheBrowserGetsEachVersionUnderANewNameAndKeepsItsOwnLists)
{
    const TestWorld world;
    const QTemporaryDir folder;
    ASSERT_TRUE(Files::replace(folder.filePath("browser.gschema.xml"), schemas));
    ASSERT_EQ(QProcess::execute("glib-compile-schemas", {folder.path()}), 0);
    // Both variables must be set before GSettings is first used, since GLib looks up its schemas
    // and its backend only once.
    qputenv("GSETTINGS_SCHEMA_DIR", folder.path().toUtf8());
    qputenv("GSETTINGS_BACKEND", "memory");
    // Opens filters() to the test.
    struct : GnomeWebBlockers {
        using GnomeWebBlockers::filters;
    } browser;
    const QStringList own{"https://own.example/list.json"};
    // The space and the apostrophe must survive the way into an address within the settings, and
    // back to a path.
    const auto file = folder.filePath("a person's rules/ads.json");
    const auto read = [&] { return Files::read(QUrl(browser.filters().last()).toLocalFile()); };

    ASSERT_TRUE(browser.isSupported());
    EXPECT_FALSE(await(browser.setEnabled(file, true))) << "there is no file yet";
    Files::replace(file, "first");
    // Reloading a file that isn't enabled succeeds, but adds nothing to the list.
    EXPECT_TRUE(await(browser.reload(file)));
    EXPECT_EQ(browser.filters(), own);

    EXPECT_TRUE(await(browser.setEnabled(file, true)));
    EXPECT_TRUE(browser.isEnabled(file));
    EXPECT_FALSE(browser.isEnabled(folder.filePath("a person's rules/trackers.json")));
    EXPECT_EQ(read(), "first");

    const auto first = browser.filters();
    Files::replace(file, "second");
    EXPECT_TRUE(await(browser.reload(file)));
    EXPECT_NE(browser.filters(), first);
    EXPECT_EQ(read(), "second");
    // The two are ads.json and the copy of "second"; the copy of "first" must be gone.
    EXPECT_EQ(Files::list(QFileInfo(file).path()).size(), 2);

    EXPECT_TRUE(await(browser.setEnabled(file, false)));
    EXPECT_EQ(browser.filters(), own);
    EXPECT_EQ(Files::list(QFileInfo(file).path()), QStringList{"ads.json"});
}
