#include "quests/views/QuestDialog.h"

#include "app/Main.h"
#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "level/dialogs/SocialButtons.h"
#include "quests/CompleteCheckers.h"
#include "quests/QuestEvent.h"
#include "quests/QuestItem.h"
#include "quests/QuestManager.h"
#include "quests/views/QuestConditionViews.h"
#include "quests/views/QuestPictures.h"
#include "runtime/data/Json.h"
#include "shop/PurchaseProofPopUp.h"
#include "social/FriendsManager.h"
#include "social/Login.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkButtonMobile.h"
#include "social/WallPostImageType.h"
#include "social/mail/InviteRequestDialogMobile.h"
#include "toolkit/buttons/Button.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr double delayAfterTutorial = 500; // milliseconds until the tutorial has faded out
constexpr int saladQuestId = 26, questIdWithCompletionText = 60;
constexpr std::string_view conditionTypesWithPictures[] = {QuestEvent::ON_FIELD_ITEM, QuestEvent::BUTTER_FLY, QuestEvent::FLOWER,
                                                           QuestEvent::USE_BOOSTER};
constexpr double pictureSpacing = 0.92; // distance between the centres of neighbouring pictures, as a multiple of their width
constexpr double rowsMargin = 16;
constexpr double bottomOverhang = 0.25; // share of the character's picture that extends below the layout element "task_icon"
constexpr double catShift = 12;         // moves the cat's picture to the right, so that its tail extends beyond "task_icon"
constexpr double shiftedMainButtonX = 57;

} // namespace

void QuestDialog::showQuest(const std::shared_ptr<QuestItem>& quest) {
    if (hasInstance() || !quest || quest->isDestroyed()) return;
    QuestDialog& window = getInstance();
    window.setQuest(quest);
    if (!HelperHF::onScreen) return window.show();
    HelperHF::animateHide();
    rt::timers().afterMilliseconds(delayAfterTutorial, &window, [&window] { window.show(); });
}

// -- updating the quest's progress

void QuestDialog::setQuest(const std::shared_ptr<QuestItem>& quest) {
    quest_ = quest;
    questId_ = quest->quest_id;
    quest->on(QuestEvent::QUEST_DESTROY, this, &QuestDialog::hideForced);
    updateProgress();
}

// When the player opens the window of a quest about groups, amulets or friends, updates the quest's progress.
void QuestDialog::updateProgress() {
    const std::string conditionType = quest_->firstConditionType();
    const bool isActive = quest_->state() == QuestItem::STATE_ACTIVE;
    if (isActive && conditionType == QuestEvent::IN_GROUP) CompleteCheckers::checkInGrop();
    if (isActive && conditionType == QuestEvent::BUY_AMULET) CompleteCheckers::checkPlayerAmulets();
    onShowtQuest(); // updates the quest if it counts the friends who play the game
    if (conditionType == QuestEvent::BEAT_ON_MAP) updateOvertakenFriends();
}

// Updates the progress of a quest that counts the friends whom the player has overtaken on the map.
void QuestDialog::updateOvertakenFriends() {
    const auto condition = quest_->complete_conditions.front();
    Main::player.friends_behind = condition->progress(); // the friends whom this quest has already counted
    CompleteCheckers::checkPlayersBehind();              // adds new friends to this number, and reports them to the active quests
    condition->setProgress(Main::player.friends_behind); // needed if this quest is not active yet
}

// Called before the window of a quest opens. Some quests count the friends who play the game. If this is such a quest, updates
// its progress.
void QuestDialog::onShowtQuest() {
    // Do nothing if the quest does not count friends.
    const QuestConditionItem* const condition =
        QuestItem::getConditionByType(QuestEvent::APP_FRIENDS, quest_->complete_conditions);
    if (!condition) return;

    const int countedFriends = condition->progress();
    if (countedFriends < 0) return; // the quest's data does not contain this number

    // Report how many friends the quest has not counted yet.
    const int newFriends = int(FriendsManager::instance().appFriends().size()) - countedFriends;
    const bool hasNotCountedYet = countedFriends == 0;
    if (hasNotCountedYet || newFriends > 0) QuestManager::instance().trackProgress(QuestEvent::APP_FRIENDS, newFriends);
}

