/*
 * Runs a real VPNService inside the test's process. send() passes requests to it; the service
 * launches an Extension, whose host makes the Provider, or the test's own, that records starts,
 * stops and messages. Reports return over the Extension's line, and the service announces states
 * to apply(). All that lives as long as the service is in Running, which running() builds when
 * needed and killService() discards. Steps that a test holds open wait on its promises.
 */
#include "Platform/testing/TestVPN.h"

#include "Platform/tasks/Timing.h"
#include "Platform/tunnel/ExtensionHost.h"
#include "Platform/values/EnumTexts.h"
#include "VPNService/VPNService.h"

using Operation = VPNRequest::Operation;

// `service` comes last so that it is destroyed first, while `extension`, which ~Extension()
// clears, and the promises still exist.
struct TestVPN::Running {
    explicit Running(TestVPN &test);

    Promise<bool> question;
    Promise<> start;
    Promise<> stop;
    Extension *extension = nullptr;
    std::list<Promise<VPNAnswer>> unanswered;
    VPNService service;
};

class TestVPN::Provider : public TunnelProvider {
public:
    Provider(TestVPN &test, TunnelHost &host) : test_(test), host_(host) {}

    Task<> start(TunnelOptions options) override
    {
        test_.starts << Start{host_.profile(), options};
        if (const auto script = test_.onStart)
            co_await script(test_.starts.last());
        // Each held start waits on a fresh promise, so a finishStart() that came earlier does not
        // release it.
        if (test_.holdsStarts)
            co_await (test_.running().start = {});
        // Looked at after the hold, so a start that the test lets go can still fail from the
        // queue.
        if (!test_.failingStarts.isEmpty())
            throw test_.failingStarts.takeFirst();
    }
    Task<> stop(StopReason reason) override
    {
        test_.stops << reason;
        if (test_.holdsStops)
            co_await (test_.running().stop = {});
    }
    void sleep() override {}
    void wake() override {}
    Task<std::optional<QByteArray>> handleMessage(QByteArray message) override
    {
        test_.messages << message;
        if (const auto script = test_.onMessage)
            co_return co_await script(message);
        co_return std::nullopt;
    }
    QString deviceName() const override { return test_.deviceName; }
    TunnelTraffic traffic() const override { return test_.traffic; }

private:
    TestVPN &test_;
    TunnelHost &host_;
};

class TestVPN::Extension : public ExtensionLine {
public:
    // Setting `place` tells Running which extension is alive; the reference kept to it lets the
    // destructor clear it again.
    Extension(TestVPN &test, Extension *&place)
        : host(
              [&test](TunnelHost &host) {
                  return test.makeProvider ? test.makeProvider(host) : std::make_unique<Provider>(test, host);
              },
              [this](const ExtensionReport &report) { reports.call(report); }),
          place_(place = this)
    {
        ++test.launches;
    }
    ~Extension() override { place_ = nullptr; }

    void send(const ExtensionOrder &order) override { host.receive(order); }

    ExtensionHost host;

private:
    Extension *&place_;
};

TestVPN::Running::Running(TestVPN &test)
    : service({.askPermission = [this, &test](PermissionRequest request) -> Task<bool> {
                   test.lastQuestion = request;
                   ++test.questions;
                   // Without a preset permission the question stays open until answer().
                   co_return test.permission ? *test.permission : co_await (question = {});
               },
               .canLaunch = [](const QString &) { return true; },
               .launch = [this, &test](const QString &) { return std::make_unique<Extension>(test, extension); },
               .announce = [&test](const TunnelState &state) { test.apply(state); }})
{
}

TestVPN::TestVPN() = default;
TestVPN::~TestVPN() = default;

TestVPN::Running &TestVPN::running()
{
    // After killService() the next call that needs a service builds a new one here.
    if (!running_)
        running_ = std::make_unique<Running>(*this);
    return *running_;
}

void TestVPN::send(const VPNRequest &request, Promise<VPNAnswer> answer)
{
    calls << textOf(request.operation);
    // A call set to fail is still recorded, but it is answered at once and never reaches the
    // service.
    if (failingCalls.contains(calls.last()))
        return answer.finish(VPNAnswer{failingCalls[calls.last()]});
    // Nothing happens inside the call, as over the bus.
    tasks_.start([=, this]() -> Task<> {
        auto &unanswered = running().unanswered;
        // A list keeps `place` valid while other requests come and go. Whatever is still in it
        // when the service is killed gets an error.
        const auto place = unanswered.insert(unanswered.end(), answer);
        co_return running().service.handle(request, [&unanswered, place](const VPNAnswer &given) {
            // Finished before the erase, which destroys the promise that `place` points to.
            place->finish(given);
            unanswered.erase(place);
        });
    });
}

VPNProfile TestVPN::add(const VPNSettings &settings)
{
    return running().service.add(settings).copy();
}

QList<VPNProfile> TestVPN::profiles()
{
    QList<VPNProfile> profiles;
    // Counts on the service answering within the call, as the list is returned right after.
    running().service.handle({Operation::loadAll}, [&](const VPNAnswer &answer) {
        for (const auto &stored : answer.profiles)
            profiles << stored.copy();
    });
    return profiles;
}

TunnelStatus TestVPN::status()
{
    return connection(profiles().value(0)).status;
}

void TestVPN::answer(bool isGranted)
{
    running().question.finish(isGranted);
}

void TestVPN::finishStart(std::optional<VPNError> error)
{
    if (error)
        running().start.fail(*error);
    else
        running().start.finish();
}

void TestVPN::finishStop()
{
    running().stop.finish();
}

void TestVPN::raise(const VPNProfile &profile)
{
    // Goes straight to the service, so it is not in `calls`, and `failingCalls` does not stop it.
    running().service.handle({Operation::start, idOf(profile)}, [](const VPNAnswer &) {});
}

void TestVPN::lower(const VPNProfile &profile)
{
    running().service.handle(
        {.operation = Operation::stop, .profile = idOf(profile), .reason = int(StopReason::userInitiated)},
        [](const VPNAnswer &) {});
}

QString TestVPN::idOf(const VPNProfile &profile)
{
    // A profile without an id stands for the first stored one.
    return profile.id().isEmpty() ? profiles().value(0).id() : profile.id();
}

void TestVPN::drop(std::optional<VPNError> error)
{
    if (auto *extension = running().extension)
        extension->host.cancel(std::move(error));
}

void TestVPN::setReasserting(bool isReasserting)
{
    if (auto *extension = running().extension)
        extension->host.setReasserting(isReasserting);
}

void TestVPN::killExtension()
{
    // Only signals the end of the line; the service decides what follows.
    if (auto *extension = running().extension)
        extension->end.call();
}

void TestVPN::killService()
{
    const VPNError ended(VPNError::serviceUnavailable, "The VPN service has ended");
    // Callers get their error first, because the list of promises goes away with `running_`.
    for (const auto &answer : running().unanswered)
        answer.finish(VPNAnswer{ended});
    running_.reset();
    loseTunnels(ended);
    tasks_.start([this]() -> Task<> {
        co_await sleep(1s);
        // Builds the new service, unless another call has done so during the second of waiting.
        running();
        noteServiceStart();
    });
}
