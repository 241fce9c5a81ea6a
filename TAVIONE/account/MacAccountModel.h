#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"
#include "TAVIONE/devices/DeviceListModel.h"
#include "TAVIUIKit/UIKit.h"
#include "TAVIUIKit/account/AccountIdentity.h"

/// The account of whoever is signed in, as the settings show and change it. It outlives their window, and so does what
/// it has asked of the service.
class MacAccountModel : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool isSignedIn READ isSignedIn NOTIFY changed)
    Q_PROPERTY(bool isLoading READ isLoading NOTIFY changed)
    Q_PROPERTY(bool hasProfile READ hasProfile NOTIFY changed)
    Q_PROPERTY(QString id READ id NOTIFY changed)
    Q_PROPERTY(QString name READ name NOTIFY changed)
    Q_PROPERTY(QString email READ email NOTIFY changed)
    Q_PROPERTY(bool isEmailEditable READ isEmailEditable NOTIFY changed)
    Q_PROPERTY(QList<AccountIdentity> identities READ identities NOTIFY profileChanged)
    Q_PROPERTY(bool isGuest READ isGuest NOTIFY changed)
    Q_PROPERTY(bool hasApple READ hasApple CONSTANT)
    Q_PROPERTY(DeviceListModel *devices READ devices NOTIFY profileChanged)

    Q_PROPERTY(bool isEditingName MEMBER isEditingName NOTIFY changed)
    Q_PROPERTY(bool isEditingEmail MEMBER isEditingEmail NOTIFY changed)
    Q_PROPERTY(QString editedName MEMBER editedName NOTIFY changed)
    Q_PROPERTY(QString editedEmail MEMBER editedEmail NOTIFY changed)
    Q_PROPERTY(bool isSavingProfile MEMBER isSavingProfile NOTIFY changed)
    Q_PROPERTY(QString profileError MEMBER profileError NOTIFY changed)

    Q_PROPERTY(bool showLinkToApple MEMBER showLinkToApple NOTIFY changed)
    Q_PROPERTY(bool showMergeSheet MEMBER showMergeSheet NOTIFY changed)
    Q_PROPERTY(QString linkError MEMBER linkError NOTIFY changed)
    Q_PROPERTY(bool showDeleteAccountConfirmation MEMBER showDeleteAccountConfirmation NOTIFY changed)
    Q_PROPERTY(bool isDeleting MEMBER isDeleting NOTIFY changed)

public:
    static MacAccountModel &shared();
    MacAccountModel();

    bool isSignedIn() const;
    bool isLoading() const { return loading_.isRunning(); }
    bool hasProfile() const { return profile_.has_value(); }
    QString id() const { return profile_ ? QString::number(profile_->id) : QString(); }
    QString name() const;
    QString email() const;
    bool isEmailEditable() const { return profile_ && profile_->displayEmail().value_or("").isEmpty(); }
    QList<AccountIdentity> identities() const { return AccountIdentity::list(profile_); }
    /// Whether the account is known to have no identity.
    bool isGuest() const { return profile_ && identityKnown_ && identities().isEmpty(); }
    bool hasApple() const;
    DeviceListModel *devices() const { return devices_; }

    bool isEditingName = false, isEditingEmail = false, isSavingProfile = false;
    QString editedName, editedEmail, profileError;
    bool showLinkToApple = false, showMergeSheet = false;
    QString linkError;
    bool showDeleteAccountConfirmation = false, isDeleting = false;

    Q_INVOKABLE void setShown(bool shown);
    Q_INVOKABLE void editName();
    Q_INVOKABLE void editEmail();
    Q_INVOKABLE void saveName();
    Q_INVOKABLE void saveEmail();
    Q_INVOKABLE void offerLink();
    Q_INVOKABLE void linkApple();
    Q_INVOKABLE void openMerge();
    Q_INVOKABLE void closeMerge();
    Q_INVOKABLE void signOut();
    Q_INVOKABLE void requestAccountDeletion();
    Q_INVOKABLE void deleteAccount();

Q_SIGNALS:
    void changed();
    void profileChanged();

private:
    void accountChanged();
    void renewDevices();
    void closeLayers();
    void dropEdits();
    void loadAccount();
    Task<> loadProfile();
    void setProfile(std::optional<APIUserProfile> profile, bool identityKnown = true);
    void open(bool &isEditing);
    void save(UpdateProfileRequest change);
    Task<> update(UpdateProfileRequest change);

    std::optional<APIUserProfile> profile_;
    /// False while the profile is only what the keychain knows.
    bool identityKnown_ = true;
    bool isShown_ = false;
    /// The field whose text is being saved, unless it was opened anew since.
    const bool *savedField_ = nullptr;
    /// The device list is made anew for each account.
    DeviceListModel *devices_ = nullptr;
    Task<> loading_;
    std::vector<Observation> observations_;
    /// These tasks end when the account changes.
    TaskOwner tasks_;
};

struct MacAccountModelInMarkup {
    Q_GADGET
    QML_FOREIGN(MacAccountModel)
    QML_NAMED_ELEMENT(MacAccountModel)
    QML_SINGLETON

public:
    static MacAccountModel *create(QQmlEngine *, QJSEngine *) { return sharedWithMarkup<MacAccountModel>(); }
};
