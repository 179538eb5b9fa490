#include "PackProject.h"
#include "Project.h"
#include "Workshop.h"
#include "runtime/data/Json.h"
#include "runtime/data/Xml.h"
#include "runtime/data/Zip.h"
#include "runtime/gpu/Astc.h"
#include "runtime/gpu/Texture.h"

#include <cmath>
#include <fmt/format.h>
#include <gtest/gtest.h>
#include <unistd.h>

using namespace assetc;

namespace {

// Creates a small project with its own art, and reads the files that assetc creates from this art.
class AssetPacking : public testing::Test {
protected:
    AssetPacking() : folder_(scratchPath("assetc_test")) {
        writeSvg("art/missing.svg", 8, 8, "<rect width='8' height='8'/>");
        write("data/servers.json", R"({"version": "2", "update": "elsewhere", "internet_static": ""})");
    }
    ~AssetPacking() override { fs::remove_all(folder_); }

    void write(const std::string& path, const std::string& text) { writeFile(folder_ / path, text); }
    void writeSvg(const std::string& path, int width, int height, const std::string& shapes) {
        write(path,
              fmt::format(
                  "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='{}' height='{}'>\n"
                  "{}</svg>",
                  width, height, shapes));
    }
    void pack() { packProject(folder_, folder_ / "bin", folder_ / "work"); }

    // Returns the content of the file `path` in this archive. `device` is the kind of device, such as "AND_HD".
    std::string readPackedFile(const std::string& device, const std::string& archive, const std::string& path) {
        const auto entries = rt::zip::read(readFile(hostFolder(device) / (archive + ".zip")));
        for (const auto& entry : entries.value())
            if (entry.name == path) return entry.data;
        ADD_FAILURE() << "the archive " << archive << " for " << device << " does not contain " << path;
        return {};
    }
    rt::AtlasPtr loadAtlas(const std::string& device, const std::string& name, const std::string& set, double scale) {
        const std::string path = "android/" + set + "/" + name;
        return std::make_shared<rt::Atlas>(name, rt::Texture::fromAstc(readPackedFile(device, name, path + ".astc"), scale),
                                           readPackedFile(device, name, path + ".xml"));
    }

    // Returns the version of each archive by its file name. The value for the key "" is the version of the whole list.
    std::map<std::string, std::string> archiveVersions(const std::string& device) {
        const auto list = rt::xml::parse(readFile(hostFolder(device) / "version.xml"));
        const rt::xml::Element& version = *list->child("version");
        std::map<std::string, std::string> all{{"", version.attribute("v")}};
        for (const auto& file : version.children) all[file.attribute("name")] = file.attribute("v");
        return all;
    }
    fs::path hostFolder(const std::string& device) { return fs::directory_iterator(folder_ / "bin/host/data")->path() / device; }

    fs::path folder_;
};

} // namespace

TEST_F(AssetPacking, AtlasKeepsOriginalSizeOfTrimmedPicture) {
    write("art/atlases/AtlasCloud/atlas.json", R"({"scale": {"fine/": 2}, "skip": ["draft"]})");
    for (const char* name : {"plain", "fine/twin", "draft"})
        writeSvg(fmt::format("art/atlases/AtlasCloud/{}.svg", name), 101, 60,
                 "<rect x='40' y='20' width='20' height='10' fill='red'/>");
    pack();
    for (const auto& cloud : {loadAtlas("AND_HD", "AtlasCloud", "HD", 1), loadAtlas("AND_SD", "AtlasCloud", "SD", 0.5)}) {
        EXPECT_EQ(cloud->regionNames(), (std::vector<std::string>{"fine/twin", "plain"}));
        for (const std::string& name : cloud->regionNames()) {
            const rt::TexturePtr picture = cloud->find(name);
            EXPECT_EQ(picture->width(), 101) << name;
            EXPECT_EQ(picture->height(), 60) << name;
            EXPECT_NEAR(picture->untrimmedFrame().x, -39, 1) << name; // 39 of the 40 empty pixels on the left are trimmed
            EXPECT_NEAR(picture->trimmedFrame().width, 22, 2) << name;
        }
        EXPECT_GT(cloud->find("fine/twin")->pixelArea().width, cloud->find("plain")->pixelArea().width * 1.7);
    }
}

