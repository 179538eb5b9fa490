#include "runtime/anim/Time.h"
#include "runtime/data/Log.h"
#include "runtime/data/Random.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Stage.h"
#include "runtime/gpu/Renderer.h"

#include <GLES3/gl3.h>
#include <dlfcn.h>
#include <gtest/gtest.h>

using namespace rt;

static bool simulatesNvidiaDriver = false;

// Replaces OpenGL's glGetString(). If `simulatesNvidiaDriver` is true, reports a graphics driver by NVIDIA. The game expects that
// such a driver may lose the contents of textures.
const GLubyte* glGetString(GLenum what) {
    static const auto ask = reinterpret_cast<decltype(&glGetString)>(dlsym(RTLD_NEXT, "glGetString"));
    return simulatesNvidiaDriver && what == GL_VENDOR ? reinterpret_cast<const GLubyte*>("NVIDIA Corporation") : ask(what);
}

namespace {

constexpr int width = 320, height = 240;

class Rendering : public testing::Test {
protected:
    void SetUp() override {
        // Stop the wall clock, so that the renderer does not redraw everything once a second during a test.
        steps::makeWallClockFollowGameTime(true);
        ASSERT_TRUE(startRenderer(Renderer::RenderMode::Offscreen));
        stage().resize(width, height);
        stage().setBackgroundColor(0x804020);
    }
    void TearDown() override {
        stage().clear();
        stopRenderer();
    }

