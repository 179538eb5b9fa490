#include "toolkit/WidgetScreen.h"

#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "level/boosters/SkelWand.h"
#include "runtime/display/MinSizeSprite.h"
#include "runtime/display/Picture.h"
#include "runtime/gpu/Renderer.h"
#include "server/NetworkChecker.h"
#include "social/SocNetworkPanelMobile.h"
#include "toolkit/ImageLoaderA.h"
#include "toolkit/NineSliceMaker.h"
#include "toolkit/TextFieldUni.h"
#include "toolkit/buttons/BaseCheckBox.h"
#include "toolkit/buttons/ButtonWithPrice.h"
#include "toolkit/containers/DialogHeader.h"
#include "toolkit/containers/MobileScroll.h"
#include "toolkit/containers/TabButton.h"
#include "toolkit/containers/VScroll.h"
#include "world/LoopbackServer.h"

#include <fstream>
#include <typeindex>

using namespace hollyfen;

namespace {

class ElementTest : public WidgetScreen {
protected:
    ~ElementTest() override {
        if (!layoutFolder.empty()) std::filesystem::remove_all(layoutFolder);
        rt::clearLayoutCache();
    }
    // Folder of the layouts that a test has written. Empty: the test has not written any layouts.
    std::string layoutFolder;
};

class LostContextTest : public WidgetScreen {
protected:
    LostContextTest() : WidgetScreen(rt::Renderer::RenderMode::Offscreen) {}
    static std::vector<std::uint32_t> stagePixels() {
        const rt::Bitmap picture = rt::stage().snapshot();
        return {picture.pixels(), picture.pixels() + picture.width() * picture.height()};
    }
};

} // namespace

TEST_F(ElementTest, EachLayoutElementCreatesMatchingWidget) {
    installAtlases({Root3dAsset::ATLAS_ICONS, Root3dAsset::POPUP_BACK});
    using Kind = rt::LayoutChild::Kind;
    const std::type_index nothing = typeid(void);
    const struct {
        Kind kind;
        const char *name, *classPath, *base, *layout;
        std::type_index expectedType;
    } cases[] = {
        {Kind::NestedLayout, "ny2015_image", "Plain", "", "MobileScrollElement", nothing},
        {Kind::Text, "count_text", "TextField", "", "", typeid(rt::BitmapText)},
        {Kind::Text, "tfPoints", "TextField", "", "", typeid(rt::BitmapText)},
        {Kind::Text, "title", "TextField", "", "", typeid(TextFieldUni)},
        {Kind::Placeholder, "avatar", "PlaceHolder", "", "", typeid(rt::MinSizeSprite)},
        {Kind::Placeholder, "sale_label", "PlaceHolder", "", "", typeid(rt::Picture)},
        {Kind::Placeholder, "backPlaceHolder", "PlaceHolder", "", "", typeid(NineSliceMaker)},
        {Kind::Placeholder, "backTopLand", "PlaceHolder", "", "", typeid(NineSliceMaker)},
        // "wheelFrontLand" becomes an empty `MinSizeSprite`, because this test does not load the atlas that contains the
        // picture.
        {Kind::Placeholder, "wheelFrontLand", "PlaceHolder", "", "", typeid(rt::MinSizeSprite)},
        {Kind::NestedLayout, "close", "assets.mobile_ui::CloseButtonMobile", "ui.clips::BaseButton",
         "assets.mobile_ui::CloseButtonMobile", typeid(Button)},
        {Kind::NestedLayout, "music", "assets.mobile_ui::BaseCheckBoxMusic", "", "ui.clips::GreenButton280", typeid(Button)},
        {Kind::NestedLayout, "header", "DialogHeaderWide", "", "DialogHeaderWide", typeid(DialogHeader)},
        {Kind::NestedLayout, "box", "ui.clips::BaseCheckBox", "ui.clips::BaseButton", "ui.clips::BaseCheckBox",
         typeid(BaseCheckBox)},
        {Kind::NestedLayout, "buy", "ui.clips::BuyButton280", "ui.clips::BaseButton", "ui.clips::BuyButton280",
         typeid(ButtonWithPrice)},
        {Kind::NestedLayout, "play", "ui.clips::GreenButton280", "ui.clips::BaseButton", "ui.clips::GreenButton280",
         typeid(ButtonAnim)},
        // For the class "SocNetworkPanel", the game inserts the login panel that all screens share. This test has no login panel,
        // so the game inserts nothing.
        {Kind::NestedLayout, "friends", "SocNetworkPanel", "", "MobileScrollElement", nothing},
        {Kind::NestedLayout, "down", "assets.mobile_ui::VScroll", "", "ListVScroll6", typeid(VScroll)},
        {Kind::NestedLayout, "across", "assets.mobile_ui::HScroll", "", "ListVScroll6", typeid(HScroll)},
        {Kind::NestedLayout, "dot", "MobileScrollElement", "", "MobileScrollElement", typeid(Container)},
        {Kind::NestedLayout, "pages", "MobileScrollH", "", "MobileScrollH", typeid(MobileScroll)},
        {Kind::NestedLayout, "tab", "ui.clips::TabButton", "", "ui.clips::TabButton", typeid(TabButton)},
        {Kind::NestedLayout, "bats", "ui.clips::HelloweenDecoration", "", "MobileScrollElement", typeid(Container)},
        {Kind::NestedLayout, "other", "Anything", "", "MobileScrollElement", typeid(Container)},
    };
    std::vector<rt::LayoutChild> children;
    for (const auto& each : cases) {
        rt::LayoutChild& child = children.emplace_back();
        child.kind = each.kind;
        child.name = each.name, child.classPath = each.classPath, child.baseClass = each.base;
        child.x = 10.7, child.y = -3.2, child.width = 60, child.height = 40;
        if (*each.layout) child.layout = rt::loadLayout(each.layout);
    }
    Main::socNetworkPanelInstance = nullptr;
    const auto holder = screen().add(rt::make<rt::Sprite>());
    const NamedChildren built = UIParser::constructChildren(*holder, children);
    int place = 0;
    for (const auto& each : cases) {
        const auto found = built.find(each.name);
        const rt::DisplayObject* const object = found == built.end() ? nullptr : found->second.get();
        EXPECT_EQ(object ? std::type_index(typeid(*object)) : nothing, each.expectedType) << each.name;
        if (!object) continue;
        EXPECT_EQ(holder->indexOf(*object), place++) << each.name;
    }
    EXPECT_EQ(built.at("tab")->position(), (rt::Point{10, -4}));
    EXPECT_EQ(static_cast<Button&>(*built.at("close")).wPadding, 40);
    EXPECT_EQ(static_cast<Button&>(*built.at("music")).hPadding, 20);
    EXPECT_EQ(static_cast<rt::Sprite&>(*built.at("bats")).childCount(), 0);
    EXPECT_DOUBLE_EQ(built.at("avatar")->width(), 60);
    // The game replaces each of these two placeholders by a panel, whose corners are 64 pixels wide and high. The placeholders
    // are only 60 x 40 pixels large, so the panels must be scaled down to this size.
    for (const char* const plate : {"backPlaceHolder", "backTopLand"}) {
        const rt::Rect place = built.at(plate)->bounds();
        EXPECT_NEAR(place.x, 10, 1) << plate;
        EXPECT_NEAR(place.right(), 70, 1) << plate;
        EXPECT_NEAR(place.bottom(), 36, 1) << plate;
    }
}

