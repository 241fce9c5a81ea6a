#pragma once

#include "Platform/files/Files.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/time/Clock.h"
#include "TAVICore/log/AppLogger.h"

#include <gtest/gtest.h>

#include <iostream>
#include <random>

/// What random stories are told with: chance by a seed, and notes of what happens. The head of StoryTest.cpp says how
/// to tell more of them.
class StoryTeller : public testing::WithParamInterface<int> {
public:
    static auto seeds()
    {
        const int first = qEnvironmentVariable("STORY_SEED", "1").toInt();
        return testing::Range(first, first + qEnvironmentVariable("STORY_COUNT", "6").toInt());
    }

protected:
    /// Prints the story, and the command that tells it again.
    void print(const char *test, const RecordedLog &log) const
    {
        std::cout << "STORY_SEED=" << GetParam() << " STORY_COUNT=1 ./test " << test << '\n'
                  << story_.join('\n').toStdString() << "\n\n";
        if (const auto folder = qEnvironmentVariable("STORY_LOGS"); !folder.isEmpty())
            Files::replace(QString("%1/%2.log").arg(folder).arg(GetParam()), log.lines().join('\n').toUtf8());
    }

    void note(const QString &what)
    {
        story_ << QString("%1 s  %2").arg((now() - began_).count(), 8, 'f', 2).arg(what);
        AppLogger::app.info("STORY %s", story_.last());
    }
    template <class T> T oneOf(const QList<T> &choices) { return choices[random_() % choices.size()]; }
    template <class T> T oneOf(std::initializer_list<T> choices) { return oneOf(QList<T>(choices)); }
    static Seconds now() { return Clock::shared().uptime(); }

    QStringList story_;

private:
    std::mt19937 random_{unsigned(GetParam())};
    const Seconds began_ = now();
};
