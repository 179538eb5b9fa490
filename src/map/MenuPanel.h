#pragma once

#include "map/EdgeAnchors.h"
#include "runtime/display/Picture.h"
#include "social/SocNetworkPanelMobile.h"
#include "toolkit/buttons/Button.h"

#include <memory>
#include <vector>

namespace hollyfen {

// The start menu: a picture of the garden, the game's title, and the buttons for play, login and settings.
class MenuPanel : public Container {
public:
    Button* btnPlay = nullptr;
    Button* btnSettings = nullptr;
    Button* socNetworkButton = nullptr;                     // the layout's own login button, which is always hidden
    std::shared_ptr<SocNetworkPanelMobile> socNetworkPanel; // shared with the map

    void destruct() override;
    void onResize();
    void addListenerFromBtn();
    void removeListenerFromBtn();

protected:
    void created() override;
    std::string parseUIClass() const override { return "MenuPanel"; }
    rt::Sprite& parseContainer() override;

private:
    void firstArrival();
    void createSettings();
    void placeControls();
    void onPlay();
    void onSettings();
    void onLangReady();

    rt::SpritePtr controls_; // contains the buttons and scales them
    rt::PicturePtr titleFirst_, bgLandscape_, bgPortrait_;
    EdgeAnchors anchors_;
    bool arrived_ = false;
};

} // namespace hollyfen
