#include "toolkit/WidgetScreen.h"

#include "app/GameApiProvider.h"
#include "base/Dim.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "runtime/display/Text.h"
#include "social/SocNetworkButtonMobile.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/BasePopUp.h"
#include "toolkit/windows/CustomPopup.h"
#include "toolkit/windows/ErrorDialog.h"
#include "toolkit/windows/MessageDialog.h"

#include <random>

using namespace hollyfen;

namespace {

template <class Base>
class TestWindow : public Base {
public:
    explicit TestWindow(std::string text) : text(std::move(text)) {}
    const std::string text;
    int refreshCount = 0, openedCount = 0;

    std::string shownText() const { return this->template getChild<rt::Text>(Dim::isPortrait() ? "tfText" : "text").text(); }
    void refresh() override { ++refreshCount; }

protected:
    std::string parseUIClass() const override { return Base::byOrientation("PopupSeeYouMobile", "CustomPopup"); }
    void fillLayout() override { this->setTextOf(Dim::isPortrait() ? "tfText" : "text", text); }
    void onShowCompleteHandler() override {
        ++openedCount;
        Base::onShowCompleteHandler();
    }
    void onHideCompleteHandler() override {
        if (text == "faulty") throw std::runtime_error("at its end");
        Base::onHideCompleteHandler();
    }
};
using TestDialog = TestWindow<Dialog>;
using TestPopup = TestWindow<BasePopUp>;
struct PersistentDialog : TestDialog {
    using TestDialog::TestDialog;
    bool closesWithScreen() const override { return false; }
};

// A fake of the game's screen behind the dialogs. It remembers whether the dialogs have frozen it.
struct FakeGameApi : GameApi {
    rt::EventDispatcher& applicationDispatcher() override {
        return Main::instance ? *Main::instance : GameApi::applicationDispatcher();
    }
    void freezeAll() override { frozen = true; }
    void unfreezeAll() override { frozen = false; }
    bool isPlaying() const override { return playing; }
    void switchScreen(bool game) {
        playing = game;
        applicationDispatcher().dispatch(SCREEN_CLOSED);
    }
    bool frozen = false, playing = false;
};
FakeGameApi& fakeGameApi = *new FakeGameApi;

class DialogTest : public WidgetScreen {
protected:
    static std::shared_ptr<TestDialog> createDialog(const char* text) { return rt::make<TestDialog>(text); }
    void SetUp() override { GameApi::setImplementation(fakeGameApi); }
    bool isScreenActive() const { return !fakeGameApi.frozen; }
    void expectNoDialogsLeft() {
        EXPECT_TRUE(Dialog::queue().empty());
        EXPECT_TRUE(Dialog::createdDialogs().empty());
        EXPECT_EQ(Dialog::layer()->childCount(), 0);
        EXPECT_TRUE(Dim::autoOrient);
        EXPECT_TRUE(isScreenActive());
    }
};

} // namespace

TEST_F(DialogTest, QueuedDialogsOpenOneAfterAnother) {
    const auto a = createDialog("A"), b = createDialog("B"), c = createDialog("C");
    a->show();
    b->show();
    EXPECT_NEAR(runUntil([&] { return a->onScreen(); }), 0.5, 0.02);
    c->showShifted();
    EXPECT_NEAR(runUntil([&] { return a->currentState() == Dialog::SHOWED; }), 0.666, 0.02);
    for (const auto& [leaving, next] : {std::pair{a, c}, {c, b}}) {
        driver.press("close_button");
        EXPECT_NEAR(runUntil([&] { return leaving->isDisposed(); }), 0.666, 0.05);
        EXPECT_NEAR(runUntil([&] { return next->onScreen(); }), 0.5, 0.02) << next->text;
        EXPECT_EQ(Dialog::layer()->childCount(), 2) << "the layer must contain only one dialog and the shade";
        driver.run(1);
    }
    driver.press("close_button");
    driver.run(1);
    expectNoDialogsLeft();
}

