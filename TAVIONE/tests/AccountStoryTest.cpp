// Random stories of people who share a computer, and of their second device, held against what the account promises:
//
//   1. Out is out: nobody comes back by themselves, and nothing of them is left.
//   2. The stored token is that of the account that is shown.
//   3. Nothing of one account is shown to another, or sent in its name.
//   4. "Linked", "merged", "deleted" and "saved" are said only when the service did it.
//   5. A passing trouble signs nobody out.
//   6. Whoever can't go on finds the doors, and comes in by them.
//
// The head of StoryTest.cpp says how to tell more of them.

#include "Platform/http/Session.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVIONE/account/MacAccountModel.h"
#include "TAVIONE/account/QRCodeScannerModel.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/firstrun/GuestLinkPrompt.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/tests/AccountStage.h"
#include "TAVIONE/tests/StoryTeller.h"
#include "TAVIUIKit/account/AccountMergeModel.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/signin/AuthViewModel.h"
#include "TAVIUIKit/signin/TaviEmailCodeModel.h"
#include "TAVIUIKit/testing/Hands.h"

namespace {

// The stories of one seed follow each other in the same world: the second begins with the
// accounts, disk and keychain that the first one left.
constexpr int storiesOfASeed = 2;

// Ann and Bob have accounts at the service from begin() on, and only they use the phone. Eve has
// none at first, so with her a new address meets the same doors and merges.
const QStringList people{"ann", "bob", "eve"};

QString emailOf(const QString &person)
{
    return person + "@example.org";
}

// Another domain than emailOf() uses, so that the two identities of a person are never the same
// text. traces() looks for both domains, so a new one has to be added there too.
QString googleOf(const QString &person)
{
    return person + "@google.example";
}

/// What the sign-in window holds.
struct Doors {
    // Serves both the guest and the Google door; the other two models have one door each.
    AuthViewModel others;
    TaviEmailCodeModel email;
    QRCodeScannerModel code;
};

/// What the pages of the account hold.
struct Pages {
    AccountMergeModel links;
    TaviEmailCodeModel email;
    QRCodeScannerModel code;
};

// Plays the person, the service's moods and the phone, and compares what the application shows
// with what the service knows. act() takes one random step, wait() lets time pass in slices and
// calls look() after each, and look() hands what it sees to promise(). The first broken promise is
// kept in broken_, which makes isKept() false and so ends the loops. Steps note what they did,
// since the log is what explains a broken story; expectations that a later look() needs are stored
// in members before the request goes out.
class AccountStory : public AccountStage, public StoryTeller {
protected:
    // Must run before the first story: it makes the accounts that the steps count on, and goes
    // through a first run of the application.
    void begin()
    {
        // Changes at the service are looked for only after it has answered something. Names are
        // gathered at each answer, because a name that was saved may be replaced before anybody
        // looks.
        service.answered = [this] {
            isAsked_ = true;
            for (const auto &account : accounts())
                savedNames_ << account.profile.name.value_or("");
        };
        // Called for what it does, not for what it returns: it opens Ann's account with the
        // password that the steps use. Her Google identity stays unlinked, while Bob's is linked
        // in the next line.
        elsewhere("ann");
        service.accounts.link(elsewhere("bob"), Accounts::google, googleOf("bob"));
        start();
        // The defaults belong to a run, so the application has to be started before these can be
        // set. The restart then gives it a start that comes after them.
        for (const auto *step : {"hasGivenDataConsent", "hasCompletedMacInitSetup", "tavi_did_auto_connect_once"})
            Defaults::standard().set(step, true);
        restart();
    }

    // Random steps first, then a time without troubles in which everything must settle, then the
    // strict checks. During the steps look() is lenient about what is still under way;
    // checkAtRest() isn't.
    void tellOneStory()
    {
        note("— all is well again —");
        chooseSteps();
        // A hasty story takes 24 steps with at most 3 s between them, so that requests overlap. A
        // patient one takes 14 with up to 40 s, so that delays and retries can run out.
        const bool isHasty = oneOf({true, false});
        for (int steps = isHasty ? 24 : 14; steps > 0 && isKept(); --steps) {
            act();
            wait(isHasty ? oneOf<Seconds>({0s, 0s, 0.1s, 0.5s, 1s, 3s}) : oneOf<Seconds>({0s, 1s, 5s, 15s, 40s}));
        }
        // Also reached when a promise broke during the steps; the waits then return at once, and
        // checkAtRest() is left out.
        endTroubles();
        wait(130s, 1s);
        // Whoever looks at their account has the service asked for it.
        MacAccountModel::shared().setShown(true);
        wait(30s, 1s);
        comeBack();
        wait(30s, 1s);
        if (isKept())
            checkAtRest();
    }

    bool isKept() const { return broken_.isEmpty() && !HasFailure(); }

