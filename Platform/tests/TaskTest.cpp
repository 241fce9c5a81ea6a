/*
 * Exercises coroutine tasks: how they start, share a result, are cancelled and end with an owner,
 * and how withTimeout, all and race combine them. Time moves only by hand: advance() passes a span
 * and runs what falls due, settle() runs what is ready without it. A test therefore starts a task,
 * lets it reach its first wait, acts on it, and turns the loop again before it checks. The
 * exceptions tell the outcomes apart: TaskCancelled after a cancel, TaskEnded after the owner has
 * gone, TimedOut after a limit.
 */
#include "Platform/tasks/Background.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

namespace {

Task<int> answerAfter(Seconds delay, int answer)
{
    // A cancelled sleep returns false and does not throw. Without this check the answer would come
    // early, as if the delay had passed.
    if (!co_await sleep(delay))
        throw TaskCancelled();
    co_return answer;
}

Task<int> failAfter(Seconds delay)
{
    // The result of the sleep is dropped, so a cancelled call still throws its own error, only
    // sooner.
    co_await sleep(delay);
    throw std::runtime_error("failed");
}

/// Says when it goes: shows what a coroutine still holds.
struct Witness {
    explicit Witness(bool *gone) : gone(gone) {}
    // Empties the source, so that a closure moved into a task reports once, when the copy that the
    // task holds is destroyed.
    Witness(Witness &&other) noexcept : gone(std::exchange(other.gone, nullptr)) {}
    ~Witness()
    {
        if (gone)
            *gone = true;
    }
    bool *gone;
};

class TaskTest : public testing::Test {
protected:
    TestWorld world;
};

} // namespace

TEST_F(TaskTest, StartsInALaterTurnAndKeepsItsResultForAll)
{
    int runs = 0;
    const auto task = start([&runs]() -> Task<int> {
        ++runs;
        co_await sleep(5s);
        co_return 7;
    });
    // start() only queues the body; it first runs when the loop turns.
    EXPECT_EQ(runs, 0);
    int sum = 0;
    // The right side of += is evaluated first, so sum is read after the wait and no waiter
    // overwrites another: 3 times 7 gives 21.
    for (int i = 0; i < 3; ++i)
        start([&sum, task]() -> Task<> { sum += co_await task; });
    world.advance(4.9s);
    EXPECT_EQ(runs, 1);
    EXPECT_EQ(sum, 0);
    world.advance(0.1s);
    EXPECT_EQ(sum, 21);
    EXPECT_EQ(await(task), 7);
}

TEST_F(TaskTest, ThrowsItsErrorAtEveryoneWhoWaits)
{
    const auto task = start(failAfter(1s));
    int caught = 0;
    for (int i = 0; i < 2; ++i) {
        // The task is captured by value, so each waiter holds it and gets the stored error thrown
        // at its own co_await.
        start([&caught, task]() -> Task<> {
            try {
                co_await task;
            } catch (const std::runtime_error &) {
                ++caught;
            }
        });
    }
    world.advance(1s);
    EXPECT_EQ(caught, 2);
}

TEST_F(TaskTest, CancelEndsTheWaitAtOnceAndTheTaskStillCompletes)
{
    QStringList log;
    const auto outer = start([&log]() -> Task<int> {
        // Reaches what is awaited on the spot, however deep.
        const bool whole = co_await []() -> Task<bool> { co_return co_await sleep(100s); }();
        log << (whole ? "slept" : "cut short");
        log << (co_await isCancelled() ? "cancelled" : "not cancelled");
        // Cancellation lasts: a later sleep also returns false at once, without its 100 seconds.
        log << (co_await sleep(100s) ? "slept" : "no more sleep");
        co_return 3;
    });
    // Brings the body into the nested sleep first, so that the cancel meets a wait and not a task
    // that has yet to begin.
    settle();
    outer.cancel();
    // cancel() does not resume the body within the call; that happens in a later turn.
    EXPECT_TRUE(log.isEmpty());
    settle();
    EXPECT_EQ(log, QStringList({"cut short", "cancelled", "no more sleep"}));
    // Cancelling is a request. The body ran on to its co_return, so there is a result and no
    // exception.
    EXPECT_EQ(outer.result(), 3);
    outer.cancel();
}

