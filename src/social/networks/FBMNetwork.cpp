#include "social/networks/FBMNetwork.h"

#include "base/CRC32.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "social/FriendsLoader.h"
#include "social/PellSocApi.h"
#include "social/mail/PostingManager.h"
#include "social/networks/FacebookModule.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>

namespace hollyfen {
namespace {

using rt::Value;
using Outcome = FacebookModule::Outcome;

constexpr int maxFriends = 300; // in each list
constexpr std::size_t minIdLength = 5;
constexpr const char* profileFields = "id,first_name,last_name,picture,gender";
constexpr std::pair<const char*, const char*> languagesByLocale[] = {{"ru_RU", "ru"}, {"be_BY", "ru"}, {"az_AZ", "ru"},
                                                                     {"hy_AM", "ru"}, {"uk_UA", "ru"}, {"de_DE", "de"},
                                                                     {"fr_FR", "fr"}, {"fr_CA", "fr"}};

FacebookModule& facebook() { return FacebookModule::instance(); }

bool isOnline() { return NetworkChecker::isOnline(); }

std::string photoUrlOf(const Value& profile) {
    const Value picture = profile["picture"];
    return picture.isText() ? picture.text() : picture["data"]["url"].text();
}

// Creates a user from a profile that Facebook has sent. Returns null if `id` is empty or the profile is invalid.
SocApiUserPtr readUser(const std::string& id, const Value& profile) {
    if (id.empty() || !profile.isRecord()) return nullptr;
    const auto user = std::make_shared<SocApiUser>();
    user->network_id = id;
    user->setName(profile["first_name"].text(), profile["last_name"].text());
    user->photo = photoUrlOf(profile);
    user->sex = profile["gender"].text() == "female" ? SocApiUser::FEMALE : SocApiUser::MALE;
    return user;
}

// Returns a Facebook id as a number. A Facebook id can be longer than an `int`, so only its last 32 bits are used.
int toNumber(const std::string& id) { return int(std::uint32_t(std::strtoull(id.c_str(), nullptr, 10))); }

SocApiUserPtr readAppUser(const Value& profile) { return readUser(profile["id"].text(), profile); }

// Creates a user from the profile of a friend who does not play the game yet, but can be invited.
SocApiUserPtr readInvitableFriend(const Value& profile) {
    // Facebook does not send the friend's real id, but an id that can only be used to invite the friend.
    if (profile["id"].text().empty()) return nullptr;
    const auto user = std::make_shared<SocApiUser>();
    user->inviteId = profile["id"].text();
    user->isRealIdUnknown = true;

    // `inviteId` changes each time the game loads the friends. As a permanent id, use a checksum of the friend's name.
    user->setName(profile["name"].text());
    user->network_id = std::to_string(CRC32::checkSum(profile["name"].text()));

    user->photo = photoUrlOf(profile);
    user->sex = SocApiUser::MALE; // the default, because Facebook does not send the gender of these friends
    return user;
}

// The game can publish stories about the player on Facebook, for example "completed a level". Each story links to a web page of
// the game. Returns the address of this page. `params` contains details of the story, such as the level.
std::string storyPageUrl(const FBAction& action, const Value& params, const std::string& language) {
    // Returns one of these details as a part of the address, for example "&level=12".
    const auto field = [&](const char* name) {
        return fmt::format("&{}={}", name, rt::urlEncode(params[std::string_view(name)].text()));
    };

    // Tell the page what the player has done (`verb`, such as "complete") and with what (`objectType`, such as "level"). Some
    // pages need more details.
    std::string address = FBMNetwork::FB_ACTION_URL + "?action=" + action.verb;
    if (action.requiredDetails == FBAction::NeedsId) address += field("id");
    address += fmt::format("&type={}", action.objectType);
    if (action.requiredDetails == FBAction::NeedsFriend) address += field("level") + field("friend_name");
    return address + "&lang=" + language;
}

} // namespace

void FBMNetwork::sendGetRequest(const std::string& path, const Value& parameters, std::function<void(const Value&)> answered) {
    const auto failed = [path, answered](const std::string& error) {
        Log::w("[FBMNetwork] request failed ::", path, error);
        const Value absent;
        answered(absent);
    };
    facebook().graphRequest(path, "GET", parameters, {this, answered}, {this, failed});
}

// Called after the login to Facebook. If the player has opened the game through a friend's request, finds out which friend has
// sent this request. Then reports that the game can use Facebook from now on.
void FBMNetwork::start() {
    // Load all requests that friends have sent to the player.
    sendGetRequest("/me/apprequests", Value::record(), [this](const Value& answer) {
        // Find the request through which the player has opened the game. Its id is the start parameter "request_ids".
        const Value requests = answer["data"], openedRequestId = startParams_["request_ids"];
        for (const Value& request : requests.items()) {
            const bool hasOpenedGame = openedRequestId.exists() && request["id"].text() == openedRequestId.text();
            if (!hasOpenedGame) continue;

            referrer_ = toNumber(request["from"]["id"].text()); // the id of the friend who has sent the request
            break;
        }

        SocApiNetwork::start(); // dispatches the event API_READY
    });
}

// -- users

// Called after the login to Facebook. Loads the player's own profile. `callback` gets a list that contains only the player, or an
// empty list after a failure.
void FBMNetwork::getAppUserInfo(UsersCallback callback) {
    const Value fields = Value::record({{"fields", "first_name,last_name,picture,locale,birthday,gender,third_party_id"}});
    sendGetRequest("/me", fields, [this, callback](const Value& profile) {
        const SocApiUserPtr me = readAppUser(profile);
        if (!me) {
            FriendsLoader::isIncomplete = true; // the game tries again later
            return callback({});
        }

        // Store the player's id, which getUserNetworkId() returns, and the data that friends' profiles do not contain.
        startParams_.set("id", me->network_id);
        me->birthDate = profile["birthday"].text();
        me->third_party_id = profile["third_party_id"].text();
        locale_ = profile["locale"].text();
        callback({me});
    });
}

void FBMNetwork::getAppFriends(UsersCallback callback) {
    getFriends(FriendKind::Players, Value::record({{"fields", profileFields}, {"limit", maxFriends}}), std::move(callback));
}

void FBMNetwork::getAllFriends(UsersCallback callback) {
    getFriends(FriendKind::Invitable, Value::record({{"limit", maxFriends}}), std::move(callback));
}

// Loads one of two lists from Facebook: the friends who already play the game, or the friends whom the player can invite. Then
// calls `callback` with these friends.
void FBMNetwork::getFriends(FriendKind kind, const Value& parameters, UsersCallback callback) {
    if (!isOnline()) return callback({});

    // Request the list. The two lists have different paths.
    const bool arePlayers = kind == FriendKind::Players;
    const char* const path = arePlayers ? "/me/friends" : "/me/invitable_friends";
    sendGetRequest(path, parameters, [path, arePlayers, callback](const Value& answer) {
        // If the list of players is missing, the request has failed, and the game loads the friends again later. The other list
        // may be missing, because Facebook sends it only with the player's permission.
        const Value page = answer["data"];
        if (arePlayers && !page.isList()) FriendsLoader::isIncomplete = true;

        // Create a user for each friend in the list.
        SocApiUsers users;
        for (const Value& profile : page.items()) {
            const SocApiUserPtr user = arePlayers ? readAppUser(profile) : readInvitableFriend(profile);
            if (user) users.push_back(user);
        }
        Log::i("[FBMNetwork]", path, "::", users.size());
        callback(users);
    });
}

// Loads the profiles of the users with these ids, and passes them to `callback`. If there is no internet connection, `callback`
// is never called.
void FBMNetwork::getProfiles(const UserIds& ids, UsersCallback callback) {
    if (!isOnline()) return;

    // Ignore ids that are too short for Facebook.
    UserIds validIds;
    for (const std::string& id : ids) {
        if (id.size() < minIdLength)
            Log::w("FBMNetwork.getProfiles: WARNING bad id", id);
        else
            validIds.push_back(id);
    }

    // Add the request to the queue. Requests are sent one after another, so send this request now only if no other request is
    // running.
    profileRequests_.push_back({std::move(validIds), std::move(callback)});
    if (profileRequests_.size() == 1) sendNextProfileRequest();
}

// Sends the first request of the queue `profileRequests_`. A request can ask for the profiles of several users.
void FBMNetwork::sendNextProfileRequest() {
    const UserIds ids = profileRequests_.front().ids;
    if (ids.empty()) return finishProfileRequest({}); // there is nothing to load

    // Send the request. `answer` contains a profile for each id.
    sendGetRequest(
        "/", Value::record({{"ids", commaSeparated(ids)}, {"fields", profileFields}}), [this, ids](const Value& answer) {
            // If the request has failed, try another kind of request, which can only load a single profile.
            const bool hasFailed = answer.isAbsent();
            if (hasFailed && ids.size() == 1)
                return getUserV22(ids.front(), {this, [this](const SocApiUsers& users) { finishProfileRequest(users); }});

            // Create the users. After a failure, the list stays empty.
            SocApiUsers users;
            for (const auto& [id, profile] : answer.members())
                if (SocApiUserPtr user = readUser(id, profile)) users.push_back(std::move(user));
            finishProfileRequest(users);
        });
}

// Called when the first request of the queue `profileRequests_` has ended. Passes the profiles to the caller of getProfiles(),
// and sends the next request.
void FBMNetwork::finishProfileRequest(const SocApiUsers& users) {
    // Call the callback. It may destroy this object. In this case, `adapter` becomes null, and nothing else must be done.
    const UsersCallback callback = profileRequests_.front().callback;
    const rt::OwnerRef adapter = weakRef();
    rt::runGuarded("profiles", [&] { callback(users); });
    if (!adapter) return;

    // Remove the request only after the callback. As long as the queue contains it, getProfiles() adds new requests without
    // sending them.
    profileRequests_.pop_front();
    if (!profileRequests_.empty()) sendNextProfileRequest();
}

// Loads the profile of a single user. Called if the usual request for profiles has failed. Needs two requests, because the first
// response contains no photo.
void FBMNetwork::getUserV22(const std::string& id, UsersCallback callback) {
    const std::string path = "/" + rt::urlEncode(id);
    sendGetRequest(path, Value::record(), [this, path, callback](const Value& profile) {
        const SocApiUserPtr user = readAppUser(profile);
        if (!user) return callback({});

        // Load the address of the photo, and add it to the profile.
        sendGetRequest(path + "/picture", Value::record({{"redirect", "false"}}), [user, callback](const Value& picture) {
            user->photo = picture["data"]["url"].text();
            callback({user});
        });
    });
}

std::string FBMNetwork::getLanguage() const {
    const auto found = std::ranges::find_if(languagesByLocale, [&](const auto& each) { return locale_ == each.first; });
    return found == std::end(languagesByLocale) ? "en" : found->second;
}

// -- requests and posts

void FBMNetwork::showInviteWindow() {
    if (!isOnline()) return;
    trackInvitationToNonPlayers();
    const UserIds noRecipients; // the player chooses the friends in Facebook's dialog
    const IdsCallback ignoreResult = {};
    openRequestDialog(LangManager::getText("trythisapp"), noRecipients, ignoreResult, ignoreResult, ignoreResult);
}

void FBMNetwork::sendRequest(const std::string& message, const UserIds& ids, IdsCallback onOk, IdsCallback onFail,
                             IdsCallback onCancel) {
    const auto reportAllIds = [ids, onOk](const UserIds& /*reached*/) { onOk(ids); };
    sendInvite(message, ids, {rt::permanentCallbackOwner(), reportAllIds}, onFail, onCancel);
}

// Without an internet connection, the player only sees a message, and none of the callbacks is called.
void FBMNetwork::sendInvite(const std::string& message, const UserIds& ids, IdsCallback onOk, IdsCallback onFail,
                            IdsCallback onCancel) {
    const bool isConnected = NetworkChecker::getInstance().networkAvailable(); // shows the message if it returns false
    if (!isConnected) return Log::w("FBMNetwork.sendRequest:: no have available network, uids=" + commaSeparated(ids));
    openRequestDialog(message, ids, onOk, onFail, onCancel);
}

// Opens a Facebook dialog in which the player sends a request to friends, for example an invitation to the game. `ids` are the
// ids of these friends. If there are none, the player chooses friends in the dialog. When the dialog has closed, one of the three
// callbacks is called.
void FBMNetwork::openRequestDialog(const std::string& message, const UserIds& ids, IdsCallback onFinished, IdsCallback onFail,
                                   IdsCallback onCancel) {
    const auto onOutcome = [=](Outcome outcome, const UserIds& reached) {
        switch (outcome) {
        case Outcome::Finished: return onFinished(reached); // `reached`: the friends who have received the request
        case Outcome::Canceled: return onCancel(ids);
        case Outcome::Failed: return onFail(ids);
        }
    };
    facebook().showRequestDialog(message, LangManager::getText("game_name"), commaSeparated(ids),
                                 {rt::permanentCallbackOwner(), onOutcome});
}

// Called when the player wants to tell friends about a success. Opens a Facebook dialog in which the player can publish a post
// with this message and picture. `onOK` is called when the post was published. The unnamed parameters are not used.
void FBMNetwork::sendNoticeOnWall(const std::string& userId, const std::string& message, const WallPostImageType* image,
                                  int /*photoId*/, OwnedCallback<> onOK, const std::string& /*imageKey*/) {
    if (!isOnline()) return;

    // The post contains a link to the game, and the link contains this tag. If somebody installs the game through the link, the
    // app store passes the tag to the game.
    const std::string tag = trackingTag(message, userId);

    // Called when the dialog has closed.
    const auto onOutcome = [tag, onOK](Outcome outcome, const UserIds&) {
        if (outcome != Outcome::Finished) {
            Log::i("[FBMNetwork] sendNoticeOnWall ::", outcome == Outcome::Failed ? "failed" : "canceled");
            return PostingManager::resetPostData(); // forgets the post, because it was not published
        }
        trackPost(tag); // reports the post to the statistics
        onOK();
    };

    // Open the dialog.
    facebook().showFeedDialog({.name = LangManager::getText("game_name"),
                               .caption = LangManager::getText("game_caption"),
                               .description = message + " " + Connection::STORE_LINK + "&referrer=" + tag,
                               .link = PellSocApi::APP_URL,
                               .picture = wallPostPictureUrl(image, ".png", "600/")},
                              {rt::permanentCallbackOwner(), onOutcome});
}

// Publishes a story about the player on Facebook, for example "completed a level". `params` contains details, such as the level.
void FBMNetwork::sendAction(const FBAction& action, const Value& params) {
    if (!isOnline() || !facebook().isPermissionGranted("publish_actions")) return;

    // Facebook needs a web page for each story. Some stories have no page, so they cannot be published.
    const bool hasStoryPage = action.requiredDetails != FBAction::Unpublished;
    if (!hasStoryPage) return Log::w("sendAction: unknown action", action.name);

    // Send the story. The last two arguments write the result to the log.
    const std::string path =
        fmt::format("/me/{}:{}", PellSocApi::settingsOf(PellSocApi::FBMOBILE)["namespace"].text(), action.verb);
    facebook().graphRequest(
        path, "POST", Value::record({{action.objectType, storyPageUrl(action, params, getLanguage())}}),
        [](const Value& answer) { Log::i("[FBMNetwork] sendAction :: published", answer["id"].text()); },
        [](const std::string& error) { Log::w("[FBMNetwork] sendAction :: failed", error); });
}

bool FBMNetwork::checkInternetConnection() const {
    if (!isOnline()) NotificationToaster::getInstance().show("Facebook network error", NotificationToaster::CROSS_MARK);
    return isOnline();
}

// -- events for Facebook's statistics

void FBMNetwork::AppEvent_EVENT_NAME_ACHIEVED_LEVEL(int level) {
    facebook().logAppEvent("fb_mobile_level_achieved", Value::record({{"fb_level", std::to_string(level)}}));
}

void FBMNetwork::AppEvent_EVENT_NAME_PURCHASED(int count) {
    facebook().logAppEvent("fb_mobile_purchase", Value::record({{"fb_num_items", std::to_string(count)}}));
}

void FBMNetwork::AppEvent_EVENT_NAME_ACTIVATED_APP() { facebook().logAppEvent("fb_mobile_activate_app", Value::record()); }

void FBMNetwork::AppEvent_EVENT_NAME_INITIATED_CHECKOUT() {
    facebook().logAppEvent("fb_mobile_initiated_checkout", Value::record());
}

void FBMNetwork::AppEvent_EVENT_NAME_COMPLETED_TUTORIAL() {
    facebook().logAppEvent("fb_mobile_tutorial_completion", Value::record());
}

} // namespace hollyfen
