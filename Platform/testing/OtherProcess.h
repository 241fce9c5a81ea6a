#pragma once

/// Work that a test lets another process do at the same time. It has no event loop, and must open all
/// stores by itself.
class OtherProcess {
public:
    explicit OtherProcess(const std::function<void()> &work);
    OtherProcess(const OtherProcess &) = delete;
    ~OtherProcess() { kill(); }

    /// Waits for the end of the work. False when an expectation in it failed, or it crashed.
    bool join();
    /// Ends it on the spot, in the middle of whatever it does.
    void kill();

private:
    int id_;
};

/// The id of a process that another has started, or 0.
qint64 childOf(qint64 parent);
/// Kills a process on the spot; a test that has no id to give fails.
void killProcess(qint64 id);