    // The expectation comes before HasFailure(), so that a broken promise counts as a failure
    // there and the log of the story is printed for it as well.
    void TearDown() override
    {
        fillDisk(false);
        EXPECT_EQ(broken_, "");
        if (HasFailure())
            print("AccountStoryTest", log);
        closeAll();
        loggedOut_ = {};
    }

private:
    // What may happen.

    using Step = void (AccountStory::*)();

    /// Few kinds of steps that come again and again meet in more ways than many that come once.
    void chooseSteps()
    {
        // Throws out random entries until the count is left. A step that is listed twice has two
        // entries: it is likelier to stay, and when both stay it is also drawn twice as often.
        const auto some = [this](QList<Step> steps, qsizetype count) {
            while (steps.size() > count)
                steps.removeOne(oneOf(steps));
            return steps;
        };
        // Four of nine, and two that are in every story: with six entries, coming back and signing
        // out each have one chance in six whenever the person acts inside the account.
        inside_ = some({&AccountStory::bypassSite, &AccountStory::allowSite, &AccountStory::changeName,
                        &AccountStory::linkGoogle, &AccountStory::mergeByPassword, &AccountStory::mergeByCode,
                        &AccountStory::addEmail, &AccountStory::removePhone, &AccountStory::deleteAccount},
                       4)
            + QList<Step>{&AccountStory::comeBack, &AccountStory::leave};
        around_ = some({&AccountStory::spoilService, &AccountStory::spoilService, &AccountStory::lockKeychain,
                        &AccountStory::changeDisk, &AccountStory::changeDisk, &AccountStory::letTimePass,
                        &AccountStory::changeNetwork, &AccountStory::restart, &AccountStory::restart,
                        &AccountStory::usePhone},
                       3);
    }

    // Two times out of three the person acts, otherwise something around them does. What the
    // person can do follows from what is shown: without an account there are only the doors, and
    // an open prompt takes all their attention.
    void act()
    {
        const auto person = !shownAccount() ? &AccountStory::pressDoor
            : prompt()                      ? &AccountStory::addEmail
                                            : oneOf(inside_);
        (this->*(oneOf({true, true, false}) ? person : oneOf(around_)))();
    }

    // Everything that hangs on the run is set up again here, since each launch has a world of its
    // own. What the person did, such as isOut_, deliberately isn't reset: a sign-out has to hold
    // across starts.
    void start()
    {
        launch();
        // Asks for visitor_ when Google is opened, not now, so it answers for whoever sits there
        // at that moment.
        IdentityProviders::shared().google = [this]() -> Task<QString> { co_return googleOf(visitor_); };
        // Only a deletion is of interest here; a plain sign-out is handled in leave(). The
        // promises must be checked before setOut(), which clears the token that they ask about.
        loggedOut_ = observe<UserDidLogout>([this](const UserDidLogout &logout) {
            if (!logout.accountDeleted)
                return;
            note("    the account is said to be deleted");
            promise(!accountOf(token_), "4: the account is said to be deleted");
            promise(isDeletionMeant_, "3: another account was deleted than the one that was shown");
            setOut();
        });
        wasShown_ = false;
    }

    /// From now on, only a door leads back.
    void setOut()
    {
        // Whoever is out waits for no more news of a deletion. With token_ empty and wasShown_
        // false, look() no longer takes the missing account for a session that was lost.
        awaitsDeletion_ = false;
        isOut_ = true;
        token_.clear();
        wasShown_ = false;
    }

    // Quits one time in three and is killed otherwise. The models and the observation were made in
    // the run that ends, so they are let go before it. Nobody can expect a new run to tell what
    // became of a deletion, so that is forgotten too.
    void restart()
    {
        const bool quits = oneOf({true, false, false});
        note(quits ? "the application is quit, and started again" : "the application is killed, and started again");
        closeAll();
        loggedOut_ = {};
        awaitsDeletion_ = false;
        quits ? quit() : kill();
        start();
        // Looks at once, before any time passes, so that somebody who is back right after the
        // start is noticed even if they vanish again soon.
        look();
    }

    // The texts in joining_ are said by the pages, so they go together with them. It is fine to
    // call this when nothing is open.
    void closeAll()
    {
        doors_.reset();
        pages_.reset();
        joining_.clear();
    }

    // At the doors.

