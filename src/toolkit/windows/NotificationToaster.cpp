#include "toolkit/windows/NotificationToaster.h"

#include "base/Dim.h"
#include "base/Dispatchers.h"
#include "base/GameApi.h"
#include "base/NetworkEvent.h"
#include "base/lang/LangManager.h"
#include "base/lang/Translit.h"
#include "base/log/Log.h"
#include "runtime/display/Text.h"
#include "toolkit/Root3d.h"

namespace hollyfen {

NotificationToaster& NotificationToaster::getInstance() {
    static std::shared_ptr<NotificationToaster> toast;
    if (!toast || toast->isDisposed()) toast = rt::make<NotificationToaster>();
    return *toast;
}

void NotificationToaster::onCreated() {
    if (instance) throw std::logic_error("hollyfen::NotificationToaster is a Singleton!");
    instance = this;
    Container::onCreated();
    setName("toast");
    Dispatchers::network().on(NetworkEvent::LANG_READY, this, &NotificationToaster::updateText);
}

// Shows a short message in a banner at the upper edge of the screen. The banner disappears after a few seconds.
// - mark: the symbol beside the message, CHECK_MARK or CROSS_MARK
// - ifBusy: what to do if the banner still shows an older message
// - textKey: key of the message in the translations; empty: the message cannot be translated
void NotificationToaster::show(const std::string& message, const std::string& mark, IfBusy ifBusy, const std::string& textKey) {
    Log::add("[NotificationToaster] show :: Message:", Translit::convertFromRu(message), "=", mark);
    if (!Root3d::instance) return; // there is no stage yet
    if (isShown_ && ifBusy == IfBusy::KeepOld) return;
    isShown_ = true;
    // If the size of the screen changes, onResize() adapts the banner.
    GameApi::get().applicationDispatcher().on(GameApi::RESIZE_RECALCULATION_COMPLETE, this, &NotificationToaster::onResize);

    // Write the message, and show its mark.
    textKey_ = textKey; // updateText() translates the message again if the player changes the language
    getChild<rt::Text>("txt").setText(message);
    getChild(CHECK_MARK).setVisible(mark == CHECK_MARK);
    getChild(CROSS_MARK).setVisible(mark == CROSS_MARK);

    // Place the banner just above the screen, in front of everything else. Then let it slide down.
    setVisible(true);
    Root3d::instance->gameContainer().add(sharedPointer<NotificationToaster>());
    onResize(); // sets the banner's size, and moves it to the middle
    setY(-height());
    slideTo(0, SHOW_TWEEN_DURATION);

    // Hide the banner after some time. If it was already visible, this time starts again.
    rt::timers().cancel(hideTimer_);
    hideTimer_ = rt::timers().afterMilliseconds((SHOWN_TIME + SHOW_TWEEN_DURATION) * 1000, this, [this] { hide(); });
}

void NotificationToaster::hide() {
    slideTo(-height(), HIDE_TWEEN_DURATION, [this] {
        isShown_ = false;
        textKey_.clear();
        getChild<rt::Text>("txt").setText({});
        setVisible(false);
    });
}

void NotificationToaster::slideTo(double y, double seconds, std::function<void()> atEnd) {
    rt::clock().removeTweens(this);
    rt::Tween& tween = rt::clock().tween(this, seconds).moveYTo(y);
    if (atEnd) tween.onComplete(std::move(atEnd));
}

void NotificationToaster::updateText() {
    if (!textKey_.empty()) getChild<rt::Text>("txt").setText(LangManager::getText(textKey_));
}

void NotificationToaster::onResize() {
    if (!isShown_) return;
    setScale(Dim::guiScale);
    setX((Dim::W_S - width()) / 2);
}

} // namespace hollyfen
