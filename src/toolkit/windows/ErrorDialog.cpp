#include "toolkit/windows/ErrorDialog.h"

#include "base/Dim.h"
#include "base/GameApi.h"
#include "base/log/Log.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Json.h"
#include "runtime/display/Text.h"
#include "toolkit/Root3d.h"
#include "toolkit/containers/Container.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>

namespace hollyfen {

namespace {

class ErrorBox : public Container {
public:
    void fitToScreen() {              // centres the box; if it is larger than the screen, scales it down
        constexpr double margin = 60; // free space around a box that was scaled down
        const double width = Dim::W_S, height = Dim::H_S;
        const bool fits = bounds_.height <= height && bounds_.width <= width;
        const double scale = fits ? 1 : std::min(height / (bounds_.height + margin), width / (bounds_.width + margin));
        setScale(scale);
        setPosition((width - bounds_.width * scale) / 2 - bounds_.x * scale,
                    (height - bounds_.height * scale) / 2 - bounds_.y * scale);
    }

protected:
    std::string parseUIClass() const override { return "ErrorDialog"; }
    void onCreated() override {
        Container::onCreated();
        rt::DisplayObject& gizmo = getChild("gizmo");
        bounds_ = gizmo.bounds();
        gizmo.removeAndDispose();
        children.erase("gizmo");
    }

private:
    rt::Rect bounds_;
};

std::shared_ptr<ErrorBox> errorBox;
rt::DisplayObjectPtr shade;

void onResize() {
    errorBox->fitToScreen();
    const double side = 1.5 * std::max(Dim::W_S, Dim::H_S); // also covers the screen while it is being rotated
    shade->setWidth(side);
    shade->setHeight(side);
    shade->setPosition((Dim::W_S - side) / 2, (Dim::H_S - side) / 2);
}

} // namespace

bool ErrorDialog::isShown() { return errorBox && !errorBox->isDisposed(); }

// Called when the server has reported an error after which the game cannot continue. Shows the text from `errorData`, which comes
// from the server. The message stays until the program exits.
void ErrorDialog::showError() {
    if (LevelLoadingPanel::onScreen) LevelLoadingPanel::getInstance().hideNow(); // hides the loading screen
    Log::i("ErrorDialog::showError");
    Log::i(rt::json::write(errorData));
    GameApi::get().freezeAll(); // disables touches on the map

    // Create the message and the dark area behind it, unless an earlier error is already shown.
    if (!isShown()) {
        shade = rt::make<rt::Quad>(Dim::W_S + 5, Dim::H_S + 5, 0x000000);
        shade->setAlpha(0.6);
        errorBox = rt::make<ErrorBox>();
        errorBox->setAlpha(0);
        rt::clock().tween(errorBox.get(), 0.5).alphaTo(1); // fades in
        GameApi::get().applicationDispatcher().on(GameApi::RESIZE_RECALCULATION_COMPLETE, errorBox.get(), [] { onResize(); });
    }

    // Put both in front of the whole game, and write the text.
    rt::Sprite& front = Root3d::instance->frontLayer();
    front.add(shade);
    front.add(errorBox);
    errorBox->getChild<rt::Text>("desc_text").setText(errorData["error_message"].text());
    errorBox->fitToScreen();
}

} // namespace hollyfen