    void pressDoor()
    {
        // The visitor is chosen when the doors are made and stays the same until closeAll(), so a
        // code that was asked for in one step can be typed by the same person in a later one.
        if (!doors_) {
            visitor_ = oneOf(people);
            doors_ = std::make_unique<Doors>();
            // A new model may already wait for a code that was sent to somebody else. This visitor
            // then starts over with their own address.
            if (doors_->email.sentTo() != emailOf(visitor_))
                doors_->email.changeEmail();
        }
        auto &email = doors_->email;
        // Comes before isOut_ is cleared: whoever merely waits has pressed no door, and must not
        // be signed in by it.
        if (email.isBusy())
            return note(visitor_ + " waits");
        // From here on a sign-in is wanted. It has to be cleared before the door is pressed, or
        // the next look() would count the visitor as somebody who is back by themselves.
        isOut_ = false;
        if (email.phase() == TaviEmailCodeModel::Code) {
            if (email.hasPassword() && oneOf({true, false})) {
                note(visitor_ + " enters the password");
                email.showPhase(TaviEmailCodeModel::Password);
                // The password that elsewhere() gives to the accounts of Ann and Bob.
                email.setProperty("password", "secret");
                return email.submitPassword();
            }
            note(visitor_ + " types the code");
            return email.setCode(service.emailCodes[emailOf(visitor_)].digits);
        }
        // Six chances: two for the guest, two for the e-mail code, one for Google and one for the
        // phone. A code that was asked for needs a further step to be typed, or it leads nowhere.
        switch (oneOf({0, 0, 1, 1, 2, 3})) {
        case 0:
            note("somebody comes in as a guest");
            return doors_->others.submitDeviceAuth();
        case 1:
            note(visitor_ + " asks for a code");
            email.setProperty("email", emailOf(visitor_));
            return email.requestCode();
        case 2:
            note(visitor_ + " comes in with Google");
            return doors_->others.startGoogleFlow();
        case 3:
            note(visitor_ + " comes in with a code of the phone");
            doors_->code.tryAgain();
            // The code is for Ann's or Bob's account, whichever the phone is signed in to, whoever
            // the visitor is.
            doors_->code.codeText = codeOfPhone();
            return doors_->code.submitCode();
        }
    }

    // In the account.

    Pages &pages()
    {
        // Made when first needed and kept until closeAll(), so that a merge question, a preview or
        // a busy request is still there for the next step. look() reads messages of the account
        // only while these exist.
        if (!pages_) {
            pages_ = std::make_unique<Pages>();
            pages_->links.appear();
            MacAccountModel::shared().setShown(true);
        }
        return *pages_;
    }

    /// Names something of the account that is shown, so that it is known wherever it turns up.
    QString something() { return QString("of-%1-%2.example").arg(*shownAccount()).arg(story_.size()); }

    // Needs an account that is shown, as something() puts its number into the name. act() sees to
    // that by choosing from inside_ only then.
    void bypassSite()
    {
        const auto site = something();
        note("lets past the tunnel " + site);
        if (!BypassSettingsManager::shared().addDomain(site))
            note("    it isn't taken");
    }

    void allowSite()
    {
        const auto site = something();
        note("allows " + site);
        DNSProtectionModel::shared().addException(site);
    }

    void changeName()
    {
        pages();
        auto &account = MacAccountModel::shared();
        if (account.isSavingProfile)
            return;
        account.editName();
        // Remembered so that lookAtMessages() can tell, once the saving is over, whether the name
        // that is shown is one that the service has really taken.
        account.editedName = newName_ = something();
        note("takes the name " + newName_);
        account.saveName();
    }

    void linkGoogle()
    {
        auto &links = pages().links;
        // Linking may take two steps: a question that is left open from an earlier one is answered
        // first, and no new link is begun in the same step.
        if (!links.mergeQuestion().isEmpty()) {
            const bool agrees = oneOf({true, false});
            note(agrees ? "agrees to the merge" : "declines the merge");
            links.dismissQuestion();
            if (agrees)
                links.confirmMerge();
            return;
        }
        if (links.google().isBusy)
            return;
        note("links the Google account of " + visitor_);
        // The owner has to be looked up before the link is asked for, because after a merge the
        // identity would lead to the joined account. Without an owner, 0 stands for nobody.
        const auto *owner = service.accounts.find(Accounts::google, googleOf(visitor_));
        linkingTo_ = *shownAccount();
        joining_[localized("merge_accounts_merged")] = {linkingTo_, owner ? owner->profile.id : 0};
        links.linkGoogle();
    }

    void mergeByPassword()
    {
        auto &links = pages().links;
        if (links.email().isBusy)
            return;
        const auto other = oneOf({"ann", "bob"});
        note(QString("merges with the account of ") + other);
        // The pair is noted before the merge is sent. It may name the same account twice, when
        // somebody merges with their own; checkJoined() lets that pass.
        joining_[localized("merge_email_merged")] = {*shownAccount(), elsewhere(other).profile.id};
        links.openEmailSheet();
        links.emailMergeInput = emailOf(other);
        links.passwordMergeInput = "secret";
        links.submitEmailMerge();
    }

