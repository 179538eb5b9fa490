#pragma once

#include "map/EdgeAnchors.h"
#include "runtime/display/Picture.h"
#include "social/SocNetworkPanelMobile.h"
#include "toolkit/buttons/Button.h"

#include <memory>

namespace hollyfen {

// The main menu. It shows a picture of the garden, the game's title, the play button, the login button and the settings button.
class MenuPanel : public Container {
public:
    Button* btnPlay = nullptr;
    Button* btnSettings = nullptr;
    Button* socNetworkButton = nullptr; // an unused login button of the layout, which is always hidden
    // The login button that the player sees. The map shows the same button.
    std::shared_ptr<SocNetworkPanelMobile> socNetworkPanel;

    void destruct() override;
    void onResize();
    void addListenerFromBtn();
    void removeListenerFromBtn();

protected:
    void onCreated() override;
    std::string parseUIClass() const override { return "MenuPanel"; }
    rt::Sprite& parseContainer() override;

private:
    void onFirstAddedToStage();
    void createSettingsPanel();
    void placeControls();
    void onPlay();
    void onSettings();
    void updatePlayLabel(); // in the current language

    rt::SpritePtr controls_; // contains the buttons; its scale adapts them to the screen size
    rt::PicturePtr titleFirst_, bgLandscape_, bgPortrait_;
    EdgeAnchors anchors_;
    bool hasBeenOnStage_ = false;
};

} // namespace hollyfen
