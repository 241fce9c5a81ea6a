/*
 * Puts Defaults, a store of typed values in an SQLite file, through wrong types, failed steps,
 * killed writers, damage, full disks, held locks and homes on a network. Many tests open one file
 * through several objects or processes, so that a value is read back from the disk and not from
 * the memory of the object that set it. The callback given to the constructor counts refusals, and
 * its last argument chooses the way of working for a network, which avoids SQLite's write-ahead
 * log where it can.
 */
#include "Platform/defaults/Defaults.h"

#include "Platform/files/Files.h"
#include "Platform/testing/FullDisk.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/TestWorld.h"

#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sqlite3.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>

namespace {

constexpr auto onNetwork = true;

/// From now on every lock on a file fails in this process, as on NFS without its lock service.
void loseLocks()
{
    constexpr auto read = BPF_LD | BPF_W | BPF_ABS, unlessEqual = BPF_JMP | BPF_JEQ | BPF_K, answer = BPF_RET | BPF_K;
    // The filter loads the number of the system call; anything but fcntl jumps three steps ahead,
    // to the last one, which allows it. For fcntl it loads the command, and anything but F_SETLK
    // jumps one step ahead to the same place. What is left gets ENOLCK.
    sock_filter steps[] = {
        BPF_STMT(read, offsetof(seccomp_data, nr)),      BPF_JUMP(unlessEqual, SYS_fcntl, 0, 3),
        BPF_STMT(read, offsetof(seccomp_data, args[1])), BPF_JUMP(unlessEqual, F_SETLK, 0, 1),
        BPF_STMT(answer, SECCOMP_RET_ERRNO | ENOLCK),    BPF_STMT(answer, SECCOMP_RET_ALLOW),
    };
    const sock_fprog program{std::size(steps), steps};
    // Without this the kernel takes no filter from an unprivileged process. A filter can't be
    // removed again, so this belongs in a process of its own.
    prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
    ASSERT_EQ(prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program), 0);
}

} // namespace

TEST(DefaultsTest, ReadsOnlyWhatHasTheRightType)
{
    TestWorld world;
    auto &defaults = Defaults::standard();
    defaults.set("flag", true);
    defaults.set("count", 3);
    defaults.set("half", 0.5);
    defaults.set("whole", 4.0);
    defaults.set("large", qint64(1) << 40);
    defaults.set("text", "3");
    defaults.set("names", QStringList({"a", "b"}));
    defaults.set("mixed", QVariantList({"a", 1}));

    EXPECT_EQ(defaults.get<bool>("flag"), true);
    // QVariant by itself would turn true into 1 and the text "3" into 3; here a value of another
    // kind reads as missing.
    EXPECT_EQ(defaults.get<int>("flag"), std::nullopt);
    EXPECT_EQ(defaults.get<double>("flag"), std::nullopt);
    EXPECT_EQ(defaults.get<bool>("count"), std::nullopt);
    EXPECT_EQ(defaults.get<double>("count"), 3.0);
    EXPECT_EQ(defaults.get<int>("half"), std::nullopt);
    // A number without a fraction may be read as an int, so 4.0 gives 4 while 0.5 gives nothing.
    EXPECT_EQ(defaults.get<int>("whole"), 4);
    // 2 to the power of 40 doesn't fit into 32 bits, and gives nothing instead of a number cut
    // short.
    EXPECT_EQ(defaults.get<int>("large"), std::nullopt);
    EXPECT_EQ(defaults.get<qint64>("large"), qint64(1) << 40);
    EXPECT_EQ(defaults.get<int>("text"), std::nullopt);
    EXPECT_EQ(defaults.get<QByteArray>("text"), std::nullopt);
    EXPECT_EQ(defaults.get<QStringList>("names"), QStringList({"a", "b"}));
    // A single number among the texts makes the whole list unreadable as texts.
    EXPECT_EQ(defaults.get<QStringList>("mixed"), std::nullopt);
    EXPECT_EQ(defaults.get("missing", 7), 7);
    EXPECT_FALSE(Defaults::suite("other").has("flag"));
}

