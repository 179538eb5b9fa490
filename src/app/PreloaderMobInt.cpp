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

std::string PreloaderMobInt::parseUIClass() const { return Dim::isPortrait() ? "PreloaderMobInt" : "PreloaderMobIntLandscape"; }

void PreloaderMobInt::onCreated() {
    layoutName_ = parseUIClass();
    Container::onCreated();
    showProgress();
}

void PreloaderMobInt::layOut() {
    if (layoutName_ != parseUIClass()) {
        layoutName_ = parseUIClass();
        rebuild();
        showProgress();
    }
    const rt::Rect& layout = Dim::isPortrait() ? DimensionManager::sizeHDlayoutPortrait : DimensionManager::sizeHDlayoutLandscape;
    const double widthRatio = Dim::pixelWidth / layout.width, heightRatio = Dim::pixelHeight / layout.height;
    const double coveringScale =
        std::max(widthRatio, heightRatio);                         // the picture covers the whole screen, so parts may be cut off
    const double fittingScale = std::min(widthRatio, heightRatio); // the whole layout would be visible
    setScale(coveringScale);
    setPosition((Dim::pixelWidth - layout.width * coveringScale) / 2, Dim::pixelHeight - layout.height * coveringScale);

    // Place the title so that it is completely visible: in the middle, with its upper edge at `place.top`. Its position and scale
    // are relative to this object, so subtract this object's position and divide by its scale.
    rt::DisplayObject* const title = findChild("titleFirst");
    if (!title) return;
    const LevelLoadingPanel::TitlePlace place = LevelLoadingPanel::titlePlace();
    const double titleScale = fittingScale * place.scale / coveringScale;
    const double middle = (Dim::pixelWidth / 2.0 - x()) / coveringScale;
    const double top = (place.top * fittingScale - y()) / coveringScale;
    const rt::Rect titleBounds = title->localBounds();
    title->setScale(titleScale);
    title->setPosition(middle - titleBounds.centre().x * titleScale, top - titleBounds.y * titleScale);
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
    fill->setClip(std::nullopt);
    const rt::Rect whole = fill->localBounds();
    fill->setClip(rt::Rect{whole.x, whole.y, minFillWidth + (whole.width - minFillWidth) * frame_ / 100, whole.height});
}

std::shared_ptr<rt::Text> PreloaderMobInt::takeLoadingText() {
    auto* const big = findChild<rt::Text>("persent_big");
    if (!big) return nullptr;
    const auto text = big->sharedPointer<rt::Text>();
    children.erase("persent_big");
    text->removeFromParent();
    text->setVisible(true);
    return text;
}

} // namespace hollyfen
