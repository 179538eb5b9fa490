#include "drive/Gallery.h"

#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "notices/SyncDialog.h"
#include "notices/UrgentUpdateDialog.h"
#include "runtime/data/Json.h"
#include "runtime/data/Value.h"
#include "server/Connection.h"
#include "server/services/GPGQuestContentDialog.h"
#include "shop/ReturnGoldPopup.h"
#include "toolkit/ImageLoaderA.h"
#include "toolkit/WebBrowser.h"
#include "toolkit/buttons/BaseCheckBox.h"
#include "toolkit/buttons/ButtonWithPrice.h"
#include "toolkit/containers/DialogHeader.h"
#include "toolkit/containers/MobileScroll.h"
#include "toolkit/containers/TabButton.h"
#include "toolkit/containers/VScroll.h"
#include "toolkit/containers/VipSticker.h"
#include "toolkit/windows/CustomPopup.h"
#include "toolkit/windows/ErrorDialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/MessageDialog.h"
#include "toolkit/windows/NotificationToaster.h"

namespace drive {

using namespace hollyfen;

namespace {

// Places widgets side by side in rows. Sizes are in the units of the layouts, not in pixels.
class Shelf {
public:
    explicit Shelf(rt::Sprite& screen) : screen_(screen) {}
    template <class T>
    T& put(std::shared_ptr<T> thing, double width, double height) {
        if (x_ + width > Dim::guiRect.width - gap) newLine();
        thing->setPosition(x_, y_);
        x_ += width + gap;
        lineHeight_ = std::max(lineHeight_, height);
        return *screen_.add(std::move(thing));
    }
    void newLine() {
        x_ = gap;
        y_ += lineHeight_ + gap;
        lineHeight_ = 0;
    }

private:
    static constexpr double gap = 28;
    rt::Sprite& screen_;
    double x_ = gap, y_ = gap, lineHeight_ = 0;
};

std::shared_ptr<Button> createButton(const std::string& layout) {
    return Button::create(UIParser::loadLayoutRecord(layout), layout);
}

void showButtons(rt::Sprite& screen) {
    Shelf shelf(screen);
    for (const char* const colour : {"Green", "Orange", "Red", "Purple"})
        for (const int width : {280, 360, 480})
            if (const std::string layout = fmt::format("ui.clips::{}Button{}", colour, width); rt::layoutExists(layout))
                shelf.put(createButton(layout), width, 108)
                    .setLabel(LangManager::getText(width == 360 ? "button_ok" : "loading"));
    for (const int width : {280, 360})
        static_cast<ButtonWithPrice&>(shelf.put(createButton(fmt::format("ui.clips::BuyButton{}", width)), width, 108))
            .setPrice("1 250");
    auto& grey = shelf.put(createButton("ui.clips::GreenButton280"), 280, 108);
    grey.setLabel(LangManager::getText("button_ok"));
    grey.setDisabled(true);
    shelf.newLine();
    shelf.put(createButton("assets.mobile_ui::CloseButtonMobile"), 96, 96);
    shelf.put(createButton("CloseButtonMobileWebBrowser"), 176, 176);
    for (int state = 0; state < 3; ++state) {
        auto& box = static_cast<BaseCheckBox&>(shelf.put(createButton("ui.clips::BaseCheckBox"), 80, 80));
        if (state == 1) box.setGreen();
        if (state == 2) box.setRed();
    }
}

void showPlates(rt::Sprite& screen) {
    Shelf shelf(screen);
    for (const auto& [layout, width] : {std::pair{"DialogHeader", 640}, {"DialogHeaderWide", 800}})
        shelf.put(rt::make<DialogHeader>(UIParser::loadLayoutRecord(layout)), width, 120)
            .setLabel(LangManager::getText("bonus_header"));
    shelf.newLine();
    for (const char* const frame : {"1", "2"}) {
        auto& tab = shelf.put(rt::make<TabButton>(UIParser::loadLayoutRecord("ui.clips::TabButton")), 280, 88);
        tab.setLabel(LangManager::getText("bonus_header"));
        tab.setFrame(frame);
    }
    shelf.put(rt::make<VipSticker>(), 96, 96);
    shelf.newLine();
    const auto plate = [&](const char* name, double width, double height) {
        rt::LayoutChild child;
        child.kind = rt::LayoutChild::Kind::Placeholder;
        child.name = name, child.classPath = "PlaceHolder";
        child.width = width, child.height = height;
        auto place = rt::make<rt::Sprite>();
        UIParser::constructChildren(*place, {child});
        shelf.put(place, width, height);
    };
    for (const char* const name : {"backPlaceHolder", "back2PlaceHolder", "backTopPort", "shopItemBack", "goldShopBack"})
        plate(name, 300, 220);
    plate("backTopLand", 160, 360);
    plate("labelBrownBackPlaceHolder", 360, 90);
    plate("sale_label", 160, 160);
}

rt::SpritePtr createRows(int count, const char* layout) {
    auto holder = rt::make<rt::Sprite>();
    for (int i = 1; i <= count; ++i) {
        const auto row = holder->add(rt::make<Container>(UIParser::loadLayoutRecord(layout)));
        if (auto* const text = row->findChild<rt::Text>("txt")) text->setText(std::to_string(i));
    }
    return holder;
}

void showLists(rt::Sprite& screen) {
    const auto window = [&](double x, double y, double width, double height) {
        const auto frame = screen.add(rt::make<rt::Quad>(width, height, 0xfff2d2));
        frame->setPosition(x, y);
        const auto holder = screen.add(rt::make<rt::Sprite>());
        holder->add(rt::make<rt::Quad>(width, height))->setAlpha(0);
        holder->setPosition(x, y);
        return holder;
    };
    const auto upright = screen.add(rt::make<VScroll>(UIParser::loadLayoutRecord("ListVScroll6")));
    upright->setName("upright");
    upright->setPosition(640, 40);
    upright->setContent(*window(40, 40, 580, 640), *createRows(40, "ui.clips::TabButton"));
    upright->scrollTo(0);
    const auto paged = screen.add(rt::make<MobileScroll>(UIParser::loadLayoutRecord("MobileScrollH")));
    paged->setName("paged");
    paged->setPosition(320, 1240);
    paged->setContent(*window(40, 1080, 900, 130), *createRows(9, "ui.clips::TabButton"));
    paged->scrollTo(0);
}

std::string longText() { return LangManager::getText("notify_received_award_recently"); }

void showMessage(rt::Sprite&) { MessageDialog::getInstance().showMessage(LangManager::getText("bonus_header"), longText()); }
void showNotice(rt::Sprite&) { CustomPopup::getInstance().showMessage(LangManager::getText("no_internet")); }
void showToast(rt::Sprite&) {
    NotificationToaster::getInstance().show(LangManager::getText("cant_get_gift"), NotificationToaster::CHECK_MARK,
                                            NotificationToaster::IfBusy::Replace);
}
void showLoading(rt::Sprite&) { LevelLoadingPanel::getInstance().show(); }
void showSpinner(rt::Sprite&) { LevelLoadingPanel::getInstance().showWithoutCook(); }
void showWeb(rt::Sprite&) { WebBrowser::show("https://example.org/"); }
void showError(rt::Sprite&) {
    ErrorDialog::errorData = rt::Value::record({{"error_message", longText()}});
    ErrorDialog::showError();
}

void showSaveChoice(rt::Sprite&) {
    SyncDialog::rewriteFromServer = *rt::json::parse(
        R"({"device_is_tablet": "1", "save": {"user": {"level": 114, "coins": 12750}, "user_boosters": [{"count": 140}]}})");
    SyncDialog::checkRewriteFromServer();
}
void showUpdate(rt::Sprite&) { UrgentUpdateDialog::getInstance().showDialog(); }
void showRefund(rt::Sprite&) {
    Connection::refundMoneyAmount = 1400;
    ReturnGoldPopup::getInstance().show();
    Connection::refundMoneyAmount = 0;
}
void showReward(rt::Sprite&) {
    rt::make<GPGQuestContentDialog>(*rt::json::parse(R"({"content": {"seeds": 250, "booster_6": 3, "life": 1}})"), true)->show();
}

constexpr GalleryPage pages[] = {
    {"buttons", "buttons in all colours, buttons with prices, check boxes", showButtons},
    {"plates", "headers, tabs and the backgrounds of windows", showPlates},
    {"lists", "a vertical list that scrolls and a horizontal list with pages", showLists},
    {"message", "the window for messages", showMessage},
    {"notice", "a short message that closes by itself", showNotice},
    {"error", "the window that shows an error of the server", showError},
    {"saves", "the window in which the player chooses one of two saves", showSaveChoice},
    {"update", "the window that asks the player to update the game", showUpdate},
    {"refund", "the window about refunded gold", showRefund},
    {"reward", "the window that shows the contents of a reward", showReward},
    {"toast", "the banner at the upper edge of the screen", showToast},
    {"loading", "the loading screen", showLoading},
    {"spinner", "the spinner that is shown during a request", showSpinner},
    {"web", "the bar above a web page", showWeb},
};

} // namespace

std::span<const GalleryPage> widgetPages() { return pages; }

} // namespace drive
