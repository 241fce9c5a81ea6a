// `BlockerExtension ads|trackers` prints the content blocker's list of that kind, for any browser that takes the
// format.

#include "Platform/world/World.h"
#include "TAVICore/protection/SafariContentRules.h"

int main(int argc, char **argv)
{
    QCoreApplication::setApplicationName("BlockerExtension");
    const QCoreApplication application(argc, argv);
    const World world;

    using enum SafariContentRules::Blocker;
    const auto rules =
        SafariContentRules::rulesForExtension(application.arguments().value(1) == "trackers" ? trackers : ads);
    QFile output;
    const bool isWritten = output.open(stdout, QFile::WriteOnly) && output.write(rules) == rules.size();
    return isWritten && output.flush() ? 0 : 1;
}
