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

SocNetworkButtonMobile* SocialButtons::addConnectButtonForGuest(Dialog& window, const char* button) {
    if (!PellSocApi::isNO() || !Login::isPossible()) return nullptr;
    const auto connect = rt::make<SocNetworkButtonMobile>();
    connect->init(window, &window.getChild(button));
    const bool wasAdded = connect->parent() != nullptr;
    return wasAdded ? connect.get() : nullptr;
}

bool SocialButtons::ensureFriendsReachable(Dialog& window, const char* button) {
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) return NetworkChecker::getInstance().networkAvailable();
    addConnectButtonForGuest(window, button);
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

// Called when the player wants to tell their friends about a success. Closes the dialog `window`, and posts a message to the
// social network.
void SocialButtons::post(Dialog& window, const Post& post) {
    // Prepare the message, and close the dialog. PostingManager expects the links in a member called "img", although they are no
    // image.
    rt::Value record = rt::Value::record({{"message", post.message}, {"wallPost", post.picture->typeName}});
    if (post.level) record.set("level", std::to_string(post.level));
    if (!post.linksJson.empty()) record.set("img", post.linksJson);
    PostingManager::preparePost(record, post.sourceWindow);
    window.hide();

    // Send the message. If the player has not allowed the game to post messages, ask for this permission first. The permission
    // dialog then sends the message.
    if (FacebookPermissionManager::getInstance().checkPermission(FacebookPermissionManager::PUBLISH_ACTIONS))
        PostingManager::sendPendingPost();
    else
        FacebookPublishActionsPermissionDialog::getInstance().show();
}

// Sets up the button "btnInvite" of a dialog. With this button, the player invites friends to the game. `neighbour` is the name
// of the button beside it.
void SocialButtons::setUpInviteButtonBeside(Dialog& window, const char* neighbour, std::function<void()> invite) {
    if (!window.hasChild("btnInvite")) return; // not all layouts have this button
    Button& button = window.onPress("btnInvite", LangManager::get("invite"), std::move(invite));
    if (Login::isPossible()) return;

    // The player cannot use a social network. So hide the button, and move its neighbour to the middle of the free space.
    button.setVisible(false);
    rt::DisplayObject& remaining = window.getChild(neighbour);
    const double middle = button.bounds().united(remaining.bounds()).centre().x;
    remaining.setX(middle - remaining.width() / 2);
}

} // namespace hollyfen