void QuestDialog::updateQuestStatus(int questId, int state) {
    if (!quest_) return;
    if (questId == questId_) quest_->setState(state);
    if (quest_->state() == QuestItem::STATE_DONE) quest_->setState(QuestItem::STATE_REWARD);
    if (isOpen()) showQuestState();
}

// -- layout

// Called when the window opens, and when it was rebuilt, for example because the player has rotated the device. Fills the window
// with the quest's texts, pictures and buttons.
void QuestDialog::fillLayout() {
    setTextOf("header", LangManager::get("quest_title_" + std::to_string(questId_)));

    // In spite of its name, "skip_button" is the main button, which also starts the quest or accepts the reward.
    const Button& mainButton = onPress("skip_button", [this] { onMainButton(); });
    mainButtonX_ = mainButton.x(); // showQuestState() can move the button, and needs this position to move it back

    // Show who gives the quest, what the reward is, and what the player has to do.
    placeQuestGiver();
    placeReward();
    if (std::ranges::count(conditionTypesWithPictures, quest_->firstConditionType()) > 0)
        showConditionsAsPictures();
    else
        showConditionsAsRows();

    // Create the second button before showQuestState(), which shows or hides it.
    placeFriendsButton();
    showQuestState();

    // In the tutorial, an arrow points at the main button. If the window is still sliding in, the arrow appears later.
    if (currentState() == SHOWED) pointAtMainButton();
}

// Called when the window opens, and when the quest's state changes while the window is open. Updates the description and the
// buttons.
void QuestDialog::showQuestState() {
    const bool isActive = quest_->state() == QuestItem::STATE_ACTIVE;
    const bool offersReward = quest_->state() == QuestItem::STATE_REWARD; // the player has met all conditions

    // Show the quest's description. One quest has another description when it is finished.
    const bool hasCompletionText = offersReward && questId_ == questIdWithCompletionText;
    const std::string textKey = hasCompletionText ? "quest_description_complete_"_text : "quest_description_"_text;
    setTextOf("desc_text", LangManager::get(textKey + std::to_string(questId_)));

    // In spite of its name, "skip_button" is the main button. Its label says what it does:
    // - "Take it" if the quest is finished: the player gets the reward
    // - "Start" in the tutorial: the quest starts
    // - "Skip" otherwise: the player pays gold to end the quest
    Button& mainButton = getChild<Button>("skip_button");
    const char* const labelWithoutReward = isInTutorial() ? "button_start" : "skip";
    mainButton.setLabel(LangManager::get(offersReward ? "accept" : labelWithoutReward));

    // If the button has no effect in the current state, disable it and make it half transparent.
    mainButton.setTouchable(isActive || offersReward || isInTutorial());
    mainButton.setAlpha(mainButton.isTouchable() ? 1 : 0.5);

    // Some quests have a second button, which invites friends. It is only visible while the quest is active. In portrait format,
    // the main button moves aside for it.
    const bool needsSpaceForFriendsButton = isActive && friendsButton_ && Dim::isPortrait();
    mainButton.setX(needsSpaceForFriendsButton ? shiftedMainButtonX : mainButtonX_);
    if (friendsButton_) friendsButton_->setVisible(isActive);

    // A finished quest needs no close button, because the main button closes the window, too.
    if (offersReward) getChild("close_button").setVisible(false);
}