    static Bitmap drawStage() {
        renderer().draw(stage());
        return renderer().readPixels();
    }
    static Color pixelColor(const Bitmap& picture, int x, int y) { return picture.pixels()[y * picture.width() + x] & 0xffffff; }
    static TexturePtr createTexture(int w, int h, Color color, double alpha = 1) {
        Bitmap bitmap(w, h);
        bitmap.fill(color, alpha);
        const TexturePtr texture = Texture::fromBitmap(bitmap);
        texture->onRestore([bitmap](const Texture& again) { again.upload(bitmap); });
        return texture;
    }
    template <class T>
    static std::shared_ptr<T> show(std::shared_ptr<T> object, double x = 0, double y = 0) {
        object->setPosition(x, y);
        return stage().content().add(object);
    }
};

void expectColor(Color seen, Color wanted, const std::string& what) {
    for (int shift : {0, 8, 16})
        EXPECT_NEAR(int(seen >> shift & 0xff), int(wanted >> shift & 0xff), 2)
            << what << fmt::format(": {:06x}, not {:06x}", seen, wanted);
}

TEST_F(Rendering, MixesColoursByBlendMode) {
    struct Case {
        Blend blend;
        Color wanted; // result of drawing 0x40c000 at half alpha on 0x804020
    };
    const Case cases[] = {{Blend::Normal, 0x608010}, {Blend::None, 0x206000},     {Blend::Add, 0xa0a020},
                          {Blend::Screen, 0x908820}, {Blend::Multiply, 0x503810}, {Blend::Erase, 0x402010}};
    const TexturePtr green = createTexture(10, 10, 0x40c000, 0.5);
    for (int i = 0; i < int(std::size(cases)); ++i) show(make<Picture>(green), i * 20)->setBlend(cases[i].blend);
    const Bitmap picture = drawStage();
    for (int i = 0; i < int(std::size(cases)); ++i)
        expectColor(pixelColor(picture, i * 20 + 5, 5), cases[i].wanted, "blend " + std::to_string(i));
}

TEST_F(Rendering, ClipsToUprightAndRotatedRectangles) {
    const auto upright = show(make<Sprite>(), 20, 20), turned = show(make<Sprite>(), 200, 20);
    turned->setRotation(0.785398);
    for (const auto& window : {upright, turned}) {
        window->setClip(Rect{0, 0, 40, 40});
        window->add(make<Quad>(200, 200, 0x00ff00))->setPosition(-50, -50);
        window->add(make<Quad>(10, 10, 0x0000ff))->setPosition(15, 15);
    }
    const Bitmap picture = drawStage();
    struct Case {
        int x, y;
        Color wanted;
    };
    for (const Case& c : {Case{21, 21, 0x00ff00},
                          {59, 59, 0x00ff00},
                          {61, 40, 0x804020},
                          {19, 40, 0x804020},
                          {40, 40, 0x0000ff}, //
                          {200, 24, 0x00ff00},
                          {200, 48, 0x0000ff},
                          {200, 74, 0x00ff00},
                          {185, 24, 0x804020},
                          {200, 80, 0x804020}})
        expectColor(pixelColor(picture, c.x, c.y), c.wanted, fmt::format("at {}, {}", c.x, c.y));

    // A small quad inside a large clip rectangle must keep its size.
    turned->disposeChildren();
    const auto small = turned->add(make<Quad>(10, 10, 0x00ff00));
    small->setPosition(20, 20);
    small->setRotation(-0.785398);
    const Bitmap alone = drawStage();
    expectColor(pixelColor(alone, 205, 53), 0x00ff00, "the small quad");
    expectColor(pixelColor(alone, 205, 44), 0x804020, "above the small quad");
    expectColor(pixelColor(alone, 195, 53), 0x804020, "beside the small quad");
}

TEST_F(Rendering, FiltersAndMasksApplyToWholeGroup) {
    const auto row = [](double x, FilterPtr filter) {
        const auto group = show(make<Sprite>(), x, 10);
        group->setFilter(std::move(filter));
        group->add(make<Quad>(40, 40, 0xff0000));
        group->add(make<Quad>(20, 40, 0x00ff00));
    };
    Bitmap veil(2, 1);
    veil.fillRect({0, 0, 1, 1}, 0, 0.5);
    row(0, Filter::saturation(-1));
    row(50, Filter::tint(0x0000ff));
    row(100, Filter::masked(Texture::region(Texture::fromBitmap(veil), {0, 0, 1, 1}))); // a half-transparent mask
    const auto framed = show(make<Sprite>(), 150, 10), window = framed->add(make<Sprite>());
    framed->setFilter(Filter::masked(createTexture(1, 1, 0)));
    window->setClip(Rect{0, 0, 20, 40});
    window->add(make<Quad>(40, 40, 0xff0000));
    const Bitmap picture = drawStage();
    expectColor(pixelColor(picture, 10, 20), 0xb6b6b6, "green without saturation");
    expectColor(pixelColor(picture, 30, 20), 0x363636, "red without saturation");
    expectColor(pixelColor(picture, 60, 20), 0x0000b6, "green with a blue tint");
    expectColor(pixelColor(picture, 110, 20), 0x40a010, "half-transparent green that covers red");
    expectColor(pixelColor(picture, 130, 20), 0xc02010, "half-transparent red");
    expectColor(pixelColor(picture, 160, 20), 0xff0000, "masked group, inside its clip rectangle");
    expectColor(pixelColor(picture, 180, 20), 0x804020, "masked group, outside its clip rectangle");
    EXPECT_EQ(renderer().frameStatistics().filters, 4);
}

TEST_F(Rendering, BatchesDrawCallsAndSkipsHiddenObjects) {
    for (int i = 0; i < 48; ++i) show(make<Picture>(createTexture(4, 4, 0x101010u * unsigned(i % 16))), i * 5);
    show(make<Quad>(50, 50))->setAlpha(0);
    show(make<Quad>(50, 50))->setVisible(false);
    show(make<Quad>(50, 50), -60);
    // The rows of this list lie completely inside the clip rectangle, so they must not need another draw call.
    const auto list = show(make<Sprite>(), 0, 100);
    list->setClip(Rect{0, 0, 100, 100});
    for (int i = 0; i < 5; ++i) list->add(make<Quad>(100, 20))->setY(i * 20);
    list->childAt(2)->setBlend(Blend::Add); // a quad with additive blending must not need another draw call either
    drawStage();
    EXPECT_EQ(renderer().frameStatistics().quads, 53);
    EXPECT_EQ(renderer().frameStatistics().drawCalls, 4) << "each draw call must use up to sixteen textures";

    show(make<Picture>(createTexture(width, height, 0x123456))); // covers all other objects, so the renderer must skip them
    expectColor(pixelColor(drawStage(), 2, 2), 0x123456, "the picture that covers the screen");
    EXPECT_EQ(renderer().frameStatistics().drawCalls, 1);
}

TEST_F(Rendering, BatchedPicturesKeepTheirTextures) {
    const TexturePtr textures[] = {createTexture(4, 4, 0xff0000), createTexture(4, 4, 0x00ff00), createTexture(4, 4, 0x0000ff)};
    for (int i = 0; i < 6; ++i) show(make<Picture>(textures[i % 3]), i % 3 * 10);
    const Bitmap picture = drawStage();
    EXPECT_EQ(renderer().frameStatistics().drawCalls, 1);
    for (int i = 0; i < 3; ++i)
        expectColor(pixelColor(picture, i * 10 + 2, 2), 0xff0000u >> 8 * i, "picture " + std::to_string(i));
}

TEST_F(Rendering, OnlyOpaqueObjectsHideObjectsBehindThem) {
    show(make<Quad>(20, 20, 0x00ff00));
    const TexturePtr solid = createTexture(width, height, 0x123456);
    Bitmap pierced(width, height);
    pierced.fill(0x123456);
    pierced.writePixels(0, 0, 20, 20, std::vector<std::uint32_t>(400));
    const auto window = make<Sprite>();
    window->setClip(Rect{20, 0, width - 20, height});
    window->add(make<Picture>(solid));
    const auto veil = make<Picture>(solid);
    veil->setAlpha(0.5);
    struct Case {
        const char* what;
        DisplayObjectPtr cover;
        Color wanted;
    };
    for (const Case& c : {Case{"a picture with a hole", make<Picture>(Texture::fromBitmap(pierced)), 0x00ff00},
                          {"a picture whose clip rectangle does not cover the quad", window, 0x00ff00},
                          {"a half-transparent picture", veil, 0x09992b}}) {
        show(c.cover);
        expectColor(pixelColor(drawStage(), 10, 10), c.wanted, c.what);
        c.cover->dispose();
    }
}

TEST_F(Rendering, GroupCachedAsTextureLooksUnchanged) {
    show(make<Picture>(createTexture(width, height, 0x00ff00))); // a background that the group covers only partly
    const auto group = show(make<Sprite>());
    group->add(make<Picture>(createTexture(260, 160, 0xff0000)))->setY(40);
    group->add(make<Picture>(createTexture(200, 40, 0x0000ff)));
    struct Case {
        double x, y, scale, alpha;
    };
    for (const Case& c :
         {Case{20, 10, 1, 1}, {20.3, 10.6, 1, 1}, {20.3, 10.6, 0.9, 1}, {-40.4, -5.8, 1.2, 1}, {20.3, 10.6, 1, 0.5}}) {
        group->setPosition(c.x, c.y);
        group->setScale(c.scale);
        group->setAlpha(c.alpha);
        group->cacheAsTexture(false);
        const Bitmap before = drawStage();
        group->cacheAsTexture();
        drawStage(); // draws an extra frame, because the group's texture is sharp only if the group has not moved since the last
                     // frame
        const Bitmap frozen = drawStage();
        EXPECT_TRUE(std::equal(before.pixels(), before.pixels() + width * height, frozen.pixels()))
            << fmt::format("at {}, {}, scale {}, alpha {}", c.x, c.y, c.scale, c.alpha);
    }
}

TEST_F(Rendering, FrameIsRestoredAfterTexturesAreLost) {
    const auto frozen = show(make<Sprite>(), 30, 30);
    frozen->setScale(1.5);
    frozen->setRotation(0.3);
    for (int i = 0; i < 3; ++i)
        frozen->add(make<Picture>(createTexture(40, 40, 0xff0000u >> (8 * i), 0.7)))->setPosition(i * 15, i * 10);
    frozen->cacheAsTexture();
    const auto canvas = Texture::renderTarget(50, 50, 2);
    const auto stamp = make<Quad>(20, 20, 0x00ffff);
    const auto stamps = [stamp](const Texture& target) {
        paintInto(target, *stamp, {1, 0, 0, 1, 5, 5});
        paintOver(target, *stamp, {1, 0, 0, 1, 20, 20});
    };
    stamps(*canvas);
    canvas->onRestore(stamps);
    show(make<Picture>(canvas), 200, 30);
    show(make<Picture>(Texture::fromColor(30, 30, 0xff00ff, 0.5)), 200, 100)->setFilter(Filter::masked(createTexture(8, 8, 0)));
    const Bitmap before = drawStage();
    expectColor(pixelColor(before, 208, 38), 0x00ffff, "the first quad in the texture");
    expectColor(pixelColor(before, 238, 68), 0x00ffff, "the second quad in the texture");
    expectColor(pixelColor(before, 238, 38), 0x804020, "beside the two quads");

    frozen->childAt(0)->setX(200); // must have no visible effect, because the frozen group is drawn from its texture
    const Bitmap still = drawStage();
    EXPECT_TRUE(std::equal(before.pixels(), before.pixels() + width * height, still.pixels()));
    frozen->setScale(2);
    expectColor(pixelColor(drawStage(), 36, 40), 0xd9130a, "slightly enlarged group, which keeps its texture in the first frame");
    expectColor(pixelColor(drawStage(), 36, 40), 0x804020,
                "slightly enlarged group, whose texture is drawn again in the second frame");
    frozen->setScale(4);
    expectColor(pixelColor(drawStage(), 36, 40), 0x804020, "much enlarged group, whose texture is drawn again immediately");
    frozen->setScale(1.5);
    frozen->childAt(0)->setX(0);
    drawStage();

    simulatesNvidiaDriver = true;
    renderer().recreateGraphicsContext();
    const Bitmap after = drawStage();
    EXPECT_TRUE(std::equal(before.pixels(), before.pixels() + width * height, after.pixels()));

    for (GLuint target = 1; target < 100; ++target) {
        if (!glIsFramebuffer(target)) continue;
        glBindFramebuffer(GL_FRAMEBUFFER, target);
        glClear(GL_COLOR_BUFFER_BIT);
    }
    EXPECT_FALSE(renderer().drawIfChanged(stage()));
    setWallClock(wallClock() + 1);
    EXPECT_TRUE(renderer().drawIfChanged(stage()));
    const Bitmap again = renderer().readPixels();
    EXPECT_TRUE(std::equal(before.pixels(), before.pixels() + width * height, again.pixels()));
    simulatesNvidiaDriver = false;
}

TEST_F(Rendering, TrimmedAtlasRegionsKeepOriginalSize) {
    const Atlas atlas(
        "pieces", createTexture(64, 64, 0x00ff00),
        "<atlas><region name='a/2' x='0' y='0' width='10' height='10' frameX='-20' frameY='-5' frameWidth='40' frameHeight='30'/>"
        "<region name='a/1' x='0' y='0' width='8' height='8'/></atlas>");
    ASSERT_EQ(atlas.findAll("a/").size(), 2u);
    EXPECT_EQ(atlas.findAll("a/")[0]->width(), 8);
    std::string logged;
    log::setSink([&](log::LogLevel, const std::string& line) { logged += line; });
    EXPECT_EQ(atlas.find("b"), nullptr);
    log::setSink({});
    EXPECT_NE(logged.find("pieces"), logged.npos);

    const auto piece = show(make<Picture>(atlas.find("a/2")));
    EXPECT_EQ(piece->width(), 40);
    piece->setWidth(80);
    const Bitmap picture = drawStage();
    expectColor(pixelColor(picture, 45, 10), 0x00ff00, "the region");
    expectColor(pixelColor(picture, 38, 10), 0x804020, "the trimmed part on the left");
    expectColor(pixelColor(picture, 62, 10), 0x804020, "the trimmed part on the right");
}

TEST_F(Rendering, ReadsCompressedAndRejectsDamagedTextures) {
    // An ASTC file with 6 x 4 pixels: a header, then two blocks of 4 x 4 pixels. Each block has only one colour.
    std::string file("\x13\xab\xa1\x5c\x04\x04\x01\x06\0\0\x04\0\0\x01\0\0", 16);
    for (const char* color : {"\0\0\x80\x80\0\0\xff\xff", "\xff\xff\x80\x80\0\0\xff\xff"})
        file.append("\xfc\xfd\xff\xff\xff\xff\xff\xff", 8).append(color, 8);
    const TexturePtr texture = Texture::fromAstc(file, 0.5);
    ASSERT_TRUE(texture);
    EXPECT_EQ(texture->width(), 12);
    show(make<Picture>(texture));
    const Bitmap picture = drawStage();
    expectColor(pixelColor(picture, 2, 2), 0x008000, "the first block");
    expectColor(pixelColor(picture, 11, 2), 0xff8000, "the second block");
    log::setSink([](log::LogLevel, const std::string&) {});
    EXPECT_EQ(Texture::fromAstc(std::string_view(file).substr(0, file.size() - 1)), nullptr);
    EXPECT_EQ(Texture::fromAstc("PNG"), nullptr);
    log::setSink({});
}

} // namespace

