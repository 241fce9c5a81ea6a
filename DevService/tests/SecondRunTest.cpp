// The stand-in as a program of its own, started twice in one home.

#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/api/APIError.h"

#include <gtest/gtest.h>

#include <QJsonArray>

/// Starts it alone, and gives what it tells, by the lines' first words.
static QMap<QString, QString> startAlone(QProcess &program)
{
    program.start(QCoreApplication::applicationDirPath() + "/DevService", {});
    QMap<QString, QString> told;
    // Each line gives one entry: "pin abc" becomes told["pin"] = "abc". The wait ends with
    // "engine", so a line that came after it could be missed. On a timeout the map is returned
    // with what has arrived.
    waitUntil([&] {
        while (program.canReadLine()) {
            const auto line = QString::fromUtf8(program.readLine()).simplified();
            told[line.section(' ', 0, 0)] = line.section(' ', 1);
        }
        return told.contains("engine");
    });
    return told;
}

/// Starts a command beside the trial's services. It tells what it was given, and ends with its input.
static QByteArray startCommand(QProcess &program)
{
    // The shell's `read` blocks until a line or the end of its input, so closing the write channel
    // is what ends the command.
    program.start(QCoreApplication::applicationDirPath() + "/DevService",
                  {"sh", "-c", "echo $BRAND_SETTINGS $SSL_CERT_FILE $VPN_SERVICE_NAME; read line"});
    // A program that ends early stops the wait too, and the result is then whatever it wrote, or
    // empty.
    waitUntil([&] { return program.canReadLine() || program.state() == QProcess::NotRunning; });
    return program.readLine();
}

TEST(SecondRunTest, TheStandInKeepsItsPortsKeysAndAccountsEvenWhenItIsKilled)
{
    const QTemporaryDir home;
    // Child processes inherit this, so it has to be set before the first start.
    qputenv("XDG_DATA_HOME", QFile::encodeName(home.path()));
    const auto settingsFile = home.filePath("com.tavione.vpn.DevService/settings.json");
    QProcess program;
    const auto told = startAlone(program);
    const auto settings = Files::read(settingsFile);
    ASSERT_TRUE(settings);
    EXPECT_TRUE(QLibrary::isLibrary(told["engine"]) && QFileInfo::exists(told["engine"]));

    TestWorld world;
    // These three entries point the client in this process at the other one: where it listens,
    // which key it shows and which certificate to accept.
    Program::shared().settings["APIBaseURL"] = told["address"];
    Program::shared().settings["APIKeyPins"] = QJsonArray{told["pin"]};
    TrustRoots::shared().add(QSslCertificate::fromPath(told["certificate"]).value(0));
    const auto welcome = await(api::authWithDevice("pc", "PC", "macos"));
    APIClient::shared().saveAuthToken(welcome.token);
    await(api::requestEmailCode("a@b.de", "pc"));

    // kill() leaves the program no chance to write anything on its way out, so what the second run
    // still knows was stored before.
    program.kill();
    program.waitForFinished();
    EXPECT_EQ(startAlone(program), told);
    EXPECT_EQ(Files::read(settingsFile), settings);
    // Uses the token from before the kill, so both the session and the account must have survived.
    EXPECT_EQ(await(api::fetchProfile()).id, welcome.user.value().id);
    EXPECT_THROW(await(api::requestEmailCode("a@b.de", "pc")), APIError) << "the code from before is still good";
    // Unlike the kill above, a request to terminate must lead to an orderly exit and not to death
    // by the signal.
    program.terminate();
    EXPECT_TRUE(program.waitForFinished() && program.exitStatus() == QProcess::NormalExit);
}

TEST(SecondRunTest, ASecondCommandJoinsTheFirstAndEndsWithIt)
{
    const QTemporaryDir home;
    qputenv("XDG_DATA_HOME", QFile::encodeName(home.path()));
    QProcess first, second, brief;
    const auto told = startCommand(first);
    ASSERT_TRUE(told.contains("settings.json") && told.contains(".Dev"));
    // The same settings, certificate and service name show that the second command uses the first
    // one's services.
    EXPECT_EQ(startCommand(second), told);

    EXPECT_EQ(startCommand(brief), told);
    // A command that joined may leave without ending the one that started the services.
    brief.closeWriteChannel();
    EXPECT_TRUE(waitUntil([&] { return brief.state() == QProcess::NotRunning; }));
    EXPECT_EQ(first.state(), QProcess::Running);
    // The second command's own input stays open, so only the end of the first can bring it down.
    first.closeWriteChannel();
    EXPECT_TRUE(waitUntil([&] { return second.state() == QProcess::NotRunning; }));
}