// Shows a picture of the character who gives the player this quest.
void QuestDialog::placeQuestGiver() {
    // The quest's settings contain the name of the picture, for example "quest_dialog_cat".
    const std::string name = QuestManager::instance().getQuestConf(questId_)["giver"].text();
    const rt::PicturePtr giver = QuestPictures::createPicture(name);
    if (!giver) return;

    // Place the picture at the right edge of its space in the dialog. A quarter of the picture extends below this space. The cat
    // is a little farther to the right, so that its tail extends beyond the edge.
    rt::Sprite& holder = getChild<rt::Sprite>("task_icon");
    const rt::Rect space = holder.localBounds();
    const double shift = name == "quest_dialog_cat" ? catShift : 0;
    giver->setPosition(space.right() - giver->width() + shift, space.bottom() - (1 - bottomOverhang) * giver->height());
    holder.add(giver);
}

// Shows the reward for this quest: a picture and a number, for example "x5".
void QuestDialog::placeReward() {
    setTextOf("reward_text", LangManager::get("label_reward"));
    setTextOf("count_reward", "x" + std::to_string(std::max(0, quest_->reward.count)));

    // The window's layout already contains a picture of a coin. Keep it if the reward is gold.
    if (quest_->reward.type != QuestItem::REWARD_BOOSTERS) return;

    // Otherwise, replace the coin with a picture of the booster, an item that helps the player in a level. This picture is larger
    // than the coin: it extends beyond the coin's place by a fifth on each side.
    rt::DisplayObject& coin = getChild("coin");
    const rt::Rect place = coin.bounds();
    const double margin = place.width / 5;
    add(QuestPictures::createBoosterPicture(quest_->reward.id, place.width + 2 * margin))
        ->setPosition(place.x - margin, place.y - margin);
    coin.setVisible(false);
}

// Shows what the player has to collect or use, as a row of pictures. The row is centred on its place in the window.
void QuestDialog::showConditionsAsPictures() {
    // Write a text above the pictures. A single condition has a text of its own, for example "Raise 30 butterflies".
    const QuestItem::Conditions& conditions = quest_->complete_conditions;
    if (conditions.size() == 1)
        setTextOf("quest_task", QuestConditionViewBase::captionOf(*conditions.front()));
    else
        setTextOf("quest_task", LangManager::get(questId_ == saladQuestId ? "quest_title_26_1" : "quest_condition_collect"));

    // Place the pictures from left to right. `pictureCentre` is measured in widths of a picture. For example, the centres of
    // three pictures are at -0.92, 0 and 0.92.
    double pictureCentre = -pictureSpacing * double(conditions.size() - 1) / 2;
    for (const auto& condition : conditions) {
        const auto view = getChild<rt::Sprite>("conditions_holder").add(rt::make<QuestConditionVegetablesView>(condition));
        view->setPosition((pictureCentre - 0.5) * view->width(), -view->height() / 2); // the position of the upper left corner
        pictureCentre += pictureSpacing;
    }
}

// Shows what the player has to do, with one row of text for each condition.
void QuestDialog::showConditionsAsRows() {
    getChild("quest_task").setVisible(false); // the rows need the place of this caption

    // Place the rows one below the other. They differ in height, because a long text needs two lines.
    rt::Sprite& holder = getChild<rt::Sprite>("conditions_holder");
    double height = 0; // the height of all rows so far
    for (const auto& condition : quest_->complete_conditions) {
        const auto view = holder.add(rt::make<QuestConditionItemView>(condition));
        const rt::Rect row = view->localBounds();
        view->setPosition(-row.centre().x, height - row.y);
        height += row.height;
    }

    // Scale the rows down if they are too high for their field, and centre them vertically in this field.
    const rt::Rect space = getChild("task_field").bounds().grown(-rowsMargin);
    holder.setScale(std::min(holder.scaleX(), space.height / height));
    holder.setY(space.centre().y - holder.scaleY() * height / 2);
}

