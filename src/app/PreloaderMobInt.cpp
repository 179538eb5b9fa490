#include "app/PreloaderMobInt.h"

#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "runtime/display/Text.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr double minFillWidth = 12; // so that the round end of the progress bar is always visible

} // namespace

// Returns the name of the layout for the current orientation of the screen.
std::string PreloaderMobInt::parseUIClass() const { return Dim::isPortrait() ? "PreloaderMobInt" : "PreloaderMobIntLandscape"; }

void PreloaderMobInt::onCreated() {
    layoutName_ = parseUIClass();
    Container::onCreated();
    showProgress();
}

// Called when the startup screen appears, and whenever the size of the screen changes. Adapts the startup screen to the size.
void PreloaderMobInt::layOut() {
    // There is one layout for portrait screens and one for landscape screens. If the screen was rotated, build the startup screen
    // again from the other layout.
    const std::string neededLayout = parseUIClass();
    if (layoutName_ != neededLayout) {
        layoutName_ = neededLayout;
        rebuild();
        showProgress(); // the new texts and the new progress bar are still empty
    }

    // Scale the picture so that it covers the whole screen. If it is larger than the screen, its upper part or both sides are cut
    // off.
    const rt::Rect& layout = Dim::isPortrait() ? DimensionManager::sizeHDlayoutPortrait : DimensionManager::sizeHDlayoutLandscape;
    const double widthRatio = Dim::pixelWidth / layout.width, heightRatio = Dim::pixelHeight / layout.height;
    const double scale = std::max(widthRatio, heightRatio);
    setScale(scale);
    setPosition((Dim::pixelWidth - layout.width * scale) / 2, Dim::pixelHeight - layout.height * scale);

    // The title must not be cut off. So it gets the smaller scale, at which the whole picture would fit on the screen.
    placeTitle(std::min(widthRatio, heightRatio));
}

// Places the game's title at the top of the screen, in the middle. `fittingScale`: the scale at which the whole startup screen
// would fit on the device's screen
void PreloaderMobInt::placeTitle(double fittingScale) {
    rt::DisplayObject* const title = findChild("titleFirst");
    if (!title) return;

    // Decide where the title must appear on the device's screen, in pixels, and how large.
    const LevelLoadingPanel::TitlePlace design = LevelLoadingPanel::titlePlace(); // the place and the scale in the layout
    const double middleOnScreen = Dim::pixelWidth / 2.0;
    const double topOnScreen = design.top * fittingScale;
    const double scaleOnScreen = fittingScale * design.scale;

    // The title is a part of the startup screen, which has a position and a scale of its own. So convert the three values from
    // pixels to the coordinates of the startup screen.
    const double ownScale = scaleX(); // the same in both directions
    const double middle = (middleOnScreen - x()) / ownScale;
    const double top = (topOnScreen - y()) / ownScale;
    const double scale = scaleOnScreen / ownScale;

    // Place the title there.
    const rt::Rect picture = title->localBounds();
    title->setScale(scale);
    title->setPosition(middle - picture.centre().x * scale, top - picture.y * scale);
}

void PreloaderMobInt::showProgress() {
    if (auto* const big = findChild("persent_big")) big->setVisible(false);
    setStatusText(statusText_);
    setProgressText(percentForText_);
    setProgress(percentForBar_);
}

void PreloaderMobInt::setStatusText(const std::string& text) {
    statusText_ = text;
    if (auto* const line = findChild<rt::Text>("persent_info")) line->setText(text);
}

void PreloaderMobInt::setProgressText(int percents) {
    percentForText_ = percents;
    if (auto* const number = findChild<rt::Text>("persent")) number->setText(std::to_string(percents) + " %");
}

void PreloaderMobInt::setProgress(int frame) {
    percentForBar_ = std::clamp(frame, 1, 100);
    const auto* const bar = findChild<Container>("progressLoader");
    rt::DisplayObject* const fill = bar ? bar->findChild("fill") : nullptr;
    if (!fill) return;
    const rt::Rect whole = fill->localBounds();
    fill->setClip(rt::Rect{whole.x, whole.y, minFillWidth + (whole.width - minFillWidth) * percentForBar_ / 100, whole.height});
}

// Called when the game has loaded. The layout of the startup screen also contains the large text "Loading...", which only the
// loading screen of the levels shows. Moves this text out of the startup screen and returns it, so that the loading screen can
// use it.
std::shared_ptr<rt::Text> PreloaderMobInt::takeLoadingText() {
    auto* const found = findChild<rt::Text>("persent_big");
    if (!found) return nullptr;
    const auto loadingText = found->sharedPointer<rt::Text>();

    // Remove the text from the startup screen, which will be destroyed soon.
    children.erase("persent_big");
    loadingText->removeFromParent();
    loadingText->setVisible(true); // the startup screen has hidden it
    return loadingText;
}

} // namespace hollyfen
