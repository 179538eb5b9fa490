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
    const double across = Dim::pixelWidth / layout.width, down = Dim::pixelHeight / layout.height;
    const double cover = std::max(across, down);
    setScale(cover);
    setPosition((Dim::pixelWidth - layout.width * cover) / 2, Dim::pixelHeight - layout.height * cover);

    rt::DisplayObject* const title = findChild("titleFirst");
    if (!title) return;
    const LevelLoadingPanel::TitlePlace place = LevelLoadingPanel::titlePlace();
    const double fit = std::min(across, down); // scale at which the whole layout would fit on the screen
    const double scale = fit * place.scale / cover;
    const rt::Rect drawn = title->localBounds();
    title->setScale(scale);
    title->setPosition((Dim::pixelWidth / 2.0 - x()) / cover - drawn.centre().x * scale,
                       (place.top * fit - y()) / cover - drawn.y * scale);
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
