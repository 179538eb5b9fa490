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

// Without any moves left, the player could only pour the last potion of a cauldron. If this was the case, lets the player make
// moves again.
void letPlayerMoveAgain(BubbleMain& level) {
    const bool couldOnlyPourPotion = level.field()->phase() == BubbleField::Phase::LastPotion;
    if (couldOnlyPourPotion) level.checkEndGame(); // continues the level, because there are moves again
}

} // namespace

// Opens the dialog in which the player accepts the extra moves or seconds that a friend has sent.
void HelpJammedFriend::showHelp(const std::string& levelType, const std::string& friendId) {
    const bool showsOtherFriend = currentState() != CREATED;
    if (showsOtherFriend) return createAnother().showHelp(levelType, friendId); // a second dialog, which appears after this one
    if (const BubbleMain* const level = BubbleMain::getInstance(); level && level->field()) {
        game_ = level->gameState;
        level->field()->addPendingWork(*this); // keeps the level from ending until this dialog has closed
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

// The friend's gift flies to the panel that shows the remaining moves or seconds.
void HelpJammedFriend::acceptHelp() {
    if (isClosingOrClosed() || isHelpAccepted_) return;
    isHelpAccepted_ = true;
    rt::DisplayObject& gift = getChild(iconName());
    const rt::Point goal = GamePanel::instance ? toLocal(GamePanel::instance->returnGlobalPointMoves()) : gift.position();
    rt::clock().tween(&gift, flightSeconds).moveTo(goal.x, goal.y).scaleTo(0.9).alphaTo(0.3).onComplete(this, [this] {
        addMovesOrTime();
    });
    // Tell the server that the player has received the help. The command expects its data as JSON text in the member `j_data`.
    Main::player.haveHelpOnJammedLevel.clear();
    const std::string answer = rt::json::write(rt::Value::record({{"action", "accept"}}));
    Connection::accept_help_jammed_level(rt::Value::record({{"j_data", answer}}));
}

// Gives the player the extra moves or seconds that a friend has sent, and closes the dialog.
void HelpJammedFriend::addMovesOrTime() {
    BubbleMain* const level = BubbleMain::getInstance();
    const std::shared_ptr<Game> game = game_.lock();
    const bool isLevelStillRunning = game && level && level->gameState == game;
    if (isLevelStillRunning) {
        if (isTimed_)
            game->setAdditionalTime(extraSeconds);
        else
            game->setAdditionalMoves(extraMoves);
        letPlayerMoveAgain(*level); // if no moves were left
    }
    getChild(iconName()).setVisible(false);
    hide();
}

void HelpJammedFriend::onHideCompleteHandler() {
    Dialog::onHideCompleteHandler();
    MailDialog::removeMailsByRequestId(Connection::FRIEND_HELP_JAMMED);
}

} // namespace hollyfen
