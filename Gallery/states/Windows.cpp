/*
 * Draws the windows of the program: the panel under a message, each kind of window, and a
 * question. Each test holds its own TestWorld, and the windows come from the shared
 * MacWindowManager or, for the question, from Questions.
 */
#include "Gallery/Look.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/shell/Questions.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

#include <QGuiApplication>

TEST(Windows, RoundPanelUnderAMessage)
{
    const TestWorld world;
    holdSession();
    auto &panel = MacWindowManager::shared().panel();
    panel.setProperty("inset", 12);
    MacFeedbackCenter::shared().show({.kind = SystemMessageKind::Notice,
                                      .title = localized("vpn_notice_choice_missed_title"),
                                      .message = localized("vpn_notice_choice_missed_body", "Warsaw", "Amsterdam"),
                                      .primaryLabel = localized("ok"),
                                      .showsClose = true});
    look(panel);
}

TEST(Windows, EachKind)
{
    const TestWorld world;
    holdSession();
    // Goes through the enum by reflection, so a new kind gets its picture, named after its key,
    // without a change here.
    const auto kinds = QMetaEnum::fromType<MacWindowManager::Kind>();
    for (int i = 0; i < kinds.keyCount(); ++i) {
        const auto kind = MacWindowManager::Kind(kinds.value(i));
        look(MacWindowManager::shared().show(kind), kinds.key(i));
        MacWindowManager::shared().close(kind);
    }
}

TEST(Windows, Question)
{
    const TestWorld world;
    // Started rather than awaited, as nobody answers the question and the test would never get
    // past it.
    start(Questions::shared().ask({.title = localized("vpn_active_title"),
                                   .text = localized("vpn_quit_message"),
                                   .answers = {localized("disconnect_quit"), localized("cancel")}}));
    // Must hold before the next line, which dereferences the modal window.
    ASSERT_TRUE(waitUntil(QGuiApplication::modalWindow));
    look(static_cast<QQuickWindow &>(*QGuiApplication::modalWindow()));
}
