#include "shop/ActionDialogMobile.h"

#include "app/Display.h"
#include "base/Dispatchers.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "data/Booster.h"
#include "notices/SyncDialog.h"
#include "server/Connection.h"
#include "shop/ShopDialogMobile.h"
#include "shop/ShopItem.h"
#include "shop/ShopParts.h"
#include "toolkit/containers/MobileScroll.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr int visibleCardCount = 3;
constexpr int openDelayFrames = 30; // in units of 1/30 s
constexpr double retryDelay = 500;  // milliseconds

} // namespace

// Called when the main menu has opened, and when the server has sent the current sales. Opens the window with the items on sale,
// but only once until the game is closed. If the player is busy, tries again every half second.
void ActionDialogMobile::openIfSalesExist() {
    // An earlier call may have started the timer for the next try. This call replaces it.
    static rt::TimerId retryTimer = 0;
    rt::timers().cancel(retryTimer);

    // Do nothing if the window was already shown, if there are no sales, or if the player has left the menu.
    // `isActionDialogWasShown` is also true while the game is starting, so that the window does not open too early.
    if (Connection::isActionDialogWasShown || ShopDialogMobile::sales().empty() || !Display::isMenu()) return;

    // The player is busy while a spinner covers the screen. They are also busy while SyncDialog is open, in which they choose
    // between the save on this device and the save on the server. Try again after half a second.
    const bool isPlayerChoosingSave = SyncDialog::isSync;
    if (isPlayerChoosingSave || LevelLoadingPanel::isSpinnerShown()) {
        retryTimer = rt::timers().afterMilliseconds(retryDelay, rt::permanentCallbackOwner(), openIfSalesExist);
        return;
    }

    // Open the window after one second. Set the flag now, so that no other call opens it again.
    Connection::isActionDialogWasShown = true;
    TimeoutUtil::callAfterFrames(rt::permanentCallbackOwner(), openDelayFrames, [] { getInstance().show(); });
}

void ActionDialogMobile::show() {
    if (currentState() == CREATED) {
        if (!Display::isMenu() || !ShopDialogMobile::isStockItemsAvailable()) return destruct();
        Dispatchers::network().on(NetworkEvent::UPDATE_SALES, this, &ActionDialogMobile::refresh);
    }
    SingletonDialog::show();
}

// Does nothing while a pop-up is open in front of this window. `refresh` is called again when the pop-up has closed.
void ActionDialogMobile::refresh() {
    const auto isOver = [](const auto& item) { return !ShopDialogMobile::saleOf(item->id).exists(); };
    if (topmostPopup() || std::ranges::none_of(offers_, isOver)) return;
    if (ShopDialogMobile::isStockItemsAvailable())
        rebuildWindow();
    else
        hideForced();
}

// Fills the window that shows the shop's items on sale. Called when the window opens, and whenever all its parts were created
// again, for example because a sale has ended.
void ActionDialogMobile::fillLayout() {
    setTextOf("header", LangManager::get("action"));
    setTextOf("desc_text", LangManager::get("sale_carousel_text"));
    keepGoldUpdated(*this); // shows how much gold the player has

    // Create a card for each item.
    const auto cards = rt::make<rt::Sprite>();
    offers_ = ShopDialogMobile::itemsOnSale();
    for (const auto& item : offers_) cards->add(rt::make<ShopItem>(item));

    // The window has space for three cards. If there are fewer, move them to the middle. Example: a single card leaves two places
    // empty, so it moves to the right by one place.
    auto& visibleArea = getChild<rt::Sprite>("list");
    const double usualX = visibleArea.x(); // the area was just created, so it is still at the place that the layout defines
    const double placeWidth = visibleArea.width() / visibleCardCount;
    const int emptyPlaces = std::max(0, visibleCardCount - int(cards->childCount()));
    visibleArea.setX(usualX + placeWidth * emptyPlaces / 2);

    // Show the cards in a list that the player can scroll.
    auto& scroll = getChild<MobileScroll>("scroll");
    scroll.setContent(visibleArea, *cards);
    scroll.scrollTo(0);
}

} // namespace hollyfen
