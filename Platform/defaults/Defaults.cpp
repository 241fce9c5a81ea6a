#include "Platform/defaults/Defaults.h"

#include "Platform/process/Program.h"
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
    return suites_.try_emplace(name, file, [this] { isRefused = true; }).first->second;
}

bool DefaultsSuites::eraseTraces()
{
    bool areErased = !isRefused;
    for (auto &[name, defaults] : suites_)
        areErased &= defaults.eraseTraces();
    return areErased;
}

Defaults::Defaults(const QString &file, std::function<void()> refused) : file_(file), refused_(std::move(refused))
{
    if (file_.isRefused())
        refused_();
}

Defaults::~Defaults()
{
    if (unsaved_.isEmpty() || !file_.lock())
        return;
    dropOutdated();
    file_.commit(unsaved_);
}

void Defaults::set(const QString &key, const QVariant &value)
{
    const Step step(*this);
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
    if (depth_ == 0)
        dropOutdated();
    return written_.value(key, unsaved_.value(key, stored(key)));
}

QVariant Defaults::stored(const QString &key) const
{
    const auto known = known_.constFind(key);
    return known != known_.cend() ? *known : *known_.insert(key, file_.read(key));
}

void Defaults::dropOutdated() const
{
    const qint64 version = file_.version();
    if (std::exchange(knownVersion_, version) == version)
        return;
    // What another program has written since is newer than what we failed to write.
    const auto before = std::exchange(known_, {});
    unsaved_.removeIf([&](auto unsaved) { return stored(unsaved.key()) != before.value(unsaved.key()); });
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
    if (--depth_ > 0)
        return;
    const auto written = std::exchange(written_, {});
    if (keep)
        unsaved_.insert(written);
    if (isLocked_ && file_.commit(unsaved_))
        return known_.insert(std::exchange(unsaved_, {}));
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
        return stored == QMetaType::LongLong
            || (stored == QMetaType::Double && number == std::trunc(number) && std::abs(number) < 0x1p63);
    };
    switch (type.id()) {
    case QMetaType::Double:
        return stored == QMetaType::Double || stored == QMetaType::LongLong;
    case QMetaType::LongLong:
        return isWhole();
    case QMetaType::Int:
        return isWhole() && value.toLongLong() == int(value.toLongLong());
    case QMetaType::QStringList:
        return stored == QMetaType::QVariantList && std::ranges::all_of(value.toList(), [](const QVariant &entry) {
                   return entry.typeId() == QMetaType::QString;
               });
    default:
        return stored == type.id();
    }
}