    void mergeByCode()
    {
        auto &code = pages().code;
        // The first step enters a code, and a later one agrees when the preview is there. The pair
        // is noted only on agreeing, with phonesAccount_ still naming the account that the code
        // was made for.
        if (code.phase() == QRCodeScannerModel::Preview) {
            note("agrees to the merge with the phone's account");
            joiningByCode_ = {*shownAccount(), phonesAccount_};
            return code.confirmMerge();
        }
        note("enters a code of the phone");
        const auto text = codeOfPhone();
        // The account may have gone meanwhile, and the page with it.
        if (!shownAccount())
            return;
        code.tryAgain();
        code.codeText = text;
        code.submitCode();
    }

    /// The window that asks a guest to save the account, if it is open.
    static QQuickWindow *prompt() { return MacWindowManager::shared().window(MacWindowManager::GuestLinkPrompt); }

    // One step for two places, the prompt for guests and the page of the account, as both hold the
    // same kind of model. Each call does what the model is ready for, so adding an address takes
    // several of them: ask for a code, type it, perhaps join.
    void addEmail()
    {
        auto &email = prompt() ? *prompt()->findChild<TaviEmailCodeModel *>() : pages().email;
        if (email.asksToMerge()) {
            note("joins the accounts");
            return email.joinAccounts();
        }
        // Must be asked before the general check for being busy. Somebody whose code is just being
        // checked changes their mind, which tests an answer that arrives for an address that was
        // given up.
        if (email.isBusy() && email.phase() == TaviEmailCodeModel::Code) {
            note("wants another address");
            return email.changeEmail();
        }
        if (email.isBusy())
            return;
        if (email.phase() == TaviEmailCodeModel::Code) {
            note("types the code");
            // Looks the code up by the address that the model has sent it to, since the address
            // was drawn at random in an earlier step.
            return email.setCode(service.emailCodes[email.property("sentTo").toString()].digits);
        }
        const auto address = emailOf(oneOf(people));
        note("adds the address " + address);
        email.setProperty("email", address);
        email.requestCode();
    }

    /// Enters the account on the phone, and takes it out again here.
    void removePhone()
    {
        pages();
        auto *account = accountOf(token_);
        auto &devices = *MacAccountModel::shared().devices();
        if (!account || devices.isRemoving())
            return;
        // phonesCall() sends whatever token is stored, so the old one is cleared first; otherwise
        // the phone would enter this account while still carrying the session of another.
        phonesToken_.clear();
        phonesToken_ = service.accounts.enter(*account, phonesCall()).token;
        const auto id = service.accounts.device(phonesCall()).id;
        note("removes the phone, which is device " + id);
        // Only the latest removal is listened for. Without this each call would add a listener,
        // and the older ones would go on checking their own device ids.
        QObject::disconnect(removed_);
        removed_ = QObject::connect(&devices, &DeviceListModel::removed, [this, id] {
            note("    is told that it is gone");
            const auto isIt = [&](const APIDeviceInfo &device) { return device.id == id; };
            // Searches all accounts, since this one may have been merged since the removal was
            // asked for.
            for (const auto &account : accounts())
                promise(std::ranges::none_of(service.accounts.devicesOf(account), isIt),
                        "4: a device is said to be gone");
        });
        devices.remove(id);
    }

    void comeBack()
    {
        note("comes back to the application");
        // Whose account lives on this computer alone is told so once their profile is known.
        if (shownAccount()) {
            pages();
            wait(1s);
        }
        post(AppDidBecomeActive{});
        GuestLinkPrompt::shared().maybeShow("foreground");
    }

    // Being out is noted right after the request, not when it is finished: the next look() already
    // demands that neither an account nor a token is there.
    void leave()
    {
        note("signs out");
        MacAccountModel::shared().signOut();
        setOut();
        closeAll();
    }

    void deleteAccount()
    {
        pages();
        auto &account = MacAccountModel::shared();
        if (account.isDeleting)
            return;
        note("deletes the account");
        // It may have been joined with another one on the phone.
        const auto *own = accountOf(token_);
        // Decided before the request, while both sides can still be compared. Say 2 is shown, but
        // the phone has joined it to 3: the token now belongs to 3, so a deletion would hit an
        // account that the person didn't see. A session that the service doesn't know can't hit a
        // wrong one.
        isDeletionMeant_ = !own || own->profile.id == *shownAccount();
        // Stays true until the application reports the deletion or one of the two failures that
        // look() knows, or until the person signs out or the application restarts. checkAtRest()
        // demands that one of these has happened.
        awaitsDeletion_ = true;
        account.deleteAccount();
    }

    // Around them.