TEST_F(TaskTest, CancellingAWaiterLeavesAStartedTaskAlone)
{
    const auto shared = start(answerAfter(10s, 5));
    bool cut = false;
    const auto waiter = start([&cut, shared]() -> Task<> {
        try {
            // The cancel of the waiter is thrown here, while the shared task keeps its own clock
            // and answers at 1 + 9 = 10 seconds.
            co_await shared;
        } catch (const TaskCancelled &) {
            cut = true;
        }
    });
    world.advance(1s);
    waiter.cancel();
    settle();
    EXPECT_TRUE(cut);
    world.advance(9s);
    EXPECT_EQ(shared.result(), 5);
}

TEST_F(TaskTest, MayCancelItselfFromInside)
{
    Task<> task;
    bool slept = true;
    // The body reads the handle by reference. This works because it runs only after the assignment
    // is complete.
    task = start([&]() -> Task<> {
        task.cancel();
        slept = co_await sleep(5s);
    });
    settle();
    EXPECT_FALSE(slept);
    EXPECT_TRUE(task.isDone());
}

TEST_F(TaskTest, EndsWithItsOwnerWhileWaiting)
{
    bool gone = false;
    bool wentOn = false;
    bool told = false;
    auto owner = std::make_unique<TaskOwner>();
    // The witness lives in the closure, so the flag shows when the closure itself is destroyed.
    const Task<> task = owner->start([&, witness = Witness(&gone)]() -> Task<> {
        co_await answerAfter(5s, 1);
        wentOn = true;
    });
    start([&told, task]() -> Task<> {
        try {
            co_await task;
        } catch (const TaskEnded &) {
            told = true;
        }
    });
    world.advance(1s);
    // Ends the task within this call: the closure is gone before the loop turns again.
    owner.reset();
    EXPECT_TRUE(gone);
    // Goes well past the 5 seconds of the answer, so a wake-up left behind would show in wentOn.
    world.advance(10s);
    EXPECT_FALSE(wentOn);
    EXPECT_TRUE(told);
}

TEST_F(TaskTest, MayDestroyItsOwnOwner)
{
    bool gone = false;
    bool wentOn = false;
    auto owner = std::make_unique<TaskOwner>();
    owner->start([&, witness = Witness(&gone)]() -> Task<> {
        // From a callee that the loop has woken: the closure above must outlive it.
        co_await [](std::unique_ptr<TaskOwner> *owner, const bool *gone) -> Task<> {
            co_await sleep(1s);
            owner->reset();
            // The callee is still running here, so its caller's closure may be destroyed only once
            // it gives up control.
            EXPECT_FALSE(*gone);
        }(&owner, &gone);
        wentOn = true;
    });
    world.advance(1s);
    EXPECT_TRUE(gone);
    EXPECT_FALSE(wentOn);
}

TEST_F(TaskTest, MayBeTheLastToHoldItsOwner)
{
    // Whether it comes to its end or is ended.
    for (const auto length : {1s, 100s}) {
        bool gone = false;
        auto owner = std::make_shared<TaskOwner>();
        // The closure holds the owner and the owner holds the task. This circle opens only when
        // the task completes or is ended.
        const Task<int> task = owner->start([owner, witness = Witness(&gone), length]() -> Task<int> {
            co_await sleep(length);
            co_return 4;
        });
        owner.reset();
        world.advance(1s);
        // After one second the 1s task is done and its closure released; the 100s task still keeps
        // both alive until endEverything().
        EXPECT_EQ(gone, task.isDone());
        TaskOwner::endEverything();
        EXPECT_TRUE(gone);
    }
}

TEST_F(TaskTest, ServicesStartNothingAtTheirEnd)
{
    // Static, because a local struct cannot use the automatic variables of the function around it.
    static bool ran = false;
    struct Service {
        ~Service()
        {
            start([]() -> Task<> {
                ran = true;
                co_return;
            });
        }
    };
    {
        // Leaving this block destroys the inner world and the service in it, whose destructor then
        // calls start().
        const TestWorld inner;
        World::shared<Service>();
    }
    settle();
    EXPECT_FALSE(ran);
}

TEST_F(TaskTest, WakesThoseWhoWaitInTheirOrder)
{
    const Promise<> promise;
    QList<int> order;
    for (int i = 0; i < 3; ++i) {
        start([&order, promise, i]() -> Task<> {
            co_await promise;
            order << i;
        });
    }
    // All three must be waiting before finish(), or there would be no queue whose order could be
    // seen.
    settle();
    promise.finish();
    settle();
    EXPECT_EQ(order, QList<int>({0, 1, 2}));
}

