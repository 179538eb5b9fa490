#pragma once

#include "map/EdgeAnchors.h"
#include "runtime/display/Picture.h"
#include "social/SocNetworkPanelMobile.h"
#include "toolkit/buttons/Button.h"

#include <memory>
#include <vector>

namespace hollyfen {

// The start menu: the garden, the game's name, the way into the game and the settings.
class MenuPanel : public Container {
public:
    Button* btnPlay = nullptr;
    Button* btnSettings = nullptr;
    Button* socNetworkButton = nullptr;                     // a login of its own, never shown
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

    rt::SpritePtr controls_; // scaled as a whole
    rt::PicturePtr titleFirst_, bgLandscape_, bgPortrait_;
    EdgeAnchors anchors_;
    bool arrived_ = false;
};

} // namespace hollyfen