TEST_F(DialogTest, DialogPausesTimedLevel) {
    GameApiProvider::registerGameApi();
    TestLevel testLevel(
        fieldWithoutMatches,
        rt::Value::record({{"type", "time"}, {"timeLimit", 30}, {"questRequirements", rt::Value::record({{"4", 99}})}}));
    driver.run(1.5);
    createDialog("pause")->show();
    driver.run(0.6);
    const int left = testLevel.main->gameState->timeLeft();
    EXPECT_LT(left, 30);
    driver.run(5);
    EXPECT_EQ(testLevel.main->gameState->timeLeft(), left);
}

TEST_F(DialogTest, DialogCanBeHiddenAtAnyTime) {
    // Hide the dialog before it opens (0.1 and 0.45 s), while it slides in (0.55 and 0.9 s) and while it is open (1.2 and 1.9 s).
    for (const double moment : {0.1, 0.45, 0.55, 0.9, 1.2, 1.9}) {
        SCOPED_TRACE(fmt::format("hide() is called {} seconds after show()", moment));
        const auto first = createDialog("first"), second = createDialog("second");
        int hidden = 0;
        first->onHideComplete = [&] { ++hidden; };
        first->show();
        driver.run(moment);
        first->hide();
        driver.run(0.2);
        first->onBack(); // has no effect, because the dialog is already closing
        second->show();
        driver.run(3);
        EXPECT_EQ(hidden, 1);
        EXPECT_TRUE(first->isDisposed());
        EXPECT_TRUE(second->onScreen());
        second->hide();
        driver.run(1);
        expectNoDialogsLeft();
    }
}

TEST_F(DialogTest, HideCallbackIsCalledEvenIfDialogNeverOpened) {
    int hidden = 0;
    auto window = createDialog("early");
    Dialog& alone = *window;
    window->onHideComplete = [&] { ++hidden; };
    window->show();
    window.reset(); // now only the pending call of show() holds a pointer to the dialog
    alone.hide();
    driver.run(1);
    EXPECT_EQ(hidden, 1);
    auto popup = rt::make<TestPopup>("early");
    Dialog& above = *popup;
    popup->show();
    popup.reset();
    above.hide();
    driver.run(1);
    expectNoDialogsLeft();
}

TEST_F(DialogTest, LeavingScreenRemovesWaitingDialogs) {
    // If `queued` is true, the dialogs `prize` and `usual` wait until another dialog closes. Otherwise, they are about to open.
    for (const bool queued : {false, true}) {
        SCOPED_TRACE(queued ? "the dialogs wait behind another dialog" : "the dialogs are about to open");
        const auto open = createDialog("open"), usual = createDialog("usual");
        const auto prize = rt::make<PersistentDialog>("prize");
        if (queued) open->show();
        prize->show();
        usual->show();
        driver.run(queued ? 1.5 : 0.2);
        fakeGameApi.switchScreen(true);
        EXPECT_TRUE(usual->isDisposed());
        open->hide();
        driver.run(1);
        const auto next = createDialog("next");
        next->show();
        driver.run(2.5);
        EXPECT_TRUE(next->onScreen()) << "the next dialog must open";
        fakeGameApi.switchScreen(false);
        EXPECT_TRUE(next->onScreen());
        next->hide();
        driver.run(4);
        EXPECT_TRUE(prize->onScreen());
        EXPECT_EQ(prize->shownText(), "prize");
        prize->hide();
        driver.run(1);
        expectNoDialogsLeft();
    }
}

TEST_F(DialogTest, DialogShownTwiceCanBeClosed) {
    const auto head = createDialog("head"), waiting = createDialog("waiting");
    head->show();
    waiting->show();
    driver.run(1.5);
    waiting->hide();
    driver.run(1);
    EXPECT_FALSE(waiting->isDisposed()) << "hide() must not remove a waiting dialog from the queue";
    waiting->show();
    driver.run(1.5);
    EXPECT_TRUE(waiting->onScreen());
    driver.press("close_button");
    driver.run(2);
    EXPECT_TRUE(waiting->isDisposed());
    EXPECT_DOUBLE_EQ(Dialog::layer()->childNamed("shade")->alpha(), Dialog::SHADE_ALPHA)
        << "the shade must be visible behind the first dialog again";
    driver.press("close_button");
    driver.run(1);
    expectNoDialogsLeft();
}