TEST(DefaultsTest, KeepsEveryKindOfValueOnDisk)
{
    const QTemporaryDir folder;
    const auto file = folder.filePath("defaults");
    const auto date = QDateTime::fromMSecsSinceEpoch(1'700'000'000'123);
    const QVariantMap nested{{"list", QVariantList{1, 2.5, true, QVariantMap{{"ключ", "值"}}}},
                             {"none", QVariantMap()}};
    // The length is given because the bytes contain zeros, at which a plain C string would end.
    const QByteArray bytes("\0\xff\0", 3);
    {
        Defaults defaults(file);
        defaults.set("date", date);
        defaults.set("nested", nested);
        defaults.set("bytes", bytes);
        defaults.set("gone", 1);
        // An invalid QVariant removes the key.
        defaults.set("gone", QVariant());
    }
    // The first object is closed by now, so everything below comes from the file.
    Defaults defaults(file);
    EXPECT_EQ(defaults.get<QDateTime>("date"), date);
    EXPECT_EQ(defaults.get<QVariantMap>("nested"), nested);
    EXPECT_EQ(defaults.get<QByteArray>("bytes"), bytes);
    EXPECT_FALSE(defaults.has("gone"));
    EXPECT_EQ(QFile::permissions(file) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
}

TEST(DefaultsTest, TakesBackAStepThatFailed)
{
    TestWorld world;
    auto &defaults = Defaults::standard();
    defaults.set("a", 1);
    EXPECT_THROW(defaults.transaction([&] {
        // Raises 1 to 2, which the transaction itself can see. The exception then takes the step
        // back and still reaches the caller.
        defaults.update<int>("a", [](auto a) { return *a + 1; });
        EXPECT_EQ(defaults.get("a", 0), 2);
        throw std::runtime_error("failed");
    }),
                 std::runtime_error);
    EXPECT_EQ(defaults.get("a", 0), 1);
    // An update that returns nothing removes the key.
    defaults.update<int>("a", [](auto) { return std::nullopt; });
    EXPECT_FALSE(defaults.has("a"));
}

class DefaultsWritersTest : public testing::TestWithParam<bool> {};

INSTANTIATE_TEST_SUITE_P(OnDiskAndNetwork, DefaultsWritersTest, testing::Values(!onNetwork, onNetwork));

// Each writer counts its own steps and all steps together. One of them is killed again and again.
TEST_P(DefaultsWritersTest, LoseNothingWhenOneOfThemIsKilled)
{
    const QTemporaryDir folder;
    const auto file = folder.filePath("defaults");
    // Each step sets a key of its own, then raises the writer's count and the common one in a
    // single transaction. A kill between the two must leave neither, or the sums at the end won't
    // agree.
    const auto write = [&file](const QString &own, int steps) {
        Defaults defaults(file, [] {}, GetParam());
        for (int step = 0; step < steps; ++step) {
            defaults.set(own + QString::number(step), step);
            defaults.transaction([&] {
                for (const auto &key : {own, QString("all")})
                    defaults.update<int>(key, [](auto count) { return count.value_or(0) + 1; });
            });
            EXPECT_TRUE(defaults.has(own + "0"));
            // Without a log there is no queue, and a pause is all that lets another writer in.
            QThread::msleep(GetParam() ? 3 : 0);
        }
    };

    Defaults defaults(file, [] {}, GetParam());
    const int steps = GetParam() ? 100 : 500;
    OtherProcess steady([&] { write("steady", steps); });
    // 500 steps make ten rounds, and the 100 on a network make two. Each round waits until its
    // writer has counted more than five steps beyond the last round, so that the kill meets it at
    // work.
    for (int round = 0; round < steps / 50; ++round) {
        const int before = defaults.get("killed", 0);
        OtherProcess killed([&] { write("killed", 1'000'000); });
        ASSERT_TRUE(waitUntil([&] { return defaults.get("killed", 0) > before + 5; }));
    }
    steady.join();
    EXPECT_EQ(defaults.get("steady", 0), steps);
    // Holds only if no transaction was lost or half done, whichever writer it came from.
    EXPECT_EQ(defaults.get("all", 0), steps + defaults.get("killed", 0));
    for (int step = 0; step < steps; ++step)
        ASSERT_EQ(defaults.get("steady" + QString::number(step), -1), step);
}

TEST(DefaultsTest, DamageCostsWhatIsDamagedOnce)
{
    const RecordedLog log;
    const QTemporaryDir folder;
    const auto file = folder.filePath("defaults");
    // This is no SQLite file at all, so it is set aside under another name and a new one is begun.
    Files::replace(file, QByteArray(5000, 'x'));
    Defaults(file).set("kept", 1);
    EXPECT_TRUE(QFile::exists(file + ".damaged"));

    sqlite3 *database = nullptr;
    sqlite3_open(qUtf8Printable(file), &database);
    // Writes past Defaults a row whose single byte isn't a value it can read. Only that key may be
    // lost; "kept" has to stay.
    EXPECT_EQ(sqlite3_exec(database, "INSERT INTO defaults VALUES ('cut', x'41')", nullptr, nullptr, nullptr),
              SQLITE_OK);
    sqlite3_close(database);
    const Defaults defaults(file);
    EXPECT_FALSE(defaults.has("cut"));
    EXPECT_EQ(defaults.get<int>("kept"), 1);
}

TEST(DefaultsTest, DamageThatOnlyWritingWouldMeetIsFoundAtOnce)
{
    const RecordedLog log;
    const QTemporaryDir folder;
    const auto file = folder.filePath("defaults");
    Defaults(file).set("old", 1);
    const auto sound = *Files::read(file);
    // SQLite keeps the count of free pages in four bytes from offset 36, the lowest one last. An
    // "x" there claims 120 free pages.
    const qsizetype countOfFreePages = 39;
    // The second place lies in the stored text of the table's definition, where the column would
    // then be called "xalue".
    for (const auto place : {countOfFreePages, sound.indexOf("value BLOB")}) {
        Files::replace(file, QByteArray(sound).replace(place, 1, "x"));
        // 9000 bytes are more than SQLite's usual page of 4096 holds, so this write needs further
        // pages and can't pass by a wrong count of free ones.
        Defaults(file).set("new", QByteArray(9000, 'x'));
        EXPECT_TRUE(Defaults(file).has("new")) << place;
    }
}

TEST(DefaultsTest, AFullDiskLosesNothingThatWasKept)
{
    const QTemporaryDir folder;
    const auto file = folder.filePath("defaults");
    Defaults(file).set("old", 1);
    const auto crashed = folder.filePath("crashed");
    // Leaving by _exit() skips the destructor, so the database is never closed and its files stay
    // as after a crash.
    OtherProcess([&] {
        Defaults defaults(crashed);
        defaults.set("old", 1);
        _exit(0);
    }).join();
    OtherProcess program([&] {
        const RecordedLog log;
        // Writing beyond the size limit raises this signal, which would end the process. Ignored,
        // it leaves a write that fails with an error.
        std::signal(SIGXFSZ, SIG_IGN);
        const auto setRoom = [](rlim_t bytes) {
            // Only the soft limit changes. The hard one stays open, so that the room can be given
            // back later.
            const rlimit limit{bytes, RLIM_INFINITY};
            setrlimit(RLIMIT_FSIZE, &limit);
        };
        int refusals = 0;
        setRoom(0);
        EXPECT_EQ(Defaults(file, [&] { ++refusals; }).get<int>("old"), 1);
        EXPECT_EQ(Defaults(crashed).get<int>("old"), 1);
        setRoom(RLIM_INFINITY);
        EXPECT_EQ(Defaults(crashed).get<int>("old"), 1);
        Defaults defaults(file, [&] { ++refusals; });
        setRoom(0);
        defaults.set("new", 2);
        EXPECT_EQ(defaults.get<int>("new"), 2);
        setRoom(RLIM_INFINITY);
        // Counts for both objects that got the callback: the one opened without room and the one
        // that had to write without it.
        EXPECT_EQ(refusals, 2);
        // The next write that finds room also takes along what was kept back, so a fresh object
        // reads "new" as 2.
        defaults.set("later", 3);
        EXPECT_EQ(Defaults(file).get<int>("new"), 2);
    });
    EXPECT_TRUE(program.join());
}

TEST(DefaultsTest, ItSaysWhetherRemovedValuesHaveLeftTheDisk)
{
    const QTemporaryDir folder;
    const RecordedLog log;
    Defaults defaults(folder.filePath("defaults"));
    const QString secret = "robin@example.org";
    defaults.set("user", secret);
    defaults.remove("user");
    // Searches the raw bytes of each file in the folder, since SQLite can leave a removed value in
    // free space or in its log.
    const auto isOnDisk = [&] {
        return std::ranges::any_of(Files::list(folder.path()), [&](const QString &name) {
            return Files::read(folder.filePath(name)).value_or("").contains(secret.toUtf8());
        });
    };
    {
        const FullDisk full;
        // Erasing has to write as well. Without room it must report false, and the text is indeed
        // still found.
        EXPECT_FALSE(defaults.eraseTraces());
    }
    EXPECT_TRUE(isOnDisk());
    EXPECT_TRUE(defaults.eraseTraces());
    EXPECT_FALSE(isOnDisk());
}

TEST(DefaultsTest, WhatIsOpenedOnAFullDiskIsWrittenOnceThereIsRoom)
{
    const QTemporaryDir folder;
    const auto file = folder.filePath("defaults"), missing = folder.filePath("missing");
    {
        Defaults before(file);
        before.set("old", 1);
        before.set("theirs", 1);
    }
    const RecordedLog log;
    // Optional, so that the disk can be freed in the middle of the test while the objects stay
    // open.
    std::optional<FullDisk> full(std::in_place);
    Defaults defaults(file), first(missing);
    defaults.set("old", 2);
    defaults.set("theirs", 2);
    first.set("new", 1);
    EXPECT_EQ(defaults.get<int>("old"), 2);
    full.reset();
    // A fresh object still sees 1, as the 2 exists only in the memory of the object that set it.
    EXPECT_EQ(Defaults(file).get<int>("old"), 1);
    Defaults(file).set("theirs", 3);

    // This write also brings out what was kept back. "old" becomes 2, but "theirs" was changed in
    // the file meanwhile and stays at 3.
    defaults.set("later", 4);
    EXPECT_EQ(defaults.get<int>("theirs"), 3) << "newer than what was kept back";
    Defaults(file).set("later", 5);
    EXPECT_EQ(defaults.get<int>("later"), 5);
    // Even removing a key that doesn't exist is occasion enough to write out "new".
    first.remove("other");
    for (const auto &[name, key, value] : {std::tuple(file, "old", 2), {file, "theirs", 3}, {missing, "new", 1}})
        EXPECT_EQ(Defaults(name).get<int>(key), value) << key;
}

TEST(DefaultsTest, AStoppedWriterIsWaitedForOnce)
{
    const RecordedLog log;
    const QTemporaryDir folder;
    Defaults stopped(folder.filePath("defaults")), ours(folder.filePath("defaults"));
    // The open transaction holds the lock for writing all through this block, so nothing that ours
    // sets can reach the file yet.
    stopped.transaction([&] {
        stopped.set("both", "theirs");
        ours.set("both", "ours");
        // Starts after the first set() has had its wait. The calls that follow must not wait
        // again, and still read their own values.
        const QDeadlineTimer limit(4000);
        ours.transaction([&] { ours.set("a", 1), ours.set("b", 2); });
        EXPECT_FALSE(limit.hasExpired());
        EXPECT_EQ(ours.get<int>("b"), 2);
    });
    // The lock is free now, so this write takes "a" and "b" along. "both" keeps the value that
    // reached the file in the meantime.
    ours.set("c", 3);
    EXPECT_EQ(stopped.get<int>("a"), 1);
    EXPECT_EQ(ours.get<QString>("both"), "theirs");
}

TEST(DefaultsTest, WhatWasReadCountsWhileAnotherProgramHoldsTheFile)
{
    const RecordedLog log;
    const QTemporaryDir folder;
    const auto file = folder.filePath("defaults");
    Defaults defaults(file, [] {}, onNetwork);
    defaults.set("consent", true);
    defaults.set("theirs", 1);
    // Reading makes the value known to this object before another one changes it to 2.
    EXPECT_EQ(defaults.get<int>("theirs"), 1);
    Defaults(file, [] {}, onNetwork).set("theirs", 2);

    sqlite3 *other = nullptr;
    sqlite3_open(qUtf8Printable(file), &other);
    // Without a write-ahead log an exclusive transaction shuts out readers too, so the file can't
    // be read until this handle is closed.
    ASSERT_EQ(sqlite3_exec(other, "BEGIN EXCLUSIVE", nullptr, nullptr, nullptr), SQLITE_OK);
    settle();
    EXPECT_EQ(defaults.get<bool>("consent"), true);
    settle();
    // The wait was spent on "consent". This read must give the known 1 without another one.
    const QDeadlineTimer limit(4000);
    EXPECT_EQ(defaults.get<int>("theirs"), 1);
    EXPECT_FALSE(limit.hasExpired()) << "it is waited for once";
    // Closing rolls back the open transaction and frees the file, so the 2 can be read at last.
    sqlite3_close(other);
    settle();
    EXPECT_EQ(defaults.get<int>("theirs"), 2);
}

TEST(DefaultsTest, AHomeWithoutLocksIsReadAtOnceAndLeftAlone)
{
    const QTemporaryDir folder;
    const auto file = folder.filePath("defaults");
    Defaults(file).set("old", 1);
    OtherProcess program([&] {
        const RecordedLog log;
        // Must come before the file is opened, so that already the first lock fails.
        loseLocks();
        const QDeadlineTimer limit(4000);
        int refusals = 0;
        Defaults defaults(file, [&] { ++refusals; }, onNetwork);
        defaults.set("new", 2);
        EXPECT_EQ(defaults.get<int>("old"), 1);
        EXPECT_EQ(defaults.get<int>("new"), 2);
        EXPECT_EQ(refusals, 2);
        EXPECT_FALSE(limit.hasExpired());
    });
    EXPECT_TRUE(program.join());
    // The new value lived only in the memory of the other process, and the file was left as it
    // was.
    EXPECT_FALSE(Defaults(file).has("new"));
}

TEST(DefaultsTest, AFileThatIsOpenWithALogStaysUsableOnANetwork)
{
    const QTemporaryDir folder;
    const auto file = folder.filePath("defaults");
    // Stays open during the test: SQLite can't give up a write-ahead log while another connection
    // uses it. The second object therefore has to go on with the log, and each sees what the other
    // wrote.
    Defaults before(file);
    before.set("old", 1);
    int refusals = 0;
    Defaults defaults(file, [&] { ++refusals; }, onNetwork);
    defaults.set("new", defaults.get("old", 0) + 1);
    EXPECT_EQ(before.get<int>("new"), 2);
    EXPECT_EQ(refusals, 0);
}

TEST(DefaultsTest, ProgramsThatStartTogetherOnANetworkLeaveTheLogOfAnOlderVersion)
{
    const QTemporaryDir folder;
    for (int round = 0; round < 20; ++round) {
        const auto file = folder.filePath(QString::number(round));
        Defaults(file).set("old", 1);
        // The three processes spin until this common moment, so that they open the file as nearly
        // together as possible.
        const QDeadlineTimer start(20, Qt::PreciseTimer);
        const auto use = [&] {
            while (!start.hasExpired()) {}
            const Defaults defaults(file, [] {}, onNetwork);
            // Keeps the file open for a while, so that the three overlap.
            QThread::msleep(100);
        };
        OtherProcess application(use), widget(use), service(use);
        EXPECT_TRUE(application.join() && widget.join() && service.join());
        // The file says so itself: 2 stands for a log.
        constexpr int journalMode = 18;
        // 1 stands for a rollback journal, so none of the three may have kept the log that the
        // first opening made.
        ASSERT_EQ(Files::read(file)->at(journalMode), 1) << round;
    }
}

TEST(DefaultsTest, TheComputerWhoseDiskHoldsASharedHomeBringsNoLogBack)
{
    const QTemporaryDir folder;
    const auto file = folder.filePath("defaults");
    Defaults(file, [] {}, onNetwork).set("a", 1);
    Defaults(file).set("b", 2);
    // The journal beside the file shows that the second object, though not told of a network, went
    // on without a write-ahead log.
    EXPECT_TRUE(QFile::exists(file + "-journal"));
    // Has to stay open for the check, since SQLite removes a "-wal" file when the last connection
    // closes.
    const Defaults atHome(file);
    EXPECT_FALSE(QFile::exists(file + "-wal"));
}
