#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class QuestItem;

// Shows a quest. The main button skips the quest or accepts the reward. The player also receives the reward if they just close
// the window.
class QuestDialog : public SingletonDialog<QuestDialog> {
public:
    // Opens the window for `quest`. Does nothing if the window of any quest is already open or about to open.
    static void showQuest(const std::shared_ptr<QuestItem>& quest);

    void updateQuestStatus(int questId, int state); // must be called when any quest has changed its state
    rt::DisplayObject& returnButtonBegin() const { return getChild("skip_button"); }
    void hide() override;

protected:
    std::string parseUIClass() const override { return byOrientation("QuestDialogPort", "QuestDialig"); }
    void fillLayout() override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    void setQuest(const std::shared_ptr<QuestItem>& quest);
    void updateProgress();
    void onShowtQuest();
    void updateOvertakenFriends();

    void showQuestState();
    void placeQuestGiver();
    void placeReward();
    void showConditionsAsPictures();
    void showConditionsAsRows();
    void placeFriendsButton();
    bool isInTutorial() const;
    void pointAtMainButton();

    void onMainButton();
    void postCompletedQuest();

    std::shared_ptr<QuestItem> quest_;
    int questId_ = -1; // id of `quest_`; stored here because a destroyed quest loses its id
    bool skipRequested_ = false;
    rt::Weak<rt::DisplayObject> friendsButton_;
    double mainButtonX_ = 0; // x position of the main button in the layout file
};

} // namespace hollyfen