TEST_F(DialogTest, DestroyedDialogsDoNotBlockTheQueue) {
    const auto neverShown = createDialog("never shown");
    EXPECT_FALSE(isScreenActive());
    neverShown->destruct();
    EXPECT_TRUE(isScreenActive());
    createDialog("dropped");
    EXPECT_TRUE(isScreenActive());

    const auto a = createDialog("A"), b = createDialog("B"), c = createDialog("C");
    a->show(), b->show(), c->show();
    driver.run(1.5);
    a->hide();
    driver.run(0.8); // dialog B is the next one, but has not opened yet
    b->hideForced();
    driver.run(0.6);
    EXPECT_TRUE(c->onScreen());
    c->destruct();
    driver.run(1);
    expectNoDialogsLeft();
}

TEST_F(DialogTest, DialogsKeepTheirDataWhenScreenRotates) {
    const auto window = createDialog("seeds"), waiting = createDialog("waits");
    window->show();
    waiting->show();
    driver.run(0.8);
    driver.resize(1920, 1080);
    driver.run(1);
    for (const auto& each : {window, waiting}) {
        EXPECT_EQ(each->shownText(), each->text);
        EXPECT_EQ(each->currentState(), Dialog::SHOWED);
        EXPECT_EQ(each->openedCount, 1);
        const rt::Rect place = each->boundsIn(rt::stage());
        EXPECT_NEAR(place.centre().x, 960, 2);
        EXPECT_NEAR(place.centre().y, 540, 2);
        each->hide();
        driver.run(2.5);
    }
    expectNoDialogsLeft();
}

TEST_F(DialogTest, ClosingAPopupRefreshesTheDialogBehindIt) {
    const auto below = createDialog("below");
    below->show();
    driver.run(1.5);
    const auto neverComes = rt::make<TestPopup>("gone");
    neverComes->show();
    driver.run(0.3);
    neverComes->hide();
    driver.run(1);
    EXPECT_TRUE(neverComes->isDisposed());
    EXPECT_EQ(below->refreshCount, 1);

    const auto popup = rt::make<TestPopup>("above");
    popup->show();
    driver.run(1.5);
    const rt::Sprite& layer = *Dialog::layer();
    EXPECT_EQ(layer.childAt(2), popup.get());
    EXPECT_EQ(layer.childAt(0), below.get()) << "the shade must cover the dialog behind the pop-up";
    popup->onBack();
    driver.run(1);
    EXPECT_EQ(layer.childAt(1), below.get());
    EXPECT_EQ(below->refreshCount, 2);
    EXPECT_EQ(Dialog::queue().size(), 1u);

    const auto destroyed = rt::make<TestPopup>("destroyed");
    destroyed->show();
    driver.run(0.8);
    destroyed->destruct();
    driver.press("close_button");
    driver.run(1);
    expectNoDialogsLeft();
}

TEST_F(DialogTest, AllDialogsCanBeClosedAfterRandomActions) {
    for (unsigned seed = 1; seed <= 100; ++seed) {
        SCOPED_TRACE(fmt::format("random seed {}", seed));
        std::mt19937 dice(seed);
        std::vector<rt::Weak<Dialog>> windows; // weak pointers, so that the test does not keep closed dialogs alive
        const std::function<void(Dialog&)> acts[] = {
            [](Dialog& window) { window.show(); },       [](Dialog& window) { window.showShifted(); },
            [](Dialog& window) { window.hideForced(); }, [](Dialog& window) { window.hide(); },
            [](Dialog& window) { window.onBack(); },     [](Dialog& window) { window.destruct(); }};
        for (int step = 0; step < 25; ++step) {
            const std::shared_ptr<Dialog> kinds[] = {createDialog("card"), rt::make<TestPopup>("popup"),
                                                     rt::make<PersistentDialog>("prize")};
            const std::shared_ptr<Dialog> made = kinds[dice() % std::size(kinds)];
            made->show();
            windows.emplace_back(made.get());
            if (Dialog* const any = windows[dice() % windows.size()].get()) acts[dice() % std::size(acts)](*any);
            if (dice() % 10 == 0) driver.resize(dice() % 2 ? 1920 : 1080, 1500);
            if (dice() % 20 == 0) Dialog::hideAll();
            if (dice() % 20 == 0) fakeGameApi.switchScreen(dice() % 2);
            driver.run(double(dice() % 9) / 10);
        }
        fakeGameApi.playing = false;
        driver.run(4);
        for (int key = 0; key < 60 && !Dialog::createdDialogs().empty(); ++key) {
            if (Dialog* const top = Dialog::queue().empty() ? Dialog::topmostPopup() : Dialog::queue().front().get())
                top->onBack();
            driver.run(2);
        }
        expectNoDialogsLeft();
        if (HasFailure()) return;
    }
}

