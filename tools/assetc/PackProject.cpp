#include "PackProject.h"

#include "AssetHostFolder.h"
#include "AtlasList.h"
#include "AtlasSource.h"
#include "Drawing.h"
#include "FontRecipe.h"
#include "LayoutFiles.h"
#include "LevelFiles.h"
#include "runtime/data/Json.h"
#include "runtime/data/Xml.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>

namespace assetc {

namespace {

class Packer {
public:
    Packer(const fs::path& project, const fs::path& programFolder, const fs::path& work)
        : artFolder_(project / "art"), dataFolder_(project / "data"), programFolder_(programFolder), workFolder_(work),
          buildHistory_(work / "marks") {
        // If this program has changed, create all pictures again, because the code that draws the pictures is part of this
        // program.
        toolDigest_.add("assetc", readFile("/proc/self/exe"));
        for (const fs::path& recipe : filesBelow(artFolder_ / "fonts", ".json")) fonts_.emplace_back(recipe);
        const auto hasAtlas = [&](const std::string& name) {
            return std::any_of(atlases_.begin(), atlases_.end(), [&](const AtlasEntry& atlas) { return atlas.name == name; });
        };
        // A folder can also contain an atlas that gameAtlases() does not list.
        if (fs::is_directory(artFolder_ / "atlases")) {
            for (const auto& entry : fs::directory_iterator(artFolder_ / "atlases")) {
                const std::string name = entry.path().filename().string();
                if (entry.is_directory() && !hasAtlas(name)) atlases_.push_back({name});
            }
        }
        for (const FontRecipe& font : fonts_)
            if (!hasAtlas(font.atlas()))
                throw Fault(fmt::format("{}: there is no atlas \"{}\"", font.file().string(), font.atlas()));
        std::sort(atlases_.begin(), atlases_.end(), [](const AtlasEntry& a, const AtlasEntry& b) { return a.name < b.name; });
    }

    void pack() {
        // Create several atlases in parallel. Drawing only the pictures of one atlas in parallel would not use all processor
        // cores, because most atlases contain only one picture.
        std::vector<std::function<void()>> jobs{[this] { copyGameData(); }, [this] { copyLayouts(artFolder_, programFolder_); }};
        for (const AtlasEntry& atlas : atlases_) jobs.push_back([this, &atlas] { makeAtlas(atlas); });
        runInParallel(jobs.size(), [&](std::size_t i) { jobs[i](); });
        drawLayoutPictures();
        if (const fs::path icon = artFolder_ / "icon.svg"; fs::exists(icon))
            writeIfChanged(programFolder_ / "icon.png", Drawing(icon).render(1).png());

        const AssetHostFolder host(programFolder_ / "host", buildHistory_);
        host.writeConfiguration(dataFolder_ / "servers.json");
        host.publishArchives("AND_HD", archivesFor("HD"));
        host.publishArchives("AND_SD", archivesFor("SD"));
    }

private:
    std::vector<const FontRecipe*> fontsIn(const AtlasEntry& atlas) const {
        std::vector<const FontRecipe*> fonts;
        for (const FontRecipe& font : fonts_)
            if (font.atlas() == atlas.name) fonts.push_back(&font);
        return fonts;
    }