TEST_F(ElementTest, ScrollBarThumbIsNotAButton) {
    const auto bar = rt::make<VScroll>(UIParser::loadLayoutRecord("ListVScroll6"));
    const rt::DisplayObject& thumb = bar->getChild("btn");
    EXPECT_EQ(std::type_index(typeid(thumb)), typeid(Container));
}

TEST_F(ElementTest, ElementsCreatedFromSameLayoutShareTexture) {
    const auto uses = [] {
        const auto found = UIParser::activeRecords().find("ui.clips::TabButton");
        return found == UIParser::activeRecords().end() ? 0 : found->second->useCount;
    };
    const auto first = rt::make<TabButton>(UIParser::loadLayoutRecord("ui.clips::TabButton"));
    const auto second = rt::make<TabButton>(UIParser::loadLayoutRecord("ui.clips::TabButton"));
    EXPECT_EQ(first->bg->texture()->pixelStorage(), second->bg->texture()->pixelStorage());
    EXPECT_EQ(uses(), 2);
    first->setFrame("2");
    first->setFrame("no such frame");
    EXPECT_NE(first->bg->texture(), second->bg->texture())
        << "setFrame() must keep the current picture if the frame does not exist";
    first->destruct();
    first->destruct();
    EXPECT_EQ(uses(), 1);
    second->destruct();
    EXPECT_EQ(uses(), 0);
    UIParser::releaseLayout("ui.clips::TabButton");
}

TEST_F(ElementTest, TextureIsReusedUntilScaleOrLayoutChanges) {
    const auto drawing = [] {
        const auto element = rt::make<TabButton>(UIParser::loadLayoutRecord("ui.clips::TabButton"));
        // The test compares addresses. Keep the texture's storage alive, so that no other texture gets the same address.
        const std::shared_ptr<const void> storage = element->bg->texture()->pixelStorage();
        element->destruct();
        return storage;
    };
    const auto first = drawing();
    EXPECT_EQ(drawing(), first);
    Dim::DPI_Scale = 2;
    const auto larger = drawing();
    Dim::DPI_Scale = 1;
    EXPECT_NE(larger, first);
    const auto last = drawing();
    EXPECT_NE(last, larger);
    rt::clearLayoutCache();
    EXPECT_NE(drawing(), last);
}

