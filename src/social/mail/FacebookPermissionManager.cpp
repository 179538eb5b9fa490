#include "social/mail/FacebookPermissionManager.h"

#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "social/FriendsLoader.h"
#include "social/PellSocApi.h"
#include "social/mail/FacebookPublishActionsPermissionDialog.h"
#include "social/mail/FacebookUserFriendsPermissionDialog.h"
#include "social/mail/PostingManager.h"
#include "social/networks/FacebookModule.h"

#include <sstream>

namespace hollyfen {
namespace {

// Sends the post that waits for the permission to publish it, or drops the post if the player has not granted the permission.
void sendOrDropWaitingPost(bool canPublish) {
    if (!canPublish) return PostingManager::resetPostData();
    if (PostingManager::hasUnsentPost()) PostingManager::sendPendingPost();
}

} // namespace

FacebookPermissionManager& FacebookPermissionManager::getInstance() {
    static FacebookPermissionManager manager;
    return manager;
}

bool FacebookPermissionManager::checkPermission(std::string_view name) const {
    const FacebookModule& facebook = FacebookModule::instance();
    return facebook.isAuthenticated() && facebook.isPermissionGranted(name);
}

// Asks the player for permissions on Facebook, for example to see their friends or to publish posts. Then calls `answered`.
// `names`: the permissions, separated by commas.
void FacebookPermissionManager::updatePermission(const std::string& names, OwnedCallback<> answered) {
    // Called when the player has answered, or after an error.
    const auto onAnswer = [this, names, answered](bool hasPlayerAnswered) {
        // Tell the game which of these permissions the player has granted. After a refusal, this does nothing.
        if (hasPlayerAnswered) announceGrantedPermissions(names);

        // A post for the player's wall may have waited for the permission to publish it. Send it now, or delete it if the player
        // has not granted the permission.
        const bool isAboutPublishing = names.find(PUBLISH_ACTIONS) != names.npos;
        if (isAboutPublishing) sendOrDropWaitingPost(hasPlayerAnswered && checkPermission(PUBLISH_ACTIONS));

        answered();
    };
    FacebookModule::instance().requestPermissions(names, {rt::permanentCallbackOwner(), onAnswer});
}

void FacebookPermissionManager::announceGrantedPermissions(const std::string& names) {
    std::istringstream list(names);
    for (std::string name; std::getline(list, name, ',');) {
        if (!checkPermission(name)) continue;
        dispatch(name);
        if (name == USER_FRIENDS && PellSocApi::friendsLoader) PellSocApi::friendsLoader->loadFriendsAfterPermission();
    }
}

void FacebookPermissionManager::updateSessionPermission() {
    if (!PellSocApi::isFb() || !NetworkChecker::isOnline()) return;
    FacebookModule& facebook = FacebookModule::instance();
    if (facebook.isAuthenticated()) facebook.refreshPermissions();
}

// Called when the player goes from the main menu to the map. Checks two permissions on Facebook: to publish posts, and to see the
// player's friends.
//
// If the player has granted a permission, this function tells the game server. Otherwise, it asks the player for the permission,
// but only if the server wants this, and only once.
void FacebookPermissionManager::checkStartPermission() {
    if (!PellSocApi::isFb()) return;

    // The permission to publish posts.
    if (checkPermission(PUBLISH_ACTIONS)) {
        Connection::sendPermissionData(rt::Value::record({{"type", PUBLISH_ACTIONS}}));
    } else if (Connection::IS_NEED_SHOW_PUBLISH_PERMISSION_DIALOG && !publishDialogWasShown_) {
        publishDialogWasShown_ = true;
        FacebookPublishActionsPermissionDialog::getInstance().show();
    }

    // The permission to see the player's friends.
    if (checkPermission(USER_FRIENDS)) {
        Connection::sendPermissionData(rt::Value::record({{"type", USER_FRIENDS}}));
    } else if (Connection::IS_NEED_SHOW_USER_FRIEND_PERMISSION_DIALOG && !friendsDialogWasShown_) {
        friendsDialogWasShown_ = true;
        FacebookUserFriendsPermissionDialog::getInstance().show();
    }
}

} // namespace hollyfen
