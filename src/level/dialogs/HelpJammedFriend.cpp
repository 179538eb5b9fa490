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
    const bool couldOnlyPourPotion = level.field()->phase() == BubbleField::Phase::OnlyPotionAllowed;
    if (couldOnlyPourPotion) level.checkEndGame(); // continues the level, because there are moves again
}

} // namespace

// A friend has sent extra moves or seconds to the player, who is stuck ("jammed") on a level. Called during this level. Opens the
// dialog in which the player accepts the help.
void HelpJammedFriend::showHelp(const std::string& levelType, const std::string& friendId) {
    // If this dialog already shows another friend, create a second dialog, which appears after this one.
    const bool showsOtherFriend = currentState() != CREATED;
    if (showsOtherFriend) return createAnother().showHelp(levelType, friendId);

    // The level must not end before the player has received the help. So let it wait until this dialog has closed.
    if (const BubbleMain* const level = BubbleMain::getInstance(); level && level->field()) {
        game_ = level->gameState;
        level->field()->addPendingWork(*this);
    }

    // Open the dialog. In a timed level, the help consists of seconds, otherwise of moves.
    isTimed_ = levelType == Game::ON_TIME;
    friendId_ = friendId;
    show();
}

// Fills the dialog in which the player accepts the extra moves or seconds from a friend. Called before the dialog appears, and
// again when the screen was rotated.
void HelpJammedFriend::fillLayout() {
    // Write what the player gets, for example "You get 3 extra moves for this level."
    setTextOf("header", LangManager::get("jammed_get_help_title"));
    setTextOf("description", LangManager::get(isTimed_ ? "jammed_text_time" : "jammed_text_moves"));
    getChild(isTimed_ ? "moves_icon" : "time_icon").setVisible(false); // the layout contains both icons
    onPress("btn_ok", LangManager::get("button_take"), [this] { acceptHelp(); });

    // Show the friend's photo, if the friend is known.
    const auto& friends = FriendsManager::instance().allFriendsHash();
    const auto helper = friends.find(friendId_);
    if (helper == friends.end()) return;
    Container& frame = getChild<Container>("friends_holder");
    rt::Sprite& avatar = frame.getChild<rt::Sprite>("avatar_holder");
    frame.setIndexOf(avatar, 0); // moves the photo behind the frame
    ImageLoaderA::loadAva(helper->second->largePhotoUrl(), avatar);
}

// Called when the player accepts the extra moves or seconds that a friend has sent, or closes the dialog.
void HelpJammedFriend::acceptHelp() {
    // The player can accept the help only once.
    if (isClosingOrClosed() || isHelpAccepted_) return;
    isHelpAccepted_ = true;

    // Let the icon of the gift fly to the panel that shows the remaining moves or seconds. When the icon has arrived, the player
    // gets the gift.
    rt::DisplayObject& gift = getChild(iconName());
    const rt::Point goal = GamePanel::instance ? toLocal(GamePanel::instance->returnGlobalPointMoves()) : gift.position();
    rt::clock().tween(&gift, flightSeconds).moveTo(goal.x, goal.y).scaleTo(0.9).alphaTo(0.3).onComplete(this, [this] {
        addMovesOrTime();
    });

    // Tell the server that the player has received the help. The server expects the data as a JSON text in the member `j_data`.
    Main::player.haveHelpOnJammedLevel.clear();
    const std::string answer = rt::json::write(rt::Value::record({{"action", "accept"}}));
    Connection::accept_help_jammed_level(rt::Value::record({{"j_data", answer}}));
}

// Called when the icon of the friend's gift has reached the panel beside the field. Gives the player the extra moves or seconds,
// and closes the dialog.
void HelpJammedFriend::addMovesOrTime() {
    // Give them to the player. If the player has left the level in the meantime, they get nothing, because another level may be
    // running now.
    BubbleMain* const level = BubbleMain::getInstance();
    const std::shared_ptr<Game> game = game_.lock();
    const bool isLevelStillRunning = game && level && level->gameState == game;
    if (isLevelStillRunning) {
        if (isTimed_)
            game->setAdditionalTime(extraSeconds);
        else
            game->setAdditionalMoves(extraMoves);

        letPlayerMoveAgain(*level); // only has an effect if the player could no longer swap pieces
    }

    // Close the dialog. Hide the icon at once, because it is already at the panel.
    getChild(iconName()).setVisible(false);
    hide();
}

void HelpJammedFriend::onHideCompleteHandler() {
    Dialog::onHideCompleteHandler();
    MailDialog::removeMailsByRequestId(Connection::FRIEND_HELP_JAMMED);
}

} // namespace hollyfen