    void spoilService()
    {
        Trouble trouble;
        // The number is also the index of the text that is noted below, so the two must be kept in
        // step. Being well is listed twice and has two chances in seven.
        const auto what = oneOf({0, 0, 1, 2, 3, 4, 5});
        if (what == 1)
            trouble.silent = true;
        if (what == 2)
            trouble.delay = oneOf({2., 10., 30.});
        if (what == 3)
            trouble.cutAfter = 0;
        if (what == 4)
            trouble.status = oneOf({500, 503, 429});
        if (what == 5)
            trouble.delay = 10'000;
        note(QString("the service ")
             + std::array{"is well", "is silent", "is late", "acts, but its answers break", "fails",
                          "acts, but never answers"}[size_t(what)]);
        // Replaces the last trouble, so they never pile up.
        service.troubles = what ? QList{trouble} : QList<Trouble>();
    }

    void lockKeychain()
    {
        // While it is locked, DiskKeychain answers only with what this run has already read or
        // written, so a restart during that time starts without a token.
        keychain.locked = !keychain.locked;
        keychain.refuses = oneOf({true, false});
        note(!keychain.locked       ? "the keyring is open"
                 : keychain.refuses ? "the keyring is locked, and stays so"
                                    : "the keyring is locked");
    }

    void changeDisk()
    {
        fillDisk(!isDiskFull());
        note(isDiskFull() ? "the disk is full" : "the disk has room");
    }

    void changeNetwork()
    {
        const bool isThere = !Network::shared().path->isSatisfied();
        note(isThere ? "the network is back" : "the network goes");
        setNetwork(isThere);
    }

    // No look() falls within these hours, unlike within wait(): what is seen afterwards is judged
    // as a whole.
    void letTimePass()
    {
        const auto hours = oneOf({13, 25, 200});
        note(QString("%1 hours pass").arg(hours));
        world.clock.sleep(hours * 1h);
    }

    void endTroubles()
    {
        note("— the troubles end —");
        service.troubles.clear();
        setNetwork(true);
        keychain.locked = keychain.refuses = false;
        fillDisk(false);
    }

    // The other device.

    Call phonesCall(const QJsonObject &body = {}) const
    {
        // The device id is constant, so every sign-in comes from one and the same phone. The token
        // is the one stored at the moment of the call, so phonesToken_ has to be set first.
        Request request{.method = "POST", .body = printJson(body)};
        request.headers.set("Authorization", "Bearer " + phonesToken_);
        request.headers.set("X-Device-Id", "phone");
        request.headers.set("Content-Type", "application/json");
        return {.request = request, .body = body};
    }

    /// The account that somebody has there, which they open if need be.
    Accounts::Account &elsewhere(const QString &person)
    {
        // Gives the account of the service itself, not a copy, so changes to it take effect there.
        // Password and mark are set each time, as the account may have been deleted and opened
        // anew since.
        auto &account = service.accounts.ofIdentity(Accounts::email, emailOf(person), {});
        account.password = "secret";
        account.isKnown = true;
        return account;
    }

    /// Signs somebody in on the phone.
    Accounts::Account &takePhone(const QString &person)
    {
        phonesToken_.clear();
        phonesToken_ = service.accounts.enter(elsewhere(person), phonesCall()).token;
        return elsewhere(person);
    }

    QString codeOfPhone()
    {
        phonesAccount_ = takePhone(oneOf({"ann", "bob"})).profile.id;
        auto request = phonesCall().request;
        request.url = service.origin() + Operations::whole("/auth/qr/generate");
        // The phone's request goes through the same network as the application, so without one
        // there is no code to be had and a made-up one is typed.
        if (!Network::shared().path->isSatisfied())
            return "ABCD-EFGH-JKLM";
        // The phone is to get its code even when the service is in trouble. The troubles are put
        // aside for this one request and put back after it, though other requests may be answered
        // in between.
        const auto troubles = std::exchange(service.troubles, {});
        const auto reply = await(Session().send(request));
        service.troubles = troubles;
        return decode<QJsonObject>(reply.body)["shortCode"].toString();
    }

    void usePhone()
    {
        // The phone changes the accounts directly, without a request that would call
        // service.answered, so the next look() has to be told.
        isAsked_ = true;
        auto &account = takePhone(oneOf({"ann", "bob"}));
        const auto id = account.profile.id;
        const auto *own = accountOf(token_);
        // With the computer's own account, or when the service knows none for it, the phone
        // changes a list. Otherwise half of the calls join the two accounts, a quarter remove the
        // computer, and a quarter delete its account.
        if (!own || own == &account) {
            const auto site = QString("of-%1-%2.example").arg(id).arg(story_.size());
            note("the phone lets past the tunnel " + site);
            account.bypass = {{"enabled", true}, {"domains", QJsonArray{site}}};
        } else if (oneOf({true, false})) {
            const auto hours = oneOf({0, 25});
            note(
                QString("the phone joins account %1 to %2, and %3 hours pass").arg(own->profile.id).arg(id).arg(hours));
            service.accounts.merge(*own, account);
            world.clock.sleep(hours * 1h);
            // Tries a deletion on the computer while it may still show the account that has just
            // been joined to another.
            if (oneOf({true, false, false}))
                deleteAccount();
        } else if (oneOf({true, false})) {
            note("this computer is removed on the phone");
            // Takes out every device, so it needn't be known which of them is this computer.
            for (const auto &device : service.accounts.devicesOf(*own))
                service.accounts.removeDevice(*own, device.id);
        } else {
            note("the account is deleted on the phone");
            service.accounts.remove(*own);
        }
    }