TEST_F(TaskTest, TimeoutTakesTheFirstResultAndAwaitsTheLoser)
{
    EXPECT_EQ(await(withTimeout(5s, [] { return runTask([]() -> Task<int> { co_return 4; }); })), 4);

    bool loserEnded = false;
    // At 5 seconds the limit cancels the sleep, the body goes on to set the flag, and only then
    // does the timeout report TimedOut.
    const auto late = start(withTimeout(5s, [&loserEnded]() -> Task<> {
        co_await sleep(60s);
        loserEnded = true;
    }));
    world.advance(5s);
    EXPECT_TRUE(loserEnded);
    EXPECT_THROW(late.result(), TimedOut);

    // Fails at 1 second, inside its limit, so its own error comes through and not TimedOut.
    const auto failing = start(withTimeout(5s, failAfter(1s)));
    const auto cancelled = start(withTimeout(50s, answerAfter(20s, 1)));
    world.advance(2s);
    EXPECT_THROW(failing.result(), std::runtime_error);
    cancelled.cancel();
    settle();
    EXPECT_THROW(cancelled.result(), TaskCancelled);
}

TEST_F(TaskTest, TimeoutOnASharedTaskEndsOnlyTheWait)
{
    const Task<int> shared = start(answerAfter(20s, 8));
    // The limit cuts the wait at 12 seconds; the task was started separately and still answers at
    // 12 + 8 = 20.
    const auto wait = start(withTimeout(12s, shared));
    world.advance(12s);
    EXPECT_THROW(wait.result(), TimedOut);
    world.advance(8s);
    EXPECT_EQ(shared.result(), 8);
}

TEST_F(TaskTest, AllKeepsOrderAndTheFirstErrorCancelsTheRest)
{
    // They finish in the order 2, 3, 1, but the results keep the order of the list. Three seconds
    // suffice because the branches run side by side.
    const auto good = start(all<int>({answerAfter(3s, 1), answerAfter(1s, 2), answerAfter(2s, 3)}));
    world.advance(3s);
    EXPECT_EQ(good.result(), QList<int>({1, 2, 3}));

    // Done after 1 second, although the other branch would need 100: the error cancels it.
    const auto bad = start(all<int>({answerAfter(100s, 1), failAfter(1s)}));
    world.advance(1s);
    ASSERT_TRUE(bad.isDone());
    EXPECT_THROW(bad.result(), std::runtime_error);
    EXPECT_TRUE(await(all<int>({})).isEmpty());
}

TEST_F(TaskTest, RaceTakesTheFirstAndPassesCancellationOn)
{
    const auto won = start(race<int>({answerAfter(3s, 1), answerAfter(1s, 2)}));
    world.advance(1s);
    ASSERT_TRUE(won.isDone());
    EXPECT_EQ(won.result(), 2);

    const auto cancelled = start(race<int>({answerAfter(3s, 1), answerAfter(1s, 2)}));
    settle();
    cancelled.cancel();
    settle();
    EXPECT_THROW(cancelled.result(), TaskCancelled);

    // A loser that was started on its own is not waited for.
    const Task<int> shared = start(answerAfter(100s, 1));
    const auto wonAgain = start(race<int>({shared, answerAfter(1s, 2)}));
    world.advance(1s);
    EXPECT_TRUE(wonAgain.isDone());
    EXPECT_TRUE(shared.isRunning());
}

TEST_F(TaskTest, BackgroundWorkComesBackToTheLoop)
{
    const auto *loop = QThread::currentThread();
    const QThread *worker = nullptr;
    await([&]() -> Task<> {
        worker = co_await runInBackground([] { return QThread::currentThread(); });
        EXPECT_EQ(QThread::currentThread(), loop);
        // The exception is carried from the worker to the loop and thrown at the co_await.
        EXPECT_THROW(co_await runInBackground([] { throw std::runtime_error("no"); }), std::runtime_error);
    });
    EXPECT_NE(worker, loop);
}

