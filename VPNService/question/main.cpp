// The VPN service's one question to the person. Reads the profile's name from its input, and succeeds on a yes.

#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"

#include <QApplication>
#include <QMessageBox>
#include <QPushButton>

#include <csignal>
#include <sys/prctl.h>

/// The first that the person wants and that we have: "zh-Hans" for "zh-Hans-CN".
static QString language()
{
    for (auto wanted : Program::shared().preferredLanguages) {
        for (; !wanted.isEmpty(); wanted.truncate(wanted.lastIndexOf('-'))) {
            if (QFile::exists(":/texts/" + wanted + ".properties"))
                return wanted;
        }
    }
    return "en";
}

int main(int argc, char **argv)
{
    // Nobody would hear the answer.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const QApplication application(argc, argv);
    const World world;
    Texts::shared().language = language();

    const auto name = QTextStream(stdin).read(100).simplified();
    QMessageBox box(QMessageBox::Question, name, localized("vpn_service_question", name));
    box.setTextFormat(Qt::PlainText);
    const auto *allow = box.addButton(localized("vpn_service_allow"), QMessageBox::AcceptRole);
    // A key that was meant for another window grants nothing.
    box.setDefaultButton(box.addButton(localized("vpn_service_refuse"), QMessageBox::RejectRole));
    box.setWindowFlag(Qt::WindowStaysOnTopHint);
    box.exec();
    return box.clickedButton() == allow ? EXIT_SUCCESS : EXIT_FAILURE;
}