TEST_F(DialogTest, ExceptionInHideCallbackDoesNotBlockTheQueue) {
    const std::shared_ptr<Dialog> windows[] = {createDialog("faulty"), createDialog("sound"), rt::make<TestPopup>("faulty")};
    for (const auto& window : windows) {
        window->onHideComplete = [] { throw std::runtime_error("after it"); };
        window->show();
        driver.run(1.5);
        window->hide();
        driver.run(1);
        EXPECT_TRUE(window->isDisposed());
        expectNoDialogsLeft();
    }
}

TEST_F(DialogTest, NewDialogCanOpenWhilePreviousDialogCloses) {
    CustomPopup::getInstance().showMessage("first");
    runUntil([] { return CustomPopup::existingInstance()->isSlidingOut(); });
    CustomPopup::hideIfOpen();
    CustomPopup::getInstance().showMessage("second");
    driver.run(2);
    EXPECT_NE(driver.visibleTexts().find("second"), std::string::npos);
    driver.run(2);
    EXPECT_FALSE(CustomPopup::existingInstance());
    expectNoDialogsLeft();
}

TEST_F(DialogTest, SocialNetworkButtonSurvivesRebuildOfItsDialog) {
    Main::socNetworkButtonInstance = rt::make<SocNetworkButtonMobile>();
    const auto host = createDialog("host");
    const auto ok = host->getChild<Button>("btnShare").sharedPointer<Button>();
    host->add(std::shared_ptr<rt::Sprite>(Main::socNetworkButtonInstance));
    host->rebuildWindow();
    driver.run(0.1);
    EXPECT_FALSE(Main::socNetworkButtonInstance->isDisposed());
    ok->setLabel("late");
    EXPECT_EQ(ok->label(), "");
}

TEST_F(DialogTest, SecondMessageDialogDoesNotReplaceFirst) {
    std::string answers;
    MessageDialog::getInstance().showMessage(
        "One", "first", [&] { answers += "ok "; }, [&] { answers += "closed "; });
    MessageDialog::getInstance().showMessage(
        "Two", "second", [&] { answers += "OK"; }, [&] { answers += "Closed"; });
    driver.run(1.5);
    EXPECT_NE(driver.visibleTexts().find("first"), std::string::npos);
    driver.press("close_button");
    driver.run(2);
    EXPECT_NE(driver.visibleTexts().find("second"), std::string::npos);
    driver.press("btnShare");
    driver.run(0.2);
    Dialog::queue().front()->onBack(); // has no effect, because the player has already pressed OK
    driver.run(1);
    EXPECT_EQ(answers, "closed OK");
    expectNoDialogsLeft();
}

TEST_F(DialogTest, NoticeClosesAutomatically) {
    CustomPopup::getInstance().showMessage("No seeds");
    driver.run(2.1);
    EXPECT_FALSE(Dialog::createdDialogs().front()->isSlidingOut());
    driver.run(0.8);
    expectNoDialogsLeft();
}

TEST_F(DialogTest, RepeatedServerErrorsUpdateOneDialog) {
    for (const char* const text : {"first", "second"}) {
        ErrorDialog::errorData = rt::Value::record({{"error_message", text}});
        ErrorDialog::showError();
        driver.run(1);
    }
    EXPECT_EQ(Root3d::instance->frontLayer().childCount(), 2) << "there must be only one error dialog and its shade";
    EXPECT_NE(driver.visibleTexts().find("second"), std::string::npos);
    EXPECT_EQ(driver.visibleTexts().find("first"), std::string::npos);
}
