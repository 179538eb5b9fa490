#include "level/dialogs/HelpJammedFriend.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "level/BubbleMain.h"
#include "level/field/BubbleField.h"
#include "level/hud/GamePanel.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "social/FriendsManager.h"
#include "social/mail/MailDialog.h"
#include "toolkit/ImageLoaderA.h"

namespace hollyfen {

namespace {
constexpr int extraMoves = 3, extraSeconds = 15;
constexpr double flightSeconds = 0.5;
} // namespace

void HelpJammedFriend::showHelp(const std::string& levelType, const std::string& friendId) {
    if (currentState() != CREATED) return createAnother().showHelp(levelType, friendId);
    if (const BubbleMain* const level = BubbleMain::getInstance(); level && level->field()) {
        game_ = level->gameState;
        // Without this call, a running turn could end the level before the player has received the help.
        level->field()->addPendingWork(*this);
    }
    isTimed_ = levelType == Game::ON_TIME;
    friendId_ = friendId;
    show();
}

void HelpJammedFriend::fillLayout() {
    setTextOf("header", LangManager::get("jammed_get_help_title"));
    setTextOf("description", LangManager::get(isTimed_ ? "jammed_text_time" : "jammed_text_moves"));
    getChild(isTimed_ ? "moves_icon" : "time_icon").setVisible(false);
    onPress("btn_ok", LangManager::get("button_take"), [this] { acceptHelp(); });

    const auto& friends = FriendsManager::instance().allFriendsHash();
    const auto helper = friends.find(friendId_);
    if (helper == friends.end()) return;
    Container& frame = getChild<Container>("friends_holder");
    rt::Sprite& avatar = frame.getChild<rt::Sprite>("avatar_holder");
    frame.setIndexOf(avatar, 0);
    ImageLoaderA::loadAva(helper->second->largePhoto(), avatar);
}

void HelpJammedFriend::acceptHelp() {
    if (isClosingOrClosed() || std::exchange(isHelpAccepted_, true)) return;
    onHideComplete = nullptr;
    rt::DisplayObject& gift = getChild(iconName());
    const rt::Point goal = GamePanel::instance ? toLocal(GamePanel::instance->returnGlobalPointMoves()) : gift.position();
    rt::clock().tween(&gift, flightSeconds).moveTo(goal.x, goal.y).scaleTo(0.9).alphaTo(0.3).onComplete(this, [this] {
        addMovesOrTime();
    });
    Main::player.haveHelpOnJammedLevel.clear();
    Connection::accept_help_jammed_level(
        rt::Value::record({{"j_data", rt::json::write(rt::Value::record({{"action", "accept"}}))}}));
}

void HelpJammedFriend::addMovesOrTime() {
    BubbleMain* const level = BubbleMain::getInstance();
    if (const auto record = game_.lock(); record && level && level->gameState == record) {
        isTimed_ ? record->setAdditionalTime(extraSeconds) : record->setAdditionalMoves(extraMoves);
        // In the phase LastPotion, the player cannot swap pieces, because no moves are left. Now there are moves again, so let
        // checkEndGame() unlock all pieces.
        if (level->field()->phase() == BubbleField::Phase::LastPotion) level->checkEndGame();
    }
    getChild(iconName()).setVisible(false);
    hide();
}

void HelpJammedFriend::onHideCompleteHandler() {
    Dialog::onHideCompleteHandler();
    MailDialog::removeMailsByRequestId(Connection::FRIEND_HELP_JAMMED);
}

} // namespace hollyfen