TEST_F(TaskTest, ALongChainOfFinishedWaitsNeedsNoStack)
{
    const auto count = start([]() -> Task<int> {
        int sum = 0;
        // No callee here has to wait. If each return nested another resumption, the stack would
        // grow with every round.
        for (int i = 0; i < 100'000; ++i)
            sum += co_await []() -> Task<int> { co_return 1; }();
        co_return sum;
    });
    settle();
    EXPECT_EQ(count.result(), 100'000);
}

TEST_F(TaskTest, ACancelledTaskThatPollsLeavesTheLoopToOthers)
{
    bool ready = false;
    const auto polling = start([&]() -> Task<> {
        // Once cancelled, each sleep returns false without time passing, so this loop spins. It
        // must still give up its turn, or ready would never be set.
        while (!ready)
            co_await sleep(0.25s);
    });
    settle();
    polling.cancel();
    // Two turns deep, so one single yield by the polling task is not enough.
    Loop::later([&] { Loop::later([&] { ready = true; }); });
    settle();
    EXPECT_TRUE(polling.isDone());
}

TEST_F(TaskTest, SleepsThroughACancellationWhenAskedTo)
{
    const auto sleeping = start(sleepThrough(5s));
    world.advance(1s);
    sleeping.cancel();
    // 1 + 3.9 is 4.9 seconds, just short of the five; the last tenth completes it.
    world.advance(3.9s);
    EXPECT_FALSE(sleeping.isDone());
    world.advance(0.1s);
    EXPECT_TRUE(sleeping.isDone());
}

TEST_F(TaskTest, ABranchMayEndTheOwnerOfThoseWhoWaitForIt)
{
    for (const bool racing : {true, false}) {
        auto owner = std::make_unique<TaskOwner>();
        QString seen;
        const auto waiting = owner->start([&]() -> Task<> {
            const auto branch = [&, own = QString("still there")]() -> Task<int> {
                co_await sleep(1s);
                // Ends the waiting task, whose frame holds this very closure. The next line reads
                // a captured string, so the frame must last until the branch gives up control.
                owner.reset();
                seen = own;
                co_return 1;
            };
            const QList branches{answerAfter(5s, 2), branch()};
            if (racing)
                co_await race(branches);
            else
                co_await all(branches);
            ADD_FAILURE() << "went on without its owner";
        });
        world.advance(10s);
        EXPECT_EQ(seen, "still there");
        EXPECT_THROW(waiting.result(), TaskEnded);
    }
}

TEST_F(TaskTest, AWaitForNoTaskEndsAtOnce)
{
    await([]() -> Task<> {
        co_await Task<>();
        // ended() waits for the end alone and needs no value, while awaiting an empty Task<int>
        // has none to give and throws.
        co_await Task<int>().ended();
        EXPECT_THROW(co_await Task<int>(), TaskEnded);
    });
}

TEST_F(TaskTest, ATaskOfTwoOwnersEndsWithTheSecond)
{
    TaskOwner first, second;
    // Hands the same task to a second owner; it runs on until both have let go.
    const auto task = second.start<int>(first.start(answerAfter(5s, 1)));
    world.advance(1s);
    first.endAll();
    EXPECT_TRUE(task.isRunning());
    second.endAll();
    EXPECT_THROW(task.result(), TaskEnded);
}

TEST_F(TaskTest, ATaskThatTwoAwaitOutlivesTheOwnerOfTheFirst)
{
    // The first owner ends either from outside at 2 seconds or from within the shared task at 1
    // second. Both ways the second waiter gets its 7 at 1 + 5 = 6 seconds.
    for (const bool endsThatOwnerItself : {false, true}) {
        TaskOwner first;
        const auto shared = runTask([&]() -> Task<int> {
            co_await sleep(1s);
            if (endsThatOwnerItself)
                first.endAll();
            co_return co_await answerAfter(5s, 7);
        });
        const auto ended = first.start(waitFor(shared));
        const auto second = start(waitFor(shared));
        world.advance(2s);
        first.endAll();
        EXPECT_THROW(ended.result(), TaskEnded);
        world.advance(4s);
        ASSERT_TRUE(second.isDone());
        EXPECT_EQ(second.result(), 7);
    }
}

TEST_F(TaskTest, ATaskWhoseOwnerHasJustEndedLeavesWhatItAwaitsToOthers)
{
    TaskOwner owner;
    const auto shared = answerAfter(1s, 7);
    owner.start([&]() -> Task<> {
        // The body runs on after this call and reaches one more co_await. That wait must not take
        // the shared task down with it.
        owner.endAll();
        co_await shared;
    });
    const auto second = start(waitFor(shared));
    world.advance(1s);
    ASSERT_TRUE(second.isDone());
    EXPECT_EQ(second.result(), 7);
}
