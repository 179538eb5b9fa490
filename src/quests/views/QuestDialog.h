#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class QuestItem;

// One quest: who gives it, why, what is to be done and what it pays. Its main button skips it or takes the reward. A reward that
// it offers is paid however it is closed; it also closes when its quest is no longer the player's.
class QuestDialog : public SingleDialog<QuestDialog> {
public:
    static void showQuest(const std::shared_ptr<QuestItem>& quest); // nothing while one is shown or on its way

    void updateQuestStatus(int questId, int state); // of any quest
    rt::DisplayObject& returnButtonBegin() const { return getChild("skip_button"); }
    void hide() override;

protected:
    std::string parseUIClass() const override { return byOrientation("QuestDialogPort", "QuestDialig"); }
    void fill() override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    void setQuest(const std::shared_ptr<QuestItem>& quest);
    void bringUpToDate();
    void onShowtQuest();

    void showState();
    void placeGiver();
    void placeReward();
    void placePictures();
    void placeRows();
    void placeFriendsButton();
    bool isLesson() const;
    void pointAtMainButton();

    void onMainButton();
    void accept();

    std::shared_ptr<QuestItem> quest_;
    int questId_ = -1; // the quest forgets it when it ends
    bool skipRequested_ = false;
    rt::Weak<rt::DisplayObject> friendsButton_;
    double mainButtonX_ = 0; // in the layout
};

} // namespace hollyfen