    // What is seen.

    static std::optional<qint64> shownAccount()
    {
        // Signed in without a known user counts as nobody, as there is no number to compare yet.
        const auto &account = CurrentAccount::shared().state.get();
        return account.isSignedIn && account.user ? std::optional(account.user->id) : std::nullopt;
    }

    /// Whose the token is, also when it has grown old; nobody's once it was taken back.
    Accounts::Account *accountOf(const QString &token)
    {
        Request request;
        try {
            request.headers.set("Authorization", "Bearer " + service.accounts.successorOf(token));
            return service.accounts.current({.request = request});
        } catch (const Refusal &) {
            return nullptr;
        }
    }

    // Copies, read from what the service encodes. They serve to look at all accounts; to change
    // one, use elsewhere() or accountOf().
    QList<Accounts::Account> accounts() const
    {
        const auto all = decode<QJsonObject>(encode(service.accounts))["accounts"].toArray();
        return decode<QList<Accounts::Account>>(printJson(all));
    }

    // Keeps the first broken promise and ignores later ones, which are often its consequences. It
    // doesn't stop the caller, so code that can't go on has to ask isKept() itself.
    void promise(bool isKept, const QString &what)
    {
        if (isKept || !broken_.isEmpty())
            return;
        note("BROKEN " + what);
        broken_ = what;
    }

    void wait(Seconds duration, Seconds step = 0.25s)
    {
        // Durations are fractions of seconds, so less than 1 ms left counts as over. A wait of 3 s
        // in steps of 0.25 s gives 12 looks, one of 0.1 s gives one, and one of 0 s gives none:
        // the next step then follows directly.
        for (const auto end = now() + duration; isKept() && now() < end - 1ms;) {
            pass(std::min(step, end - now()), step);
            look();
        }
    }

    // Runs after every slice of time and has to keep its order: token_ is brought up to date
    // before the service is asked about it, and lookAtService() refreshes exists_ before pages and
    // messages are judged by it.
    void look()
    {
        const auto shown = shownAccount();
        const auto token = KeychainHelper::shared().getToken();
        const auto state = QString("shown %1, token of %2")
                               .arg(shown ? QString::number(*shown) : "nobody")
                               .arg(token && accountOf(*token) ? accountOf(*token)->profile.id : 0);
        if (std::exchange(state_, state) != state)
            note("    " + state);

        promise(!isOut_ || (!shown && !token), "1: who has signed out is back");
        // The token is taken over only while an account is shown with it. If both vanish, the last
        // one stays, and the service can be asked whether that session is still good.
        if (isOut_)
            token_.clear();
        else if (shown && token)
            token_ = *token;
        wasShown_ |= shown.has_value();
        // Nobody being shown is fine in two cases: nobody was shown since the start, or the
        // service no longer knows the session.
        promise(shown || !wasShown_ || !accountOf(token_), "5: signed out, though the service knows the session");

        if (std::exchange(isAsked_, false))
            lookAtService();
        auto &messages = MacFeedbackCenter::shared();
        // Reads and dismisses all that is waiting, so each message is noted once. Either title
        // about a failed deletion counts as news of it.
        for (; messages.current(); messages.dismissCurrent()) {
            note("    is told: " + messages.current()->title);
            for (const auto *title : {"delete_account_failed", "delete_account_unanswered"})
                awaitsDeletion_ &= messages.current()->title != localized(title);
        }
        if (shown)
            lookAtPages(*shown);
        if (pages_)
            lookAtMessages();
    }

    /// The accounts whose things the text names, without this one.
    static QSet<qint64> othersIn(const QString &things, qint64 account)
    {
        // The number of the owner is the first one in a name: from "of-3-41.example
        // of-5-42.example" and account 3, only 5 is left.
        static const QRegularExpression owner("of-(\\d+)-");
        QSet<qint64> others;
        for (auto names = owner.globalMatch(things); names.hasNext();)
            others << names.next().captured(1).toLongLong();
        others.remove(account);
        return others;
    }

