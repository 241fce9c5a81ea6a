// The VPN service's one question to the person. Reads a PermissionRequest from its input, and succeeds on a yes.

#include "Platform/desktop/Application.h"
#include "Platform/desktop/BrandIcon.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "Platform/texts/Typeface.h"
#include "Platform/vpn/VPNMessages.h"
#include "Platform/world/World.h"

#include <QBoxLayout>
#include <QDialog>
#include <QLabel>
#include <QPushButton>

#include <csignal>
#include <sys/prctl.h>

namespace {

constexpr auto look = R"(
    QDialog { background: palette(base); }
    QLabel#heading { font-size: 17px; font-weight: 600; }
    QPushButton { min-height: 36px; padding: 0 14px; border: 2px solid transparent; border-radius: 10px;
                  background: rgba(128, 128, 128, 0.18); font-weight: 600; outline: none; }
    QPushButton#allow { background: #0a66d6; color: white; }
    QPushButton:focus { border-color: palette(text); })";

/// Any program may ask, and no name may push the question out of its window.
QString shortened(const QString &name)
{
    return name.left(100).simplified();
}

QLabel *line(const QString &text, const char *name = "")
{
    auto *label = new QLabel;
    label->setObjectName(name);
    label->setTextFormat(Qt::PlainText);
    label->setText(text);
    label->setWordWrap(true);
    label->setAlignment(Qt::AlignCenter);
    return label;
}

bool ask(const QString &program, const QString &profile)
{
    const auto request = localized("vpn_service_request", program);
    QDialog dialog;
    dialog.setWindowTitle(request);
    dialog.setWindowFlag(Qt::WindowStaysOnTopHint);
    dialog.setStyleSheet(look);

    auto *icon = line({});
    icon->setPixmap(QApplication::windowIcon().pixmap(64));
    auto *refuse = new QPushButton(localized("vpn_service_refuse"));
    auto *allow = new QPushButton(localized("vpn_service_allow"));
    allow->setObjectName("allow");
    QObject::connect(refuse, &QPushButton::clicked, &dialog, &QDialog::reject);
    QObject::connect(allow, &QPushButton::clicked, &dialog, &QDialog::accept);

    auto *column = new QVBoxLayout(&dialog);
    column->setContentsMargins(24, 24, 24, 20);
    column->setSpacing(12);
    column->addStrut(320);
    column->addWidget(icon);
    column->addWidget(line(request, "heading"));
    column->addWidget(line(localized("vpn_service_question", profile)));
    column->addSpacing(8);
    auto *buttons = new QHBoxLayout;
    column->addLayout(buttons);
    buttons->addWidget(refuse);
    buttons->addWidget(allow);
    const int width = column->minimumSize().width();
    dialog.setFixedSize(width, dialog.heightForWidth(width));

    // A key that was meant for another window grants nothing.
    refuse->setDefault(true);
    refuse->setFocus();
    return dialog.exec() == QDialog::Accepted;
}

} // namespace

int main(int argc, char **argv)
{
    // Nobody would hear the answer.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    // By this name a desktop on X11 finds the launcher, and with it the icon.
    QApplication::setApplicationName(Program::builtIn()["brand"][u"Name"].toString("TAVIONE"));
    const auto application = applicationPreferringX11(argc, argv);
    const World world;
    const auto request = tryDecode<PermissionRequest>(QTextStream(stdin).readAll().toUtf8());
    if (!request)
        return EXIT_FAILURE;

    auto &texts = Texts::shared();
    if (request->language.contains(QRegularExpression(R"(\A[a-z]{2}(-\w+)?\z)")))
        texts.language = request->language;
    QApplication::setLayoutDirection(texts.direction());
    useInterfaceTypeface();
    // By this name a Wayland desktop finds the icon.
    QApplication::setDesktopFileName(Program::shared().brandIdentifier);
    useBrandIcon();

    const auto profile = shortened(request->profile);
    return ask(request->program.isEmpty() ? profile : shortened(request->program), profile) ? EXIT_SUCCESS
                                                                                            : EXIT_FAILURE;
}