    void makeAtlas(const AtlasEntry& atlas) {
        const fs::path folder = artFolder_ / "atlases" / atlas.name, placeholder = artFolder_ / "missing.svg";
        const std::vector<const FontRecipe*> fonts = fontsIn(atlas);
        // The folders for devices with large and small screens, and the scale of their pictures.
        std::vector<std::pair<fs::path, double>> sets{{workFolder_ / "HD", 1}};
        if (atlas.smallScreenScale != 1) sets.emplace_back(workFolder_ / "SD", atlas.smallScreenScale);

        SourceDigest ingredients = toolDigest_;
        ingredients.addFolder(folder);
        ingredients.add("missing", readFile(placeholder));
        bool allFilesExist = true;
        for (const FontRecipe* font : fonts) ingredients.add(font->name(), readFile(font->file()));
        for (const auto& [set, scale] : sets) {
            allFilesExist &= fs::exists(set / (atlas.name + ".astc")) && fs::exists(set / (atlas.name + ".xml"));
            for (const FontRecipe* font : fonts) allFilesExist &= fs::exists(set / (font->name() + ".xml"));
        }
        const std::string digest = ingredients.digest();
        if (allFilesExist && buildHistory_.isUpToDate(atlas.name, digest)) return;

        buildHistory_.remove(atlas.name);
        const AtlasSource source(folder, fonts, placeholder);
        for (const auto& [set, scale] : sets) {
            const AtlasSource::DrawnAtlas made = source.draw(scale);
            writeIfChanged(set / (atlas.name + ".astc"), made.texture);
            writeIfChanged(set / (atlas.name + ".xml"), made.descriptor);
            for (const FontRecipe* font : fonts) writeIfChanged(set / (font->name() + ".xml"), font->draw(scale).descriptor);
            if (made.shrinkFactor < 1)
                fmt::print(stderr, "warning: {} does not fit on one texture: its pictures are scaled down to {:.0f} %\n",
                           folder.string(), made.shrinkFactor * 100);
        }
        if (fs::exists(folder)) fmt::print("{}: {} pictures\n", atlas.name, source.regionCount());
        buildHistory_.set(atlas.name, digest);
    }

    void drawLayoutPictures() {
        const std::string product = "layouts", digest = toolDigest_.digest();
        const bool toolHasChanged = !buildHistory_.isUpToDate(product, digest);
        if (toolHasChanged) buildHistory_.remove(product);
        drawSlowPartsOfLayouts(programFolder_, toolHasChanged); // draws all pictures again if the tool has changed
        buildHistory_.set(product, digest);
    }

    std::map<std::string, std::map<std::string, fs::path>> archivesFor(const std::string& device) const {
        std::map<std::string, std::map<std::string, fs::path>> all;
        for (const AtlasEntry& atlas : atlases_) {
            const std::string set = atlas.smallScreenScale == 1 ? "HD" : device;
            for (const char* kind : {".astc", ".xml"})
                all[atlas.name]["android/" + set + "/" + atlas.name + kind] = workFolder_ / set / (atlas.name + kind);
            // On devices with small screens, the game looks for every font in the folder "SD", even if the font's atlas is in
            // "HD".
            for (const FontRecipe* font : fontsIn(atlas))
                all[font->name()]["android/" + device + "/" + font->name() + ".xml"] =
                    workFolder_ / set / (font->name() + ".xml");
        }
        return all;
    }

    void copyGameData() {
        copyAll(dataFolder_, programFolder_ / "data", {".json", ".xml"}, dataFolder_ / "levels");
        copyAll(artFolder_ / "skeletons", programFolder_ / "skeletons", {".json"});
    }

    // Copies all files whose extension is in `kinds`, and deletes all other files in the folder `to`. Combines the files in
    // `levels` into levels.json.
    static void copyAll(const fs::path& from, const fs::path& to, const std::set<std::string>& kinds,
                        const fs::path& levels = {}) {
        std::set<fs::path> copied;
        if (fs::is_directory(levels)) {
            writeIfChanged(to / "levels.json", rt::json::write(readLevels(levels)));
            copied.insert(to / "levels.json");
        }
        for (const fs::path& file : filesBelow(from)) {
            if (!kinds.contains(file.extension().string()) || file.parent_path() == levels) continue;
            const fs::path copy = to / file.lexically_relative(from);
            const std::string content = readFile(file);
            copied.insert(copy);
            if (hasContent(copy, content)) continue;
            // Stop the build at a syntax error, because the game would ignore the whole file.
            std::string error;
            const bool isValid = copy.extension() == ".json" ? rt::json::parse(content, &error).has_value()
                                                             : rt::xml::parse(content, &error).has_value();
            if (!isValid) throw Fault(fmt::format("{}: {}", file.string(), error));
            writeFile(copy, content);
        }
        for (const fs::path& old : filesBelow(to))
            if (!copied.contains(old)) fs::remove(old);
    }

    fs::path artFolder_, dataFolder_, programFolder_, workFolder_;
    BuildHistory buildHistory_;
    SourceDigest toolDigest_;
    std::vector<FontRecipe> fonts_;
    std::vector<AtlasEntry> atlases_ = gameAtlases();
};

} // namespace

void packProject(const fs::path& project, const fs::path& programFolder, const fs::path& work) {
    Packer(project, programFolder, work).pack();
}

} // namespace assetc
