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

void PreloaderMobInt::layOut() {
    const std::string neededLayout = parseUIClass(); // depends on the screen's orientation
    if (layoutName_ != neededLayout) {
        layoutName_ = neededLayout;
        rebuild();
        showProgress();
    }
    const rt::Rect& layout = Dim::isPortrait() ? DimensionManager::sizeHDlayoutPortrait : DimensionManager::sizeHDlayoutLandscape;
    const double widthRatio = Dim::pixelWidth / layout.width, heightRatio = Dim::pixelHeight / layout.height;
    // The picture must cover the whole screen. If it is larger than the screen, its upper part or both sides are cut off.
    const double scale = std::max(widthRatio, heightRatio);
    setScale(scale);
    setPosition((Dim::pixelWidth - layout.width * scale) / 2, Dim::pixelHeight - layout.height * scale);
    placeTitle(std::min(widthRatio, heightRatio));
}

// Places the title in the middle of the screen's upper part, where no part of it is cut off. `fittingScale`: the scale at which
// the whole layout would be visible
void PreloaderMobInt::placeTitle(double fittingScale) {
    rt::DisplayObject* const title = findChild("titleFirst");
    if (!title) return;
    // Choose the scale of the title, and the middle of its upper edge, in pixels of the screen.
    const LevelLoadingPanel::TitlePlace place = LevelLoadingPanel::titlePlace();
    const double scaleOnScreen = fittingScale * place.scale;
    const double middleOnScreen = Dim::pixelWidth / 2.0, topOnScreen = place.top * fittingScale;

    // The title is a part of this object, which is itself scaled and moved. So convert the values.
    const double scale = scaleOnScreen / scaleX();
    const double middle = (middleOnScreen - x()) / scaleX(), top = (topOnScreen - y()) / scaleX();

    const rt::Rect bounds = title->localBounds(); // before it is scaled
    title->setScale(scale);
    title->setPosition(middle - bounds.centre().x * scale, top - bounds.y * scale);
}

void PreloaderMobInt::showProgress() {
    if (auto* const big = findChild("persent_big")) big->setVisible(false);
    setStatusText(statusText_);
    setProgressText(percents_);
    setProgress(frame_);
}

void PreloaderMobInt::setStatusText(const std::string& text) {
    statusText_ = text;
    if (auto* const line = findChild<rt::Text>("persent_info")) line->setText(text);
}

void PreloaderMobInt::setProgressText(int percents) {
    percents_ = percents;
    if (auto* const number = findChild<rt::Text>("persent")) number->setText(std::to_string(percents) + " %");
}

void PreloaderMobInt::setProgress(int frame) {
    frame_ = std::clamp(frame, 1, 100);
    const auto* const bar = findChild<Container>("progressLoader");
    rt::DisplayObject* const fill = bar ? bar->findChild("fill") : nullptr;
    if (!fill) return;
    const rt::Rect whole = fill->localBounds();
    fill->setClip(rt::Rect{whole.x, whole.y, minFillWidth + (whole.width - minFillWidth) * frame_ / 100, whole.height});
}

// The layout of the startup screen contains a large text that only the loading screen of the levels shows. Moves this text out of
// the startup screen, and returns it.
std::shared_ptr<rt::Text> PreloaderMobInt::takeLoadingText() {
    auto* const found = findChild<rt::Text>("persent_big");
    if (!found) return nullptr;
    const auto loadingText = found->sharedPointer<rt::Text>();
    children.erase("persent_big");
    loadingText->removeFromParent();
    loadingText->setVisible(true); // the startup screen has hidden it
    return loadingText;
}

} // namespace hollyfen
