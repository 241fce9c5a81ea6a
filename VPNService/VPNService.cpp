#include "VPNService/VPNService.h"

#include "Platform/json/Json.h"
#include "Platform/log/Logger.h"

namespace {

using Operation = VPNRequest::Operation;

const Logger logger("VPNService");

VPNSettings changed(const VPNSettings &settings, const QJsonObject &changes)
{
    auto fields = toJson(settings).toObject();
    for (auto change = changes.begin(); change != changes.end(); ++change)
        fields.insert(change.key(), change.value());
    return decode<VPNSettings>(printJson(fields));
}

} // namespace

VPNService::VPNService(Surroundings surroundings)
    : surroundings_(std::move(surroundings)),
      tunnel_(surroundings_.launch, [this](const TunnelState &state) { noteState(state); }),
      onDemand_(std::in_place, profiles_, tunnel_)
{
}

void VPNService::handle(const VPNRequest &request, const Tunnel::Reply &reply)
{
    try {
        if (!onDemand_)
            throw VPNError(VPNError::serviceUnavailable, "The session is ending");
        if (request.operation == Operation::sendMessage || request.operation == Operation::traffic)
            tunnel_.ask(request, reply);
        else if (request.operation == Operation::save && request.profile.isEmpty() && profiles_.all().isEmpty())
            tasks_.start(addWithPermission(changed({}, request.changes),
                                           request.permission.value_or(PermissionRequest()), reply));
        else
            reply(perform(request));
    } catch (...) {
        reply({VPNError::from(std::current_exception())});
    }
}

VPNAnswer VPNService::perform(const VPNRequest &request)
{
    const auto &id = request.profile;
    switch (request.operation) {
    case Operation::loadAll:
        return describe(profiles_.all());
    case Operation::save:
        return describe({id.isEmpty() ? add(changed({}, request.changes)) : change(id, request.changes)});
    case Operation::reload:
        return describe({stored(id, VPNError::configurationInvalid)});
    case Operation::remove:
        remove(id);
        return {};
    case Operation::start:
        start(id, request.options);
        return {};
    case Operation::stop:
        onDemand_->noteStopByProgram();
        tunnel_.stop(id, StopReason(request.reason));
        return {};
    case Operation::activate:
        if (!surroundings_.canLaunch(request.provider.value_or("")))
            throw VPNError(VPNError::extensionLost, "The tunnel's extension is not installed");
        return {};
    default:
        return {};
    }
}

Task<> VPNService::addWithPermission(VPNSettings settings, PermissionRequest asker, Tunnel::Reply reply)
{
    try {
        // A program that was started anew while the person thinks waits for the same answer, and any other for its own.
        const std::pair subject{settings.name, settings.provider};
        while (question_.isRunning() && subject_ != subject)
            co_await question_.ended();
        if (!question_.isRunning()) {
            subject_ = subject;
            question_ = surroundings_.askPermission({asker.program, asker.language, settings.name});
        }
        if (!co_await question_)
            throw VPNError(VPNError::configurationReadWriteFailed, "permission denied");
        // A program that was started anew meanwhile has asked twice for one profile.
        const auto profiles = profiles_.all();
        const auto twin = std::ranges::find(profiles, settings.provider,
                                            [](const StoredProfile &profile) { return profile.settings.provider; });
        reply(describe({twin == profiles.end() ? add(settings) : change(twin->id, toJson(settings).toObject())}));
    } catch (...) {
        reply({VPNError::from(std::current_exception())});
    }
}

StoredProfile VPNService::add(const VPNSettings &settings)
{
    const StoredProfile profile{QUuid::createUuid().toString(QUuid::WithoutBraces), settings};
    profiles_.put(profile);
    if (onDemand_)
        onDemand_->reconsider();
    return profile;
}

StoredProfile VPNService::change(const QString &id, const QJsonObject &changes)
{
    auto profile = stored(id, VPNError::configurationStale);
    profile.settings = changed(profile.settings, changes);
    // First, since disabling counts also when the rest can't be written.
    if (!profile.settings.isEnabled)
        tunnel_.stop(id, StopReason::configurationDisabled);
    profiles_.put(profile);
    if (onDemand_)
        onDemand_->reconsider();
    return profile;
}

void VPNService::remove(const QString &id)
{
    profiles_.remove(id);
    tunnel_.stop(id, StopReason::configurationRemoved);
    if (tunnel_.isDown() || tunnel_.state().profile != id)
        surroundings_.announce({id, TunnelStatus::invalid});
}

void VPNService::start(const QString &id, const TunnelOptions &options)
{
    const auto profile = stored(id, VPNError::configurationInvalid);
    if (!profile.settings.isEnabled)
        throw VPNError(VPNError::configurationDisabled, "The VPN profile is switched off");
    onDemand_->noteStartByProgram();
    tunnel_.start(profile, options);
}

Task<> VPNService::end()
{
    onDemand_.reset();
    profiles_.catchUp();
    tunnel_.stopAny(StopReason::userLogout);
    if (!tunnel_.isDown())
        co_await ended_;
}

StoredProfile VPNService::stored(const QString &id, VPNError::Code otherwise)
{
    if (const auto profile = profiles_.find(id))
        return *profile;
    throw VPNError(otherwise, "There is no such VPN profile");
}

VPNAnswer VPNService::describe(const QList<StoredProfile> &profiles) const
{
    for (const auto &profile : profiles)
        surroundings_.announce(tunnel_.state().profile == profile.id ? tunnel_.state() : TunnelState{profile.id});
    return {.profiles = profiles};
}

void VPNService::noteState(const TunnelState &state)
{
    const bool isDown = state.status == TunnelStatus::disconnected;
    if (isDown && state.lastError)
        logger.info("The tunnel is down: %s, code %d", state.lastError->domain, state.lastError->code);
    surroundings_.announce(state);
    if (isDown && !profiles_.find(state.profile))
        surroundings_.announce({state.profile, TunnelStatus::invalid});
    if (onDemand_)
        onDemand_->noteState(state);
    else if (isDown)
        ended_.finish();
}
