#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/display/Text.h"
#include "toolkit/containers/Container.h"

#include <optional>

namespace hollyfen {

// The controls in front of the map, such as the lives, the gold and the buttons. A new panel
// is created whenever the player enters the map.
class MainPanel : public Container {
public:
    static inline MainPanel* instance = nullptr; // null while the map is not shown
    static inline bool isShowingPopup = false;   // true from a tap on the shop button until the shop opens
    static void updateHintNewYearAmulet() {}     // does nothing, because the panel shows no hint about the New Year amulet

    void destruct() override;

    // -- MainPanel.cpp: lives, gold and mail

    void startRecoveryLifeTimer();
    void stopRecoveryLifeTimer();
    // Called once per second while a life is missing. Reduces the time until the next life by one second. When the time is over,
    // adds the life. Also updates the numbers on the panel.
    void updatePanels();
    void updateButtons();
    // Called when the task "invite friends" (ViralAction) has changed. The panel has no button for this task, so this function
    // only updates the layout of the panel.
    void checkViralAction() { onResize(); }
    rt::DisplayObject* getWheelBtn() const;
    void setBtnWheelVisible(bool on);

    // -- MainPanel_buttons.cpp

    void addListenerFromBtn();
    void removeListenerFromBtn();
    void activateButtons() { setButtonsTouchable(true); }
    void deactivateButtons() { setButtonsTouchable(false); } // disables all buttons except the two for buying lives and gold

    virtual void onResize() = 0;
    virtual void updateActionButtons() = 0;
    virtual void updateQuestButtons() = 0;

protected:
    void onCreated() override;
    void recreateSlideOutPanels();
    void listenToPlayerUpdates();

    Container *panelLife_ = nullptr, *panelSeeds_ = nullptr;

private:
    // REACTS_UNLESS_LOADING: the button does not react while the loading screen is shown, or while a level's window is opening or
    // open.
    enum TapCondition { REACTS_ALWAYS, REACTS_UNLESS_LOADING };
    struct ButtonAction {
        Button& button;
        void (MainPanel::*handler)();
        TapCondition tapCondition;
    };

    void onUserUpdated();
    void addRefilledLife();
    void updateCounters();
    bool updateEndlessLives();
    void showGold();
    void showLives();
    void showIceParticles(rt::Point place);
    void addMagicToLivesPanel();
    void updateMailButton();
    void addMissingSlideOutPanels();

    std::vector<ButtonAction> buttonActions();
    void setButtonsTouchable(bool isTouchable);
    void openLivesDialog();
    void openGoldShop();
    void openShop();
    void openWheelOfFortune();
    void openSaleDialog();
    void openMinesweeper();
    void openMailDialog();
    void toggleSettingsPanel();
    void toggleGameServicesPanel();

    rt::Text* tfLives_ = nullptr;
    bool hasShownCounters_ = false; // true if the panel has already shown the numbers of lives and gold
    // True if no life is missing, so that the button for buying lives is disabled. Empty until the panel shows the lives for the
    // first time.
    std::optional<bool> areLivesFull_;
    bool areLivesEndless_ = false; // true while the panel shows endless lives
    rt::TimerId lifeRecoveryTimer_ = 0;
    bool newYearAmuletUpdateSent_ = false;
};

} // namespace hollyfen
