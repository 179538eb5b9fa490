#include "toolkit/WidgetScreen.h"

#include "toolkit/buttons/Button.h"
#include "toolkit/containers/MobileScroll.h"
#include "toolkit/containers/VScroll.h"

#include <algorithm>

using namespace hollyfen;

namespace {

class ListTest : public WidgetScreen {
protected:
    ListTest() {
        // Load simple scroll bars from the tests' own layouts. UIParser keeps them when the layout folder is changed back.
        rt::setLayoutFolder(PROJECT_FOLDER + "/tests/fixtures/layouts");
        for (const char* const bar : {"HScroll", "VScroll"}) UIParser::loadLayoutRecord(bar);
        rt::setLayoutFolder(std::filesystem::read_symlink("/proc/self/exe").parent_path() / "layouts");
    }
    rt::Sprite& createViewport(double width, double height) {
        if (viewport) viewport->dispose();
        viewport = screen().add(rt::make<rt::Sprite>());
        viewport->add(rt::make<rt::Quad>(width, height))->setAlpha(0);
        return *viewport;
    }
    rt::Sprite& createItems(int count, double width, double height) {
        holder = rt::make<rt::Sprite>();
        for (int i = 0; i < count; ++i) holder->add(rt::make<Container>())->add(rt::make<rt::Quad>(width, height));
        return *holder;
    }
    template <class List>
    std::shared_ptr<List> createList(const char* layout) {
        return screen().add(rt::make<List>(UIParser::loadLayoutRecord(layout)));
    }
    int shownItemCount() const {
        return int(std::ranges::count_if(holder->childList(), [](const auto& item) { return item->isVisible(); }));
    }
    void dragBy(double x, double y) { // distance in interface units
        const double unit = Root3d::instance->scaleX();
        const rt::Point start = viewport->toGlobal({150, 100});
        driver.swipe(start, start + rt::Point{x * unit, y * unit}, 0.1);
        driver.run(1);
    }

    rt::SpritePtr viewport, holder;
};

} // namespace

TEST_F(ListTest, GridHoldsAnyNumberOfItems) {
    const struct {
        bool upright;
        int count;
        double width, height, scrollMax;
        int shown;
    } cases[] = {
        // In the last case, each item is larger than the visible area.
        {false, 0, 100, 100, 0, 0}, {false, 1, 100, 100, 0, 1},     {false, 6, 100, 100, 0, 6}, {false, 10, 100, 100, 2, 6},
        {true, 10, 150, 100, 3, 4}, {true, 1000, 100, 100, 332, 6}, {false, 5, 700, 450, 4, 2},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(fmt::format("{} items of {} x {}", each.count, each.width, each.height));
        const auto bar = each.upright ? createList<VScroll>("VScroll") : createList<HScroll>("HScroll");
        bar->setContent(createViewport(300, 200), createItems(each.count, each.width, each.height));
        bar->scrollTo(0);
        EXPECT_EQ(bar->scrollMax, each.scrollMax);
        EXPECT_EQ(shownItemCount(), each.shown);
        EXPECT_EQ(bar->bg->isVisible(), each.scrollMax > 0);
        bar->scrollTo(5000);
        EXPECT_EQ(bar->scrollPos(), each.scrollMax);
        bar->destruct();
        EXPECT_FALSE(holder->isDisposed()) << "a list must not dispose its items";
    }
}

TEST_F(ListTest, ListKeepsScrollingInDragDirectionAfterRelease) {
    const auto bar = createList<HScroll>("HScroll");
    bar->setContent(createViewport(300, 200), createItems(20, 100, 100));
    bar->scrollTo(0);
    dragBy(-130, 0);
    EXPECT_DOUBLE_EQ(bar->scrollPos(), 2);
    dragBy(40, 0);
    EXPECT_DOUBLE_EQ(bar->scrollPos(), 1);
    dragBy(0, 80);
    EXPECT_DOUBLE_EQ(bar->scrollPos(), 1) << "a horizontal list must not scroll if it is dragged vertically";
    dragBy(5000, 0);
    EXPECT_DOUBLE_EQ(bar->scrollPos(), 0);
    dragBy(-8, 0);
    EXPECT_DOUBLE_EQ(bar->scrollPos(), 1) << "a short drag must be enough to scroll by one column";

    driver.hold(viewport->toGlobal({150, 100}));
    dragTo(viewport->toGlobal({57, 100}));
    dragTo(viewport->toGlobal({60, 100}));
    driver.release(viewport->toGlobal({60, 100}));
    driver.run(1);
    EXPECT_DOUBLE_EQ(bar->scrollPos(), 2) << "a tiny movement back at the end of the drag must be ignored";
}

