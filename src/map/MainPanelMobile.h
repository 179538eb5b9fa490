#pragma once

#include "map/EdgeAnchors.h"
#include "map/MainPanel.h"

#include <memory>

namespace hollyfen {

class QuestsListView;
class SaleBadge;
class SocNetworkPanelMobile;

// Places the map's controls along the edges of the screen. Also shows the current sales and the list of quests.
class MainPanelMobile : public MainPanel {
public:
    static inline bool hasInited = false;
    static void freeze();   // disables touches on the panel; called when a window covers the map
    static void unfreeze(); // enables touches on the panel

    MainPanelMobile();
    ~MainPanelMobile() override;
    void destruct() override;

    std::shared_ptr<SocNetworkPanelMobile> socNetworkPanel; // the login button; the main menu shows the same object

    // -- MainPanelMobile.cpp: layout

    void onResize() override;
    void updateActionButtons() override; // shows and places the column of buttons above the shop button
    void updateQuestButtons() override;
    void updateBtnGPlayPosition();
    void updateSocNetworkPanel();
    void setBtnMinesweeperVisible(bool isVisible);

    // -- MainPanelMobile_offers.cpp: sales and quests

    void updateActionLabels();
    // Must be called when the player's quests may have changed. Reloads the quests after two seconds. A second call during these
    // two seconds reloads them immediately.
    void notifyQuestProfileChange();

protected:
    void onCreated() override;
    std::string parseUIClass() const override { return "MapPanelMobileMock"; }

private:
    void prepareButtons();
    void showContent();
    void placeEverything();
    void placeTopRow();
    void fitTopRowIntoScreen();
    rt::Point questsPosition() const;

    void listenToQuestUpdates();
    void showSalesAndSpecialOffer();
    void listenToSaleUpdates();
    void showSpecialOfferWhenLoaded();
    void onProductsLoaded();
    void showSaleDialogIfNeeded();
    void updateShopLabel();
    void showFirstQuests();
    void reloadQuests();
    void showQuests();
    void addQuestList(const rt::SpritePtr& questList);
    void removeQuests();
    void closeQuestList();

    EdgeAnchors anchors_;
    double shopButtonScale_ = 1; // scale that the layout defines for the shop button
    std::unique_ptr<SaleBadge> saleBadge_;
    rt::TimerId questsReloadTimer_ = 0;
    rt::SpritePtr questsHolder_;
    std::shared_ptr<QuestsListView> questsList_;
};

} // namespace hollyfen