TEST_F(ElementTest, OversizedPicturesShrinkToPowerOfTwo) {
    const struct {
        int width, height;
        const char* layout;
        double factor;
    } cases[] = {{300, 60, "Card", 252.0 / 300},
                 {420, 60, "Card", 1},
                 {1100, 60, "Card", 1008.0 / 1100},
                 {2100, 60, "Card", 0.48},
                 {3000, 60, "Card", 1},
                 {60, 60, "Card", 1},
                 {60, 300, "Card", 0.84},
                 {300, 60, "ui.clips::btnSettings", 1},
                 {300, 60, "arrow_buster", 1}};
    for (const auto& each : cases)
        EXPECT_DOUBLE_EQ(UIParser::fitToPow2(each.width, each.height, each.layout), each.factor)
            << "wrong scale for a picture of " << each.width << " x " << each.height;
}

TEST_F(ElementTest, AllPicturesOfATallElementFitIntoOneTexture) {
    layoutFolder = driver.options.storageFolder + "-layouts";
    std::filesystem::create_directories(layoutFolder);
    std::ofstream file(layoutFolder + "/Tall.svg");
    file
        << R"(<svg xmlns="http://www.w3.org/2000/svg" xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape" viewBox="0 0 100 700">)";
    for (int i = 0; i < 5; ++i)
        file << R"(<g inkscape:groupmode="layer")" << (i ? R"( display="none")" : "")
             << R"(><rect width="100" height="700" fill="#f0301c"/></g>)";
    file << "</svg>";
    file.close();
    rt::setLayoutFolder(layoutFolder);
    const auto tall = rt::make<Container>(UIParser::loadLayoutRecord("Tall"));
    for (const char* const frame : {"1", "2", "3", "4", "5"}) {
        tall->setFrame(frame);
        const rt::Rect pixels = tall->bg->texture()->pixelArea();
        EXPECT_LE(pixels.bottom(), 2048) << "frame " << frame << " must be inside the texture";
        EXPECT_GT(pixels.height, 300) << "frame " << frame << " must not be shrunk too much";
        EXPECT_NEAR(tall->height(), 700, 3) << "frame " << frame << " must keep its size on the screen";
        EXPECT_GE(pixels.width * 7, pixels.height) << "the picture's right edge must not be cut off";
    }
    tall->destruct();
    rt::setLayoutFolder(std::filesystem::read_symlink("/proc/self/exe").parent_path() / "layouts");
}

TEST_F(LostContextTest, ScreenIsUnchangedDespiteGraphicsContextLoss) {
    installAtlases({Root3dAsset::ATLAS_ICONS, Root3dAsset::POPUP_BACK, Root3dAsset::ATLAS_BOOSTER_PICK_NEW});
    rt::Bitmap face(40, 40);
    face.fill(0x2ec4d4);
    LoopbackServer server([&](const std::string&) { return LoopbackServer::createResponse("200 OK", face.png()); });
    NetworkChecker::getInstance().setPingUrl(server.url("/ping"));
    runUntil([] { return NetworkChecker::isOnline(); });

    const auto header = screen().add(rt::make<DialogHeader>(UIParser::loadLayoutRecord("DialogHeader")));
    header->setLabel("Seeds");
    const auto picture = screen().add(rt::make<rt::Picture>(Root3dAsset::getAtlas(Root3dAsset::POPUP_BACK)->find("sale_label")));
    picture->setPosition(0, 200);
    const auto wand = screen().add(rt::make<SkelWand>());
    wand->setPosition(300, 500);
    wand->playState(SkelObject::SHOW);
    const auto holder = screen().add(rt::make<rt::Sprite>());
    holder->setPosition(0, 500);
    holder->add(rt::make<rt::Quad>(80, 80));
    ImageLoaderA::loadAva(server.url("/face"), *holder);
    driver.run(5); // wait until the message about the internet connection has disappeared

    stagePixels(); // draw once before the comparison, because texts choose their resolution when they are first drawn
    const auto before = stagePixels();
    EXPECT_GT(std::set(before.begin(), before.end()).size(), 1000u);
    rt::app().recreateGraphicsContext();
    rt::app().runUntilIdle();
    driver.run(0.1);
    EXPECT_TRUE(stagePixels() == before);
}

using DisplayTreeRoot = WidgetScreen;

TEST_F(DisplayTreeRoot, PutsNewChildrenIntoInnerContainer) {
    const auto quad = rt::make<rt::Quad>(1, 1);
    rt::Sprite& root = *Root3d::instance;
    root.addAt(quad, 0);
    EXPECT_EQ(screen().childAt(0), quad.get());
    root.removeChild(*quad);
    EXPECT_EQ(quad->parent(), nullptr);
}
