// What a call of the service costs beyond a bare request of libcurl to the same server, and how long the
// largest reply takes to read. Once ./run has built it: build/plain/Benchmark/Benchmark

#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/testing/MemoryKeychain.h"
#include "Platform/testing/TestServer.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/Trust.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/catalogue/VPNLocation.h"

#include <curl/curl.h>

namespace {

// The default for both request measurements, so that their medians rest on equally many samples.
constexpr int rounds = 3000;

/// The server has a process of its own, as it has in life. Tells its port and its authority's certificate.
int serve()
{
    const TestWorld world;
    const TestAuthority authority;
    TestServer server(authority.issue({"localhost"}));
    server.answer = [&](const Request &) {
        // The server keeps a record of its requests; emptied with each answer, it cannot grow over
        // thousands of rounds and slow the later ones.
        server.requests.clear();
        return TestAnswer{.body = R"({"success":true,"devices":[]})"};
    };
    // One line carries both facts to the parent: the port, a space, then the certificate as
    // Base64, which has no spaces of its own, so main() can split the line at the space.
    std::printf("%d %s\n", server.port(), authority.certificate().toDer().toBase64().constData());
    // Output to a pipe is buffered in full, and exec() does not return by itself, so without this
    // the parent would wait for a line that stays in the buffer.
    std::fflush(stdout);
    return QCoreApplication::exec();
}

/// The middle one of all rounds, in microseconds.
template <class F> double measure(int count, F round)
{
    QList<double> times;
    for (int i = 0; i < count; ++i) {
        QElapsedTimer timer;
        timer.start();
        round();
        times << double(timer.nsecsElapsed()) / 1000;
    }
    // Sorting moves slow outliers, such as a first round that has to connect, to the end, where
    // they do not touch the middle. For an even count the upper of the two middle values is taken:
    // 3000 rounds give index 1500.
    std::ranges::sort(times);
    return times[count / 2];
}

double measureBareRequest(const QString &url)
{
    // One handle serves all rounds, which lets libcurl keep its connection instead of paying for a
    // new handshake each time.
    CURL *curl = curl_easy_init();
    curl_easy_setopt(curl, CURLOPT_URL, url.toUtf8().constData());
    // The certificate comes from the authority that serve() made up for this run, which libcurl
    // does not know.
    curl_easy_setopt(curl, CURLOPT_SSL_VERIFYPEER, 0L);
    // The plus turns the lambda into a plain function pointer, which a variadic C function needs.
    // Returning the full length tells libcurl that the data was taken; a smaller number would
    // abort the transfer.
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, +[](char *, size_t, size_t length, void *) { return length; });
    const double time = measure(rounds, [&] { curl_easy_perform(curl); });
    curl_easy_cleanup(curl);
    return time;
}

/// Unlike await(), sets no timer that would count as overhead.
template <class T> void finish(Task<T> task)
{
    const auto running = start(std::move(task));
    // Waiting for events lets the thread sleep between them rather than spin, so the loop itself
    // adds little to the measured time.
    while (!running.isDone())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    running.result();
}

QByteArray largeLocationsReply()
{
    VPNLocationsResponse reply{.success = true};
    for (int i = 0; i < 1000; ++i) {
        const auto number = QString::number(i);
        reply.locations << VPNLocation{.group = "group-" + number,
                                       .city = "City " + number,
                                       .country = "Country",
                                       .countryCode = "XX",
                                       .continent = "Continent",
                                       .protocols = {"trusttunnel"},
                                       .serverIds = {i, i + 1},
                                       .servers = {{{i, "host.example", "trusttunnel", 443}}}};
    }
    return encode(reply);
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    if (application.arguments().contains("--serve"))
        return serve();

    // This same program plays the server, started again with the argument that leads main() into
    // serve().
    QProcess server;
    server.start(application.applicationFilePath(), {"--serve"});
    server.waitForReadyRead();
    const auto facts = server.readLine().trimmed().split(' ');
    const auto url = "https://localhost:" + QString::fromLatin1(facts.first());
    const QSslCertificate root(QByteArray::fromBase64(facts.last()), QSsl::Der);

    const QTemporaryDir home;
    // Set before the World is made, so that whatever looks up the configuration folder finds the
    // temporary one. As home is declared before world, it is also destroyed after it.
    qputenv("XDG_CONFIG_HOME", QFile::encodeName(home.path()));
    World world;
    world.provide<Keychain>(std::make_shared<MemoryKeychain>());
    world.provide(std::make_shared<TrustRoots>(TrustRoots::Roots::None)).add(root);
    // A second host makes it a race.
    auto &settings = Program::shared().settings;
    settings["APIBaseURL"] = url;
    settings["APIFallbackHosts"] = "other.example";
    // The pin is that of the authority's certificate, not of the one that it issued to localhost.
    settings["APIKeyPins"] = QJsonArray{QString::fromLatin1(publicKeyPin(root))};
    auto &api = APIClient::shared();
    api.saveAuthToken("token");

    const double bare = measureBareRequest(url + "/user/devices");
    const double call = measure(rounds, [&] { finish(api::fetchUserDevices()); });
    std::printf("a bare request: %.0f µs; a call of the service: %.0f µs\n", bare, call);

    const auto reply = largeLocationsReply();
    // measure() tells microseconds, hence the division by 1000 below for milliseconds. The reply
    // is encoded once beforehand, so only decoding is timed.
    const double reading = measure(100, [&] { decode<VPNLocationsResponse>(reply, JsonDates::UtcText); });
    std::printf("1000 locations (%lld KiB) read in %.1f ms\n", reply.size() / 1024, reading / 1000);
    // The child sits in its event loop without an end of its own, so it has to be killed, and is
    // then waited for.
    server.kill();
    server.waitForFinished();
}