    /// A bypass list replaces all of the last one. What else was said for an account that was merged meanwhile is at
    /// home in the other.
    void checkOwner(qint64 account, const QString &bypass, const QString &others, const char *how)
    {
        // The two texts are judged differently. If account 2 was merged into 3, "of-2-17.example"
        // may stand among the exceptions of 3, because 2 is no longer in exists_; in the bypass
        // list of 3 it breaks the promise.
        promise(othersIn(bypass, account).isEmpty() && !othersIn(others, account).intersects(exists_),
                QString("3: account %1 %2 %3").arg(account).arg(how).arg(bypass + ' ' + others));
    }

    void lookAtService()
    {
        const auto all = accounts();
        // Filled completely before the first check, since checkOwner() has to know all accounts,
        // not only those it has come past.
        exists_.clear();
        for (const auto &account : all)
            exists_ << account.profile.id;
        for (const auto &account : all) {
            checkOwner(account.profile.id, printJson(account.bypass),
                       printJson(account.protection["exceptions"].toArray()) + account.profile.name.value_or(""),
                       "was sent");
        }
    }

    void lookAtPages(qint64 shown)
    {
        // One that was merged on the phone is the other already.
        if (!exists_.contains(shown))
            return;
        QStringList others{MacAccountModel::shared().name()};
        for (const auto &exception : DNSProtectionModel::shared().exceptions())
            others << exception.domain;
        checkOwner(shown, BypassSettingsManager::shared().allDomainsInOrder().join(' '), others.join(' '), "is shown");
    }

    void lookAtMessages()
    {
        auto &links = pages_->links;
        // Takes the text out of the model, so that the same success isn't judged again at the next
        // look, when the accounts may have changed.
        if (const auto said = std::exchange(links.linkSuccess, {}); !said.isEmpty()) {
            note("    is told: " + said);
            const auto *account = accountOf(token_);
            // Whoever is deleting the account may hear of the link when it has just gone.
            if (joining_.contains(said))
                checkJoined(joining_[said]);
            else if (account || !MacAccountModel::shared().isDeleting)
                promise(isLinked(account), "4: " + said);
        }
        if (const auto said = std::exchange(links.linkError, {}); !said.isEmpty())
            note("    is told: " + said);
        // The exchange stands first so that phase_ follows every change; success is then judged
        // only at the look that first sees it.
        if (const auto phase = pages_->code.phase();
            std::exchange(phase_, phase) != phase && phase == QRCodeScannerModel::Success) {
            note("    is told that the accounts are one");
            checkJoined(joiningByCode_);
        }
        auto &account = MacAccountModel::shared();
        // Once the saving is over, another name than the new one just means that it failed, which
        // is no broken promise. Either way the name is settled and is forgotten.
        if (!newName_.isEmpty() && !account.isSavingProfile) {
            if (account.name() == newName_)
                promise(savedNames_.contains(newName_), "4: the name is said to be saved");
            newName_.clear();
        }
    }

    /// Whoever comes to another account just after the link hears of the one that they had.
    bool isLinked(const Accounts::Account *account) const
    {
        const auto all = accounts();
        return std::ranges::any_of(all, [&](const Accounts::Account &one) {
            const auto &profile = one.profile;
            return profile.googleEmail && (profile.id == linkingTo_ || (account && profile.id == account->profile.id));
        });
    }

    // Of {2, 3} one must be gone after a merge; if the service still has both, the promise is
    // broken. The same account twice needs no merge.
    void checkJoined(const std::pair<qint64, qint64> &two)
    {
        promise(two.first == two.second || !exists_.contains(two.first) || !exists_.contains(two.second),
                QString("4: %1 and %2 are said to be one account").arg(two.first).arg(two.second));
    }

    void checkAtRest()
    {
        // Checked while the run is still the one that was asked to delete, before restart() below
        // clears the mark.
        promise(!awaitsDeletion_, "4: nobody says what became of a deletion");
        if (const auto shown = shownAccount()) {
            const auto *account = accountOf(KeychainHelper::shared().getToken().value_or(""));
            promise(account && account->profile.id == *shown, "2: the token is another account's");
            return promise(!prompt() || !account || account->profile.isDeviceAccount(),
                           "4: asked to save an account that is safe");
        }
        if (isOut_) {
            // A sign-out on a full disk is finished by the next start.
            restart();
            wait(5s);
            promise(traces().isEmpty(), "1: left behind is " + traces().join(' '));
        }
        if (isKept())
            comeInByTheWindow();
    }

