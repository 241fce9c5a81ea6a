#include "Platform/keychain/Keychain.h"

#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

TEST(KeychainTest, X)
{
    QTemporaryDir config;
    qputenv("XDG_CONFIG_HOME", config.path().toUtf8());
    World world;
    auto &keychain = Keychain::shared();
    const KeychainItem item{"service", "account", "group"};
    QElapsedTimer t;
    t.start();
    auto lap = [&](const char *what) {
        printf("%s %lld us\n", what, (long long)t.nsecsElapsed() / 1000);
        t.start();
    };
    EXPECT_EQ(keychain.read(item).status, KeychainStatus::NotFound);
    lap("read none");
    EXPECT_EQ(keychain.add(item, "one"), KeychainStatus::Done);
    lap("add");
    EXPECT_EQ(keychain.add(item, "two"), KeychainStatus::AlreadyExists);
    lap("add again");
    EXPECT_EQ(keychain.read(item).secret, "one");
    lap("read");
    EXPECT_EQ(keychain.save(item, "two"), KeychainStatus::Done);
    lap("save");
    EXPECT_EQ(keychain.remove(item), KeychainStatus::Done);
    lap("remove");
    EXPECT_EQ(keychain.remove(item), KeychainStatus::NotFound);
    lap("remove");
    EXPECT_EQ(await(keychain.unlock()), KeychainStatus::Done);
    lap("unlock");
}