// For some quests, the player needs friends. The window then has a second button, which invites friends. A guest, who is not
// logged in to a social network, gets a login button instead.
void QuestDialog::placeFriendsButton() {
    const bool needsFriends = quest_->needSocialConnect && quest_->state() == QuestItem::STATE_ACTIVE;
    const bool isGuest = PellSocApi::isNO();

    // The window's layout always contains the invite button. Show it only if the player can use it.
    Button& inviteButton = onPress("invite_button", LangManager::get("invite"), [this] {
        hide();
        InviteRequestDialogMobile::getInstance().show();
    });
    inviteButton.setVisible(needsFriends && !isGuest);
    if (!needsFriends) return;

    // Remember the second button in `friendsButton_`, so that showQuestState() can hide it when the quest is finished.
    if (!isGuest) {
        friendsButton_ = &inviteButton;
    } else if (Login::isPossible()) {
        // Put a login button in the place of the invite button.
        const auto loginButton = rt::make<SocNetworkButtonMobile>();
        const auto onLoggedIn = [this] { hide(); };
        loginButton->init(*this, /*target=*/&inviteButton, onLoggedIn);
        friendsButton_ = loginButton.get();
    }
}

// Returns true if the tutorial is explaining this quest. In this case, the main button starts the quest, and the window has no
// close button.
bool QuestDialog::isInTutorial() const {
    return HelperHF::isTutorialQuest(questId_) && quest_->state() == QuestItem::STATE_PENDING && Main::player.need_tutorial;
}

void QuestDialog::pointAtMainButton() {
    if (!isInTutorial()) return;
    HelperHF::onQuestWindowAppearHelper(returnButtonBegin());
    getChild("close_button").setVisible(false);
}

void QuestDialog::onShowCompleteHandler() {
    pointAtMainButton();
    Dialog::onShowCompleteHandler();
}

// -- closing the window

void QuestDialog::onMainButton() {
    if (isClosingOrClosed()) return;
    if (quest_->state() == QuestItem::STATE_REWARD) return postCompletedQuest();
    skipRequested_ = !isInTutorial(); // onHideCompleteHandler() then asks the player to confirm the price
    hide();
    if (isInTutorial()) quest_->setState(QuestItem::STATE_ACTIVE);
}

// Called when the player has accepted the reward for a completed quest. Closes the window, and posts a message about the quest on
// the player's wall at the social network.
void QuestDialog::postCompletedQuest() {
    // A guest is not logged in to a social network. In this case, only close the window.
    const bool isGuest = PellSocApi::isNO();
    if (isGuest || !Main::player.socData) return hide();

    // Below the message, friends see the link "Take a gift".
    const rt::Value link = rt::Value::record(
        {{"text", LangManager::get("take_a_gift")}, {"href", "action=post_complete_quest_" + std::to_string(questId_)}});

    // Close the window and post the message. If the player has not allowed the game to post, post() asks for this first.
    SocialButtons::post(*this,
                        {.message = LangManager::getRandomTextFrom(LangManager::QUEST_COMPLETE_TAGS, Main::player.socData->sex),
                         .picture = &WallPostImageType::QUEST_COMPLETED,
                         .sourceWindow = "quest",
                         .linksJson = rt::json::write(rt::Value::list({link}))});
}

void QuestDialog::hide() {
    if (isClosingOrClosed()) return;
    Dialog::hide();
    if (!isClosingOrClosed()) return; // Dialog::hide() does nothing while another window is in front
    returnButtonBegin().setAlpha(0.5);
    QuestManager::payReward(*quest_);
}

// Called when the window has closed. If the player has pressed the button "Skip", asks them to confirm the price in gold.
void QuestDialog::onHideCompleteHandler() {
    // The quest may have ended while the window was closing. It can then no longer be skipped.
    const auto quest = QuestManager::instance().activeQuest(questId_);
    const bool canSkip = quest && quest->state() == QuestItem::STATE_ACTIVE;
    if (skipRequested_ && canSkip) {
        const auto onConfirmed = [id = questId_] { QuestManager::buyQuest(id); }; // takes the gold and ends the quest
        PurchaseProofPopUp::getInstance().buyQuest({.id = questId_, .skipPrice = quest->skipPrice, .giver = quest->giver},
                                                   {rt::permanentCallbackOwner(), onConfirmed});
    }
    Dialog::onHideCompleteHandler(); // destroys this window, so it must be last
}

} // namespace hollyfen