    /// What the disk holds of people and their things.
    static QStringList traces()
    {
        // Matches the names made by something() and the addresses of both kinds, so whatever a
        // step leaves on the disk has to look like one of these to be found.
        static const QRegularExpression thing("of-\\d+-\\d+|\\w+@(example.org|google.example)");
        QStringList found;
        for (const auto &folder : {qEnvironmentVariable("XDG_CONFIG_HOME"), Files::shared().library(),
                                   Files::shared().cache(), *AppGroup::file(".")}) {
            for (QDirIterator files(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
                 files.hasNext();) {
                const auto path = files.next();
                // Latin-1 takes any bytes, so binary files are searched as well. Dropping the zero
                // bytes finds text that is stored with two bytes a letter: "a", 0, "n", 0, "n", 0
                // becomes "ann".
                const auto content = QString::fromLatin1(Files::read(path).value_or("").replace('\0', ""));
                if (const auto match = thing.match(content); match.hasMatch())
                    found << path + ": " + match.captured();
            }
        }
        return found;
    }

    // Goes through the real window with mouse and keys, where pressDoor() only calls the models.
    // It is reached when nobody is shown at the end, whether they signed out or lost their
    // session.
    void comeInByTheWindow()
    {
        closeAll();
        auto &windows = MacWindowManager::shared();
        FirstRunCoordinator::shared().open();
        // Looks the window up each time, as it may open or close while passUntil() waits; without
        // a window nothing is seen.
        const auto sees = [&](const char *name) {
            auto *window = windows.window(MacWindowManager::Auth);
            return window && Hands(*window).sees(name);
        };
        visitor_ = oneOf(people);
        note(visitor_ + " opens the application");
        const auto isIn = [] { return shownAccount().has_value(); };
        promise(passUntil([&] { return isIn() || sees("email") || sees("code"); }), "6: there is no door");
        // A session that a locked keyring held back is found by now.
        promise(isIn() || !accountOf(token_), "5: still signed out, though the service knows the session");
        if (!isKept() || isIn())
            return;
        isOut_ = false;
        while (MacFeedbackCenter::shared().current())
            MacFeedbackCenter::shared().dismissCurrent();
        drain();
        Hands hands(*windows.window(MacWindowManager::Auth));
        // The window may still wait for a code from an earlier step, so the way back to the
        // address is taken first.
        if (hands.sees("code"))
            hands.click(localized("auth_change_email"));
        hands.click("email");
        // Selects what the field already holds, so that typing replaces it.
        hands.press(Qt::Key_A, Qt::ControlModifier);
        hands.type(emailOf(visitor_));
        hands.click("requestCode");
        promise(passUntil([&] { return sees("code"); }), "6: the door is shut: " + hands.texts().join(" | "));
        if (!isKept())
            return;
        // Read only after the code field is there, when the service has sent the new code; before
        // that an older one could be found.
        hands.type("code", service.emailCodes[emailOf(visitor_)].digits);
        promise(passUntil(isIn), "6: the door doesn't open");
    }

    // Empty as long as all promises are kept, then the first that was broken; state_ is the line
    // noted last, so that only changes are noted.
    QString broken_, state_;
    QList<Step> inside_, around_;
    /// The service has been asked for something since the last look.
    bool isAsked_ = true;
    /// The accounts that the service has.
    QSet<qint64> exists_;
    /// Who sits at the computer.
    QString visitor_ = "ann";
    /// They have signed out, and pressed no door since.
    bool isOut_ = false;
    /// The latest that was stored while somebody was signed in.
    QString token_;
    QString phonesToken_;
    // Set by codeOfPhone() alone, so other sign-ins on the phone don't change whose code was
    // entered.
    qint64 phonesAccount_ = 0;
    /// The account that the person has deleted last was the one that they saw.
    bool isDeletionMeant_ = true;
    /// They haven't heard yet what became of it.
    bool awaitsDeletion_ = false;
    // Has to be released before its run ends, as restart() and TearDown() do.
    Observation loggedOut_;
    QMetaObject::Connection removed_;
    /// Somebody was seen to be signed in since the start.
    bool wasShown_ = false;
    /// The two accounts that are to become one, by the text that says so.
    QMap<QString, std::pair<qint64, qint64>> joining_;
    std::pair<qint64, qint64> joiningByCode_;
    /// The account that was shown when Google was to be linked.
    qint64 linkingTo_ = 0;
    QRCodeScannerModel::Phase phase_ = QRCodeScannerModel::Input;
    // Empty when no saving is being waited for.
    QString newName_;
    /// The names that the service has taken.
    QSet<QString> savedNames_;
    // Stays after a sign-in, until closeAll(); doors that are still there bring back the same
    // visitor.
    std::unique_ptr<Doors> doors_;
    std::unique_ptr<Pages> pages_;
};

} // namespace

TEST_P(AccountStory, KeepsThePromises)
{
    begin();
    for (int stories = 0; stories < storiesOfASeed && isKept(); ++stories)
        tellOneStory();
}

// Each seed is a test of its own, named after the seed, so a story that broke can be told again by
// itself.
INSTANTIATE_TEST_SUITE_P(Seed, AccountStory, StoryTeller::seeds(), testing::PrintToStringParamName());
