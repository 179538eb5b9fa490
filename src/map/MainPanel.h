#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/display/Text.h"
#include "toolkit/containers/Container.h"

#include <optional>

namespace hollyfen {

// The controls over the map: lives and their way back, gold, mail, and what the buttons lead to. There is one for each stay on
// the map; where its parts stand is the concern of MainPanelMobile.
class MainPanel : public Container {
public:
    static inline MainPanel* instance = nullptr; // none off the map
    static inline bool isShowingPopup = false;   // from a press of the shop's button until the shop is asked to show
    static void updateHintNewYearAmulet() {}     // the panel has no place for that amulet

    void destruct() override;

    // -- MainPanel.cpp: lives, gold and mail

    void startRecoveryLifeTimer();
    void stopRecoveryLifeTimer();
    void updatePanels(); // a second of the countdown, and all counters
    void updateButtons();
    void checkViralAction() { onResize(); } // it has no button for one
    rt::DisplayObject* getWheelBtn() const;
    void setBtnWheelVisible(bool on);

    // -- MainPanel_buttons.cpp

    void addListenerFromBtn();
    void removeListenerFromBtn();
    void activateButtons() { setButtonsTouchable(true); }
    void deactivateButtons() { setButtonsTouchable(false); } // but for the two that add lives and gold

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
        bool guarded; // not while a level or a screen is on its way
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
    std::optional<bool> livesAreFull_; // as the button shows it
    bool livesAreFrozen_ = false;      // endless, as the panel shows them
    rt::TimerId recovery_ = 0;
    bool newYearAmuletTold_ = false;
};

} // namespace hollyfen