TEST_F(ListTest, ScrollingDoesNotPressButtons) {
    const auto bar = createList<HScroll>("HScroll");
    int presses = 0;
    for (const rt::DisplayObjectPtr& item : createItems(20, 100, 200).childList()) {
        const auto button = static_cast<Container&>(*item).add(rt::make<Button>());
        button->add(rt::make<rt::Quad>(100, 200));
        button->on(Button::TRIGGERED, button.get(), [&presses] { ++presses; });
    }
    bar->setContent(createViewport(300, 200), *holder);
    bar->scrollTo(0);
    dragBy(20, 0);
    EXPECT_EQ(presses, 0) << "a drag must not press a button, even if the list cannot scroll further";
    dragBy(-20, 0);
    dragBy(-130, 0);
    EXPECT_EQ(presses, 0);
    const double position = bar->scrollPos();
    dragBy(0, 0);
    EXPECT_EQ(presses, 1);
    dragBy(-8, 0);
    EXPECT_EQ(presses, 2) << "a tap must press the button even if the finger moves slightly";
    EXPECT_DOUBLE_EQ(bar->scrollPos(), position);
}

TEST_F(ListTest, TappingAPageDotScrollsTheList) {
    for (const auto& [count, dots] : {std::pair{0, 0}, {1, 0}, {3, 0}, {4, 2}, {5, 3}, {6, 4}, {9, 5}, {1000, 5}}) {
        SCOPED_TRACE(fmt::format("{} items", count));
        const auto paged = createList<MobileScroll>("MobileScrollH");
        paged->setPosition(0, 300);
        paged->setContent(createViewport(300, 100), createItems(count, 100, 100));
        paged->scrollTo(0);
        EXPECT_EQ(std::ranges::count_if(paged->childList(),
                                        [&](const auto& dot) { return dot->isVisible() && dot.get() != paged->bg.get(); }),
                  dots);
        EXPECT_EQ(paged->scrollMax, std::max(0, count - 3));
        EXPECT_EQ(holder->x(), 0);
        paged->destruct();
    }
    const auto paged = createList<MobileScroll>("MobileScrollH");
    paged->setPosition(0, 300);
    paged->setContent(createViewport(300, 100), createItems(6, 100, 100));
    paged->scrollTo(0);
    driver.press("shape_4");
    driver.run(1);
    EXPECT_EQ(paged->scrollPos(), 2);
    EXPECT_EQ(paged->getChild<Container>("shape_4").frame(), "2");
    EXPECT_EQ(paged->getChild<Container>("shape_2").frame(), "1");
}

TEST_F(ListTest, GridShowsOnePageDotForEachScrollPosition) {
    const auto paged = createList<MobileScroll>("MobileScrollH");
    paged->setPosition(0, 300);
    paged->setContent(createViewport(200, 200), createItems(8, 100, 100));
    paged->scrollTo(0);
    EXPECT_FALSE(driver.find("shape_1") || driver.find("shape_5"));
    for (const auto& [dot, position] : {std::pair{"shape_4", 2}, {"shape_3", 1}, {"shape_2", 0}}) {
        driver.press(dot);
        driver.run(1);
        EXPECT_EQ(paged->scrollPos(), position);
    }
}

TEST_F(ListTest, PageDotIsHighlightedEvenIfItIsTheOnlyDot) {
    // Three of the four items are visible at once, so the list has two scroll positions. It needs two page dots, and always uses
    // "shape_3" and "shape_4" for them. The layout in this test has no "shape_4", so the list shows a single dot.
    std::vector<rt::LayoutChild> dots(3);
    for (std::size_t i = 0; i < dots.size(); ++i) {
        dots[i].name = "shape_" + std::to_string(i + 1);
        dots[i].classPath = "MobileScrollElement";
        dots[i].layout = rt::loadLayout("MobileScrollElement");
    }
    const auto record = std::make_shared<LayoutRecord>();
    record->children = &dots;
    const auto paged = screen().add(rt::make<MobileScroll>(record));
    paged->setContent(createViewport(300, 100), createItems(4, 100, 100));
    paged->scrollTo(1);
    const auto& dot = paged->getChild<Container>("shape_3");
    EXPECT_DOUBLE_EQ(dot.scaleX(), 1);
    EXPECT_EQ(dot.frame(), "2");
}