TEST_F(Rendering, UnchangedFrameIsNotRedrawn) {
    const TexturePtr texture = createTexture(20, 20, 0xff0000), target = Texture::renderTarget(20, 20, 1);
    const auto picture = show(make<Picture>(texture));
    show(make<Picture>(target), 100, 0);
    Bitmap green(20, 20);
    green.fill(0x00ff00);
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"the first frame", [] {}},
        {"a new position", [&] { picture->setX(30.5); }},
        {"a new rotation", [&] { picture->setRotation(1); }},
        {"a new alpha value", [&] { picture->setAlpha(0.5); }},
        {"new pixels in a texture", [&] { texture->upload(green); }},
        {"a drawing into a texture", [&] { paintInto(*target, *picture); }},
        {"a new background colour", [] { stage().setBackgroundColor(0x102030); }},
        {"a new size of the stage", [] { stage().resize(width, height + 1); }},
        {"a lost graphics context", [] { renderer().recreateGraphicsContext(); }}};
    for (const auto& [name, change] : changes) {
        change();
        EXPECT_TRUE(renderer().drawIfChanged(stage())) << name << " must be drawn";
        EXPECT_FALSE(renderer().drawIfChanged(stage())) << name << " must be drawn only once";
        const std::string patched = renderer().readPixels().png();
        EXPECT_TRUE(patched == drawStage().png()) << name << " must leave no pixels of the previous frame";
    }
    const std::string last = renderer().readPixels().png();
    stage().setVisible(false);
    stage().resize(height, width);
    EXPECT_TRUE(last == drawStage().png()) << "while the stage is hidden, the last frame must stay";
}

