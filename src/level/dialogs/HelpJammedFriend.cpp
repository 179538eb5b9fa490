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
    if (currentState() != CREATED) return another().showHelp(levelType, friendId);
    if (const BubbleMain* const level = BubbleMain::getInstance(); level && level->field()) {
        record_ = level->gdata;
        // Without this call, a running turn could end the level before the player has received the help.
        level->field()->waitFor(*this);
    }
    timed_ = levelType == Game::ON_TIME;
    friendId_ = friendId;
    show();
}

void HelpJammedFriend::fill() {
    setTextOf("header", LangManager::get("jammed_get_help_title"));
    setTextOf("description", LangManager::get(timed_ ? "jammed_text_time" : "jammed_text_moves"));
    getChild(timed_ ? "moves_icon" : "time_icon").setVisible(false);
    onPress("btn_ok", LangManager::get("button_take"), [this] { take(); });

    const auto& friends = FriendsManager::instance().allFriendsHash();
    const auto helper = friends.find(friendId_);
    if (helper == friends.end()) return;
    Container& frame = getChild<Container>("friends_holder");
    rt::Sprite& avatar = frame.getChild<rt::Sprite>("avatar_holder");
    frame.setIndexOf(avatar, 0);
    ImageLoaderA::loadAva(helper->second->photo200(), avatar);
}

void HelpJammedFriend::take() {
    if (closed() || std::exchange(taken_, true)) return;
    onHideComplete = nullptr;
    rt::DisplayObject& gift = getChild(icon());
    const rt::Point goal = GamePanel::instance ? toLocal(GamePanel::instance->returnGlobalPointMoves()) : gift.position();
    rt::clock().tween(&gift, flightSeconds).moveTo(goal.x, goal.y).scale(0.9).alpha(0.3).onComplete(this, [this] { give(); });
    Main::player.haveHelpOnJammedLevel.clear();
    Connection::accept_help_jammed_level(
        rt::Value::record({{"j_data", rt::json::write(rt::Value::record({{"action", "accept"}}))}}));
}

void HelpJammedFriend::give() {
    BubbleMain* const level = BubbleMain::getInstance();
    if (const auto record = record_.lock(); record && level && level->gdata == record) {
        timed_ ? record->setAdditionalTime(extraSeconds) : record->setAdditionalMoves(extraMoves);
        // In the phase LastPotion, the player cannot swap pieces, because no moves are left. Now there are moves again, so let
        // checkEndGame() unlock all pieces.
        if (level->field()->phase() == BubbleField::Phase::LastPotion) level->checkEndGame();
    }
    getChild(icon()).setVisible(false);
    hide();
}

void HelpJammedFriend::onHideCompleteHandler() {
    Dialog::onHideCompleteHandler();
    MailDialog::removeMailsByRequestId(Connection::FRIEND_HELP_JAMMED);
}

} // namespace hollyfen
