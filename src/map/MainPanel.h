#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/display/Text.h"
#include "toolkit/containers/Container.h"

#include <optional>

namespace hollyfen {

// The controls on top of the map: lives with the time until the next one, gold, mail and the other buttons. A new panel is
// created on each visit to the map. MainPanelMobile places its parts.
class MainPanel : public Container {
public:
    static inline MainPanel* instance = nullptr; // null while the map is not shown
    static inline bool isShowingPopup = false;   // true from a tap on the shop button until the shop is opened
    static void updateHintNewYearAmulet() {}     // does nothing: the panel does not show this amulet

    void destruct() override;

    // -- MainPanel.cpp: lives, gold and mail

    void startRecoveryLifeTimer();
    void stopRecoveryLifeTimer();
    void updatePanels(); // advances the countdown by one second and refreshes all counters
    void updateButtons();
    void checkViralAction() { onResize(); } // called when the ViralAction has changed; the panel has no button for it
    rt::DisplayObject* getWheelBtn() const;
    void setBtnWheelVisible(bool on);

    // -- MainPanel_buttons.cpp

    void addListenerFromBtn();
    void removeListenerFromBtn();
    void activateButtons() { setButtonsTouchable(true); }
    void deactivateButtons() { setButtonsTouchable(false); } // disables all buttons except the two that add lives and gold

    virtual void onResize() = 0;
    virtual void updateActionButtons() = 0;
    virtual void updateQuestButtons() = 0;

protected:
    void created() override;
    void replaceSlideOuts();
    void followPlayer();

    Container *panelLife_ = nullptr, *panelSeeds_ = nullptr;

private:
    struct Action {
        Button& button;
        void (MainPanel::*run)();
        bool guarded; // true: does nothing while a screen is loading, or while a level's window is requested or open
    };

    void onUserUpdated();
    void addLife();
    void showCounters();
    void breakIce(rt::Point place);
    void addMagicToLivesPanel();
    void showMail();
    void keepSlideOuts();

    std::vector<Action> actions();
    void setButtonsTouchable(bool on);
    void onAddLives();
    void onAddGold();
    void onShop();
    void onWheel();
    void onSale();
    void onMinesweeper();
    void onMail();
    void onSettings();
    void onGameServices();

    rt::Text* tfLives_ = nullptr;
    std::optional<bool> livesAreFull_; // state of the button that adds lives; empty: not set yet
    bool livesAreFrozen_ = false;      // true while the panel shows endless lives
    rt::TimerId recovery_ = 0;
    bool newYearAmuletTold_ = false;
};

} // namespace hollyfen
