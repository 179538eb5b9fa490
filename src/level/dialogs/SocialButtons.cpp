#include "level/dialogs/SocialButtons.h"

#include "base/lang/LangManager.h"
#include "server/NetworkChecker.h"
#include "social/Login.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/WallPostImageType.h"
#include "social/mail/FacebookPermissionManager.h"
#include "social/mail/FacebookPublishActionsPermissionDialog.h"
#include "social/mail/PostingManager.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/Dialog.h"

namespace hollyfen {

SocNetworkButtonMobile* SocialButtons::offerConnectButton(Dialog& window, const char* button) {
    if (!PellSocApi::isNO() || !Login::isPossible()) return nullptr;
    const auto connect = rt::make<SocNetworkButtonMobile>();
    connect->init(window, &window.getChild(button));
    const bool wasAdded = connect->parent() != nullptr;
    return wasAdded ? connect.get() : nullptr;
}

bool SocialButtons::ensureFriendsReachable(Dialog& window, const char* button) {
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) return NetworkChecker::getInstance().networkAvailable();
    offerConnectButton(window, button);
    return false;
}

void SocialButtons::setUpShareButton(Dialog& window, const char* button, const char* labelKey, std::function<void()> share) {
    if (Login::isPossible())
        window.onPress(button, LangManager::get(labelKey), std::move(share));
    else
        setUpContinueButton(window, button);
}

void SocialButtons::setUpContinueButton(Dialog& window, const char* button) {
    window.onPress(button, LangManager::get("button_continue_2"), [&window] { window.hide(); });
}

void SocialButtons::post(Dialog& window, const Post& post) {
    rt::Value record = rt::Value::record({{"message", post.message}, {"wallPost", post.picture->constantName}});
    if (post.level) record.set("level", std::to_string(post.level));
    if (!post.linksJson.empty()) record.set("img", post.linksJson);
    PostingManager::preparePost(record, post.tag);
    window.hide();
    if (FacebookPermissionManager::getInstance().checkPermission(FacebookPermissionManager::PUBLISH_ACTIONS))
        PostingManager::sendPendingPost();
    else
        FacebookPublishActionsPermissionDialog::getInstance().show(); // sends the post when the player has given the permission
}

void SocialButtons::setUpInviteButtonBeside(Dialog& window, const char* neighbour, std::function<void()> invite) {
    if (!window.hasChild("btnInvite")) return;
    Button& button = window.onPress("btnInvite", LangManager::get("invite"), std::move(invite));
    if (Login::isPossible()) return;
    button.setVisible(false);
    rt::DisplayObject& remaining = window.getChild(neighbour);
    const double middle = button.bounds().united(remaining.bounds()).centre().x;
    remaining.setX(middle - remaining.width() / 2);
}

} // namespace hollyfen
