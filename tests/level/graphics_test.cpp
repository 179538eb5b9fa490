#include "play/GameTest.h"
#include "play/PlayedLevel.h"

#include <GLES3/gl3.h>
#include <dlfcn.h>

using namespace hollyfen;

static bool simulatesGraphicsCard = false;

// Replaces OpenGL's glGetString(). If `simulatesGraphicsCard` is true, the game uses its drawing code for graphics cards,
// although the test uses software rendering.
const GLubyte* glGetString(GLenum what) {
    static const auto ask = reinterpret_cast<decltype(&glGetString)>(dlsym(RTLD_NEXT, "glGetString"));
    return simulatesGraphicsCard && what == GL_RENDERER ? reinterpret_cast<const GLubyte*>("A card") : ask(what);
}

TEST_F(GameTest, LevelLooksTheSameWithSoftwareRendering) {
    driver.options.renderMode = rt::Renderer::RenderMode::Offscreen;
    driver.options.width = 540, driver.options.height = 960;
    start();
    openLevelOnScreen(driver, fixtureLevel("everything"));
    const LevelPlayer player;
    for (int tenth = 0; tenth < 100 && !player.isOpen(); ++tenth) driver.run(0.1);
    ASSERT_TRUE(player.makeGoodMove());
    driver.run(0.5); // after this time, many pieces are bursting, flying and falling
    // When a text has stopped moving, the next frame aligns it to whole pixels. So draw an extra frame first. Otherwise, the two
    // compared frames would differ.
    rt::stage().snapshot();
    const rt::Bitmap software = rt::stage().snapshot();
    EXPECT_GT(rt::renderer().frameStatistics().quads, 250);
    EXPECT_GT(rt::renderer().frameStatistics().filters, 5);

    simulatesGraphicsCard = true;
    rt::app().recreateGraphicsContext();
    const rt::Bitmap card = rt::stage().snapshot();
    int different = 0;
    for (int i = 0; i < card.width() * card.height(); ++i)
        for (const int shift : {0, 8, 16}) {
            const auto part = [&](const rt::Bitmap& picture) { return int(picture.pixels()[i] >> shift & 0xff); };
            different += std::abs(part(card) - part(software)) > 1;
        }
    EXPECT_EQ(different, 0);
}