TEST_F(AssetPacking, PicturesInAtlasDoNotOverlap) {
    constexpr int count = 40;
    const auto red = [](int i) { return i * 6; };
    for (int i = 0; i < count; ++i)
        writeSvg(fmt::format("art/atlases/AtlasBug/{}.svg", i), 12 + i * 37 % 90, 12 + i * 53 % 70,
                 fmt::format("<rect width='200' height='200' fill='rgb({}, 0, 90)'/>", red(i)));
    pack();
    const rt::AtlasPtr bugs = loadAtlas("AND_HD", "AtlasBug", "HD", 1);
    const std::string texture = readPackedFile("AND_HD", "AtlasBug", "android/HD/AtlasBug.astc");
    const rt::astc::Header header = rt::astc::readHeader(texture).value();
    const auto pixels = rt::astc::decode(header);
    for (int i = 0; i < count; ++i) {
        const rt::Rect place = bugs->find(std::to_string(i))->pixelArea();
        // If the game draws the picture at a quarter of its size, it also reads some pixels of the texture outside the picture.
        // first() and end() return the limits of the area that the game reads.
        const auto first = [](double edge) { return int(std::floor(edge / 4 - 0.5)) * 4; };
        const auto end = [](double edge) { return int(std::ceil(edge / 4 + 0.5)) * 4; };
        int foreign = 0;
        for (int y = first(place.top()); y < end(place.bottom()); ++y)
            for (int x = first(place.left()); x < end(place.right()); ++x)
                foreign += std::abs(int(pixels[std::size_t(y * header.width + x)] >> 16 & 255) - red(i)) > 2;
        EXPECT_EQ(foreign, 0) << "the area of picture " << i << " must not contain pixels of other pictures";
    }
}

TEST_F(AssetPacking, AnimationFramesAreCreatedFromOneDrawing) {
    writeSvg("art/atlases/AtlasBug/fly/_.svg", 100, 40, "<g id='bug'><rect width='10' height='10'/></g>");
    write("art/atlases/AtlasBug/fly/_.clip.json",
          R"({"frames": 5, "groups": {"bug": {"keys": [{"at": 0, "x": 10}, {"at": 2, "x": 50, "y": 20}, {"at": 4, "x": 50}]}}})");
    pack();
    const rt::AtlasPtr bug = loadAtlas("AND_HD", "AtlasBug", "HD", 1);
    ASSERT_EQ(bug->regionNames(), (std::vector<std::string>{"fly/0001", "fly/0002", "fly/0003", "fly/0004", "fly/0005"}));
    std::vector<rt::Point> places;
    for (const auto& frame : bug->findAll("fly/"))
        places.push_back({1 - frame->untrimmedFrame().x, std::max(0.0, 1 - frame->untrimmedFrame().y)});
    EXPECT_EQ(places, (std::vector<rt::Point>{{10, 1}, {30, 10}, {50, 20}, {50, 20}, {50, 20}}));
    EXPECT_EQ(bug->find("fly/0003")->pixelArea(), bug->find("fly/0005")->pixelArea())
        << "identical frames must share their pixels";
}

TEST_F(AssetPacking, VersionOfArchiveChangesOnlyWithItsContents) {
    writeSvg("art/atlases/AtlasBug/bug.svg", 30, 30, "<circle cx='15' cy='15' r='10'/>");
    writeSvg("art/atlases/AtlasCloud/cloud.svg", 30, 30, "<circle cx='15' cy='15' r='10'/>");
    pack();
    const auto before = archiveVersions("AND_SD");
    for (const char* name : {"AtlasBug", "AtlasBoosterHand", "map_loc15_blur"})
        EXPECT_TRUE(before.contains(std::string(name) + ".zip"));

    // Create all files again, after adding a comment to one of the drawings.
    fs::remove_all(folder_ / "bin");
    fs::remove_all(folder_ / "work");
    writeSvg("art/atlases/AtlasBug/bug.svg", 30, 30, "<!-- round --><circle cx='15' cy='15' r='10'/>");
    pack();
    EXPECT_EQ(archiveVersions("AND_SD"), before);

    writeSvg("art/atlases/AtlasBug/bug.svg", 30, 30, "<circle cx='15' cy='15' r='14'/>");
    fs::remove(hostFolder("AND_SD") / "AtlasCloud.zip"); // simulate an interrupted build, which can leave this file missing
    pack();
    auto after = archiveVersions("AND_SD");
    EXPECT_NE(after[""], before.at(""));
    EXPECT_NE(after["AtlasBug.zip"], before.at("AtlasBug.zip"));
    after[""] = before.at(""), after["AtlasBug.zip"] = before.at("AtlasBug.zip");
    EXPECT_EQ(after, before);
    EXPECT_TRUE(fs::exists(hostFolder("AND_SD") / "AtlasCloud.zip"));
}

TEST_F(AssetPacking, AllPicturesAreRecreatedIfAssetCompilerHasChanged) {
    writeSvg("art/atlases/AtlasBug/bug.svg", 30, 30, "<circle cx='15' cy='15' r='10'/>");
    writeSvg("art/layouts/Card.svg", 30, 30,
             "<filter id='soft'><feGaussianBlur stdDeviation='2'/></filter><circle cx='15' cy='15' r='10' filter='url(#soft)'/>");
    pack();
    const std::vector<fs::path> soft = filesBelow(folder_ / "bin/drawn");
    ASSERT_EQ(soft.size(), 1u);
    std::map<fs::path, std::string> pictures;
    for (const fs::path& picture : {soft[0], folder_ / "work/HD/AtlasBug.astc"}) {
        pictures[picture] = readFile(picture);
        writeFile(picture, "drawn in another way");
    }
    for (const fs::path& mark : filesBelow(folder_ / "work/marks")) writeFile(mark, "of another version");
    pack();
    for (const auto& [picture, made] : pictures) EXPECT_TRUE(readFile(picture) == made) << picture << " must be created again";
}

