#include "Platform/files/Files.h"

#include "Platform/testing/FullDisk.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

TEST(FilesTest, ReplacesAFileWholeAndForItsOwnerOnly)
{
    TestWorld world;
    const auto container = *Files::shared().container("group.example");
    const auto path = container + "/rules/list.json";
    EXPECT_EQ(Files::read(path), std::nullopt);
    EXPECT_EQ(Files::modified(path), std::nullopt);

    ASSERT_TRUE(Files::replace(path, "a long first version"));
    QFile reader(path);
    ASSERT_TRUE(reader.open(QFile::ReadOnly));
    ASSERT_TRUE(Files::replace(path, "second"));
    EXPECT_EQ(reader.readAll(), "a long first version");
    EXPECT_EQ(Files::read(path), "second");
    EXPECT_NEAR(*Files::modified(path), double(QDateTime::currentSecsSinceEpoch()), 60);

    ASSERT_TRUE(Files::append(container + "/log.txt", "one\n"));
    ASSERT_TRUE(Files::append(container + "/log.txt", "two\n"));
    EXPECT_EQ(Files::read(container + "/log.txt"), "one\ntwo\n");

    const auto mine = QFile::ReadUser | QFile::WriteUser | QFile::ReadOwner | QFile::WriteOwner;
    EXPECT_EQ(QFile::permissions(container), mine | QFile::ExeUser | QFile::ExeOwner);
    EXPECT_EQ(QFile::permissions(path), mine);
    EXPECT_EQ(QFile::permissions(container + "/log.txt"), mine);
}

TEST(FilesTest, LeavesTheOldFileWhenTheNewOneCannotBeWritten)
{
    TestWorld world;
    const auto library = Files::shared().library();
    ASSERT_TRUE(Files::replace(library + "/folder/kept", "kept"));
    EXPECT_FALSE(Files::replace(library + "/folder", "a file in the place of a folder"));
    EXPECT_EQ(Files::read(library + "/folder/kept"), "kept");
    EXPECT_EQ(Files::list(library), QStringList("folder"));
    EXPECT_FALSE(Files::replace(library + "/folder/kept/below", "a file below a file"));
}

TEST(FilesTest, AFullDiskEmptiesNoFile)
{
    TestWorld world;
    const auto library = Files::shared().library();
    ASSERT_TRUE(Files::replace(library + "/file", "old"));
    const FullDisk full;
    EXPECT_FALSE(Files::replace(library + "/file", "fits into the buffer"));
    EXPECT_FALSE(Files::replace(library + "/file", QByteArray(100'000, 'x')));
    EXPECT_FALSE(Files::replace(library + "/new", "new"));
    EXPECT_FALSE(Files::append(library + "/file", "more"));
    EXPECT_TRUE(Files::replace(library + "/file", "old"));
    EXPECT_EQ(Files::read(library + "/file"), "old");
    EXPECT_EQ(Files::list(library), QStringList("file"));
}

TEST(FilesTest, MovesListsAndRemoves)
{
    TestWorld world;
    const auto cache = Files::shared().cache();
    EXPECT_TRUE(Files::list(cache).isEmpty());
    for (const auto *name : {"b", "a", "old"})
        Files::replace(cache + "/icons/" + name, name);
    EXPECT_TRUE(Files::move(cache + "/icons/a", cache + "/icons/old"));
    EXPECT_FALSE(Files::move(cache + "/icons/a", cache + "/icons/old"));
    EXPECT_EQ(Files::list(cache + "/icons"), QStringList({"b", "old"}));
    EXPECT_EQ(Files::read(cache + "/icons/old"), "a");
    EXPECT_TRUE(Files::remove(cache + "/icons/b"));
    EXPECT_TRUE(Files::remove(cache + "/icons/b"));
    EXPECT_TRUE(Files::remove(cache + "/icons"));
    EXPECT_TRUE(Files::list(cache).isEmpty());
}

TEST(FilesTest, HasNoContainerWhereNoneCanBe)
{
    TestWorld world;
    const auto container = *Files::shared().container("group.example");
    Files::replace(container + "/taken", {});
    EXPECT_EQ(Files::shared().container(""), std::nullopt);
    EXPECT_EQ(Files::shared().container("group.example/taken"), std::nullopt);
}