TEST_F(Rendering, PartialRedrawLooksLikeFullRedraw) {
    Random chance(5);
    const TexturePtr ground = createTexture(width, height, 0x305070),
                     kinds[] = {createTexture(24, 18, 0xff8000, 0.6), createTexture(40, 9, 0x20c0ff)};
    const auto anywhere = [&](DisplayObject& object) {
        object.setPosition(chance.fraction() * width, chance.fraction() * height);
    };
    const auto backdrop = show(make<Picture>(ground));
    const auto crowd = stage().content().add(make<Sprite>());
    const auto join = [&] {
        // Add a group of two pictures. The renderer needs an intermediate texture to mask a group, but not to mask a single
        // picture, and this test must cover such textures.
        const auto one = crowd->add(make<Sprite>());
        for (const TexturePtr& kind : kinds) one->add(make<Picture>(kind));
        if (chance.integerBelow(4) == 0) one->setFilter(Filter::masked(kinds[0]));
        if (chance.integerBelow(4) == 0) one->setClip(Rect{5, 2, 20, 12});
        if (chance.integerBelow(4) == 0) one->setBlend(Blend::Add);
        anywhere(*one);
    };
    for (int i = 0; i < 30; ++i) join();
    renderer().draw(stage());
    for (int frame = 0; frame < 60; ++frame) {
        const auto any = [&] { return crowd->childAt(chance.integerBelow(crowd->childCount())); };
        for (int i = 0; i < 3; ++i) any()->setX(any()->x() + chance.fraction() * 3);
        any()->setRotation(chance.fraction());
        any()->setAlpha(chance.fraction());
        if (frame % 3 == 0) crowd->setIndexOf(*any(), chance.integerBelow(crowd->childCount()));
        if (frame % 4 == 0) any()->removeAndDispose();
        if (frame % 5 == 0) join();
        if (frame % 20 == 0) kinds[1]->upload(Bitmap(40, 9));
        if (frame == 30) backdrop->setVisible(false);
        EXPECT_TRUE(renderer().drawIfChanged(stage()));
        const std::string patched = renderer().readPixels().png();
        ASSERT_TRUE(patched == drawStage().png()) << "frame " << frame;
    }
}