TEST_F(AssetPacking, AllErrorsAreReportedTogether) {
    writeSvg("art/atlases/AtlasBug/good.svg", 30, 30, "<circle r='10'/>");
    pack();
    const auto before = archiveVersions("AND_HD");
    writeSvg("art/atlases/AtlasBug/good.svg", 30, 30, "<circle r='20'/>");
    writeSvg("art/atlases/AtlasBug/open.svg", 30, 30, "<g>\n<circle r='10'/>\n");
    writeSvg("art/atlases/AtlasBug/colour.svg", 30, 30, "<circle r='10'/>\n<circle fill='url(#skin)'/>");
    writeSvg("art/atlases/AtlasBug/link.svg", 30, 30, "\n<image xlink:href='gone.svg'/>");
    writeSvg("art/atlases/AtlasCloud/clip.svg", 30, 30, "<g id='wing'/>");
    write("art/atlases/AtlasCloud/clip.clip.json", R"({"frames": 2, "groups": {"wings": {"keys": [{"at": 0}]}}})");
    writeSvg("art/atlases/MapAssets/ghost.svg", 30, 30, "<circle r='10' opacity='0'/>");
    write("art/fonts/GrayFont.json", R"({"atlas": "AtlasParticles", "size": 30, "letters": "17"})");
    write("art/atlases/AtlasParticles/atlas.json", R"({"max": 8})");
    writeSvg("art/layouts/ui/Panel.svg", 30, 30, "<g>");
    writeSvg("art/layouts/ui/Name.svg", 30, 30, "<g>\n<text>a &amp; b&nbsp;c</text></g>");
    std::string nest;
    for (int i = 0; i < 100'000; ++i) nest += "<g>";
    for (int i = 0; i < 100'000; ++i) nest += "</g>";
    writeSvg("art/layouts/ui/Nest.svg", 30, 30, nest);
    writeSvg("art/atlases/AtlasCloud/sky.svg", 1'000'000, 30, "<circle r='10'/>");
    write("data/levels/valley.json", "{\n\"1\": }");
    try {
        pack();
        FAIL() << "errors in the art must stop the build";
    } catch (const Fault& fault) {
        const std::string text = fault.what();
        for (const char* place :
             {"open.svg:4: ", "colour.svg:3: ", "link.svg:3: ", "clip.clip.json: ", "ghost.svg: ", "AtlasParticles: ",
              "Panel.svg:2: ", "Name.svg:3: ", "Nest.svg:2: ", "sky.svg:1: ", "valley.json: "})
            EXPECT_NE(text.find(place), std::string::npos) << "an error at " << place << "must be reported in:\n" << text;
    }
    EXPECT_EQ(archiveVersions("AND_HD"), before) << "bin/host must keep its previous files";
}

TEST_F(AssetPacking, FontIsScaledToResolutionOfTextureAtlas) {
    write("art/fonts/fontMap.json", R"({"atlas": "MapAssets", "size": 30, "letters": "17"})");
    write("art/fonts/GrayFont.json", R"({"atlas": "AtlasParticles", "size": 30, "letters": "17"})");
    pack();
    const auto size = [&](const char* device, const char* set, const char* font) {
        return rt::xml::parse(readPackedFile(device, font, fmt::format("android/{}/{}.xml", set, font)))
            ->child("info")
            ->number("size");
    };
    EXPECT_EQ(size("AND_HD", "HD", "fontMap"), 30);
    EXPECT_EQ(size("AND_SD", "SD", "fontMap"), 30);
    EXPECT_EQ(size("AND_SD", "SD", "GrayFont"), 15);
    EXPECT_TRUE(loadAtlas("AND_SD", "MapAssets", "HD", 1)->has("fontMap"));
}

TEST_F(AssetPacking, PublishedConfigurationContainsNoSecrets) {
    write("data/servers.json", R"({"apiKey": "s1", "social": {"auth_key": "s2", "vkm": {"app_secret": "s3", "group": "ours"}},
                                   "mobile": "", "soc": {"vk": "", "keys": {"key": "s4"}}, "functionality": {"is_enable_quests": true},
                                   "loadingmetrics": {"enabledkt": 1}, "game_services": {"achievements": []}})");
    pack();
    EXPECT_EQ(rt::json::write(*rt::json::parse(readFile(folder_ / "bin/host/config_prod.json"))),
              R"({"social":{"vkm":{"group":"ours"}}})");
}
