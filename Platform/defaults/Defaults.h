#pragma once

#include "Platform/defaults/DefaultsFile.h"
#include "Platform/values/Published.h"

/// What Defaults can read.
template <class T>
concept Storable = std::same_as<T, bool> || std::same_as<T, int> || std::same_as<T, qint64> || std::same_as<T, double>
    || std::same_as<T, QString> || std::same_as<T, QByteArray> || std::same_as<T, QDateTime>
    || std::same_as<T, QStringList> || std::same_as<T, QVariantList> || std::same_as<T, QVariantMap>;

/// Settings and small facts that outlive a process: standard() belongs to one program, a suite is
/// shared by all programs of the person. What another process wrote shows at the next read, and where the home lies on
/// a network, in the next turn of the loop. What can't be written, on a full disk or while a stopped program holds the
/// file, counts in this process and goes out with a later write.
///
///     const bool autoConnect = Defaults::standard().get("autoConnect", false);
class Defaults {
public:
    /// The running program's own.
    static Defaults &standard();
    static Defaults &suite(const QString &name);

    explicit Defaults(const QString &file, std::function<void()> refused = [] {}, bool isOnNetwork = false);
    Defaults(const Defaults &) = delete;
    ~Defaults();

    bool has(const QString &key) const { return read(key).isValid(); }

    /// A value of another type counts as absent: a bool is no number, but a whole number may be read as a
    /// floating one.
    template <Storable T> std::optional<T> get(const QString &key) const
    {
        const QVariant value = read(key);
        return fits(value, QMetaType::fromType<T>()) ? std::optional(value.value<T>()) : std::nullopt;
    }
    template <Storable T> T get(const QString &key, T otherwise) const { return get<T>(key).value_or(otherwise); }

    void set(const QString &key, const QVariant &value);
    /// `std::nullopt` removes it.
    template <Storable T> void set(const QString &key, const std::optional<T> &value)
    {
        set(key, value ? QVariant::fromValue(*value) : QVariant());
    }
    void remove(const QString &key);
    /// Removes all of them in one step.
    void removeAll(const QStringList &keys);

    /// Puts what `change` makes of the value in its place; `std::nullopt` removes it. No other process
    /// writes in between:
    ///
    ///     suite.update<int>("asks", [](std::optional<int> asks) { return asks.value_or(0) + 1; });
    template <Storable T, class F> void update(const QString &key, F change)
    {
        transaction([&] { set(key, std::optional<T>(change(get<T>(key)))); });
    }

    /// Makes one step of all that `work` reads and writes here. Other processes wait for its end to write.
    template <class F> auto transaction(F work)
    {
        const Step step(*this);
        return work();
    }

    bool eraseTraces() { return file_.eraseTraces(); }

private:
    class Step {
    public:
        explicit Step(Defaults &defaults) : defaults_(defaults) { defaults_.begin(); }
        ~Step() { defaults_.end(std::uncaught_exceptions() == exceptions_); }

    private:
        Defaults &defaults_;
        int exceptions_ = std::uncaught_exceptions();
    };

    static bool fits(const QVariant &value, QMetaType type);
    QVariant read(const QString &key) const;
    QVariant stored(const QString &key) const;
    void lookForChanges() const;
    void dropOutdated() const;
    void begin();
    void end(bool keep);

    DefaultsFile file_;
    const std::function<void()> refused_;
    int depth_ = 0;
    bool isLocked_ = false;
    // By key; invalid values for absent ones.
    /// What the step under way has written.
    QHash<QString, QVariant> written_;
    /// What the file has not taken yet.
    mutable QHash<QString, QVariant> unsaved_;
    /// What was read since another process last wrote.
    mutable QHash<QString, QVariant> known_;
    /// What was read before that. It counts while another program holds the file.
    mutable QHash<QString, QVariant> knownBefore_;
    mutable qint64 knownVersion_ = 0;
    const std::shared_ptr<bool> hasLooked_ = std::make_shared<bool>();
};

/// The suites that this process has opened.
class DefaultsSuites {
public:
    enum Place { OnDisk, InMemory };
    explicit DefaultsSuites(Place place = OnDisk) : place_(place) {}

    Defaults &open(const QString &name);
    /// Leaves nothing on the disk of what was removed from them. False when the disk refuses that.
    bool eraseTraces();

    /// Becomes true when the disk refuses one of them: the person should know that nothing is kept.
    Published<bool> isRefused;

private:
    Place place_;
    std::map<QString, Defaults> suites_;
};
