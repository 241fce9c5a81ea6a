/*
 * Keeps settings in a file shared between processes and in layers of memory above it. A change
 * goes into the step under way, then among the unsaved values, and after a successful commit among
 * the known ones; reading asks the layers in that order, before the file. A new version of the
 * file, seen before a read or at the start of a step, empties the known values and may overrule
 * unsaved ones.
 */
#include "Platform/defaults/Defaults.h"

#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/Loop.h"
#include "Platform/world/World.h"

#include <cmath>

Defaults &Defaults::standard()
{
    return suite(Program::shared().identifier);
}

Defaults &Defaults::suite(const QString &name)
{
    return World::shared<DefaultsSuites>().open(name);
}

Defaults &DefaultsSuites::open(const QString &name)
{
    const auto known = suites_.find(name);
    if (known != suites_.end())
        return known->second;
    const auto folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/" + name;
    const QString file = place_ == OnDisk ? folder + "/defaults.sqlite" : ":memory:";
    const bool isOnNetwork = place_ == OnDisk && Files::makeFolder(folder) && Files::isOnNetwork(folder);
    // Built in place, as Defaults can't be copied. The map never moves its entries, so references
    // handed out earlier stay valid.
    return suites_.try_emplace(name, file, [this] { isRefused = true; }, isOnNetwork).first->second;
}

bool DefaultsSuites::eraseTraces()
{
    bool areErased = !isRefused;
    for (auto &[name, defaults] : suites_)
        areErased &= defaults.eraseTraces();
    return areErased;
}

Defaults::Defaults(const QString &file, std::function<void()> refused, bool isOnNetwork)
    : file_(file, isOnNetwork), refused_(std::move(refused))
{
    if (file_.isRefused())
        refused_();
}

Defaults::~Defaults()
{
    if (unsaved_.isEmpty() || !file_.lock())
        return;
    // Another process may have written since, and its newer values must not be overwritten by this
    // last attempt.
    dropOutdated();
    file_.commit(unsaved_);
}

void Defaults::set(const QString &key, const QVariant &value)
{
    const Step step(*this);
    // The round trip through CBOR gives a value the type it has when read from the file: an int
    // becomes a 64-bit integer and a QStringList a QVariantList. fits() relies on that.
    written_.insert(key, QCborValue::fromVariant(value).toVariant());
}

void Defaults::remove(const QString &key)
{
    set(key, QVariant());
}

void Defaults::removeAll(const QStringList &keys)
{
    const Step step(*this);
    for (const auto &key : keys)
        remove(key);
}

QVariant Defaults::read(const QString &key) const
{
    // Within a step the values must not change underneath, so begin() looks once for the whole of
    // it.
    if (depth_ == 0)
        lookForChanges();
    return written_.value(key, unsaved_.value(key, stored(key)));
}

QVariant Defaults::stored(const QString &key) const
{
    if (const auto known = known_.constFind(key); known != known_.cend())
        return *known;
    const auto read = file_.read(key);
    // When the file can't be read, the value known earlier counts. An absent key is remembered as
    // well, as an invalid value.
    return read ? *known_.insert(key, *read) : knownBefore_.value(key);
}

void Defaults::lookForChanges() const
{
    // A look takes milliseconds on a network: there, one counts for a whole turn of the loop.
    if (file_.isOnNetwork) {
        if (std::exchange(*hasLooked_, true))
            return;
        // The flag is shared with the callback, which may run after this object is gone.
        Loop::later([hasLooked = hasLooked_] { *hasLooked = false; });
    }
    dropOutdated();
}

void Defaults::dropOutdated() const
{
    const auto version = file_.version().value_or(knownVersion_);
    if (std::exchange(knownVersion_, version) == version)
        return;
    knownBefore_.insert(std::exchange(known_, {}));
    // What another program has written since is newer than what we failed to write.
    unsaved_.removeIf([&](auto unsaved) {
        // Suppose the file held 1 and we failed to write 2. If it now holds 3, our 2 is dropped;
        // if it still holds 1, another key was changed and the 2 stays.
        const auto before = knownBefore_.constFind(unsaved.key());
        return before != knownBefore_.cend() && stored(unsaved.key()) != *before;
    });
}

void Defaults::begin()
{
    if (depth_++ == 0) {
        isLocked_ = file_.lock();
        dropOutdated();
    }
}

void Defaults::end(bool keep)
{
    // An inner step that fails undoes nothing by itself: the outermost one decides whether
    // everything written is kept.
    if (--depth_ > 0)
        return;
    const auto written = std::exchange(written_, {});
    if (keep)
        unsaved_.insert(written);
    if (isLocked_ && file_.commit(unsaved_))
        return known_.insert(std::exchange(unsaved_, {}));
    // Remembers what the file holds for these keys, so dropOutdated() can later tell whether
    // another process changed them.
    for (const auto &key : written.keys())
        stored(key);
    if (file_.isRefused())
        refused_();
}

bool Defaults::fits(const QVariant &value, QMetaType type)
{
    const auto stored = value.typeId();
    const auto isWhole = [&] {
        const double number = value.toDouble();
        // 3.0 counts as whole, 3.5 does not. The bound keeps out 2 to the power of 63, the first
        // double too large for 64 bits.
        return stored == QMetaType::LongLong
            || (stored == QMetaType::Double && number == std::trunc(number) && std::abs(number) < 0x1p63);
    };
    switch (type.id()) {
    case QMetaType::Double:
        return stored == QMetaType::Double || stored == QMetaType::LongLong;
    case QMetaType::LongLong:
        return isWhole();
    case QMetaType::Int:
        // Refuses what an int can't hold: 4294967296 would be cut to 0 and so differ.
        return isWhole() && value.toLongLong() == int(value.toLongLong());
    case QMetaType::QStringList:
        return stored == QMetaType::QVariantList && std::ranges::all_of(value.toList(), [](const QVariant &entry) {
                   return entry.typeId() == QMetaType::QString;
               });
    default:
        return stored == type.id();
    }
}
