#include "ContactSheet.h"

#include "Clip.h"
#include "Drawing.h"
#include "LayoutFiles.h"
#include "runtime/display/TextLayout.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>

namespace assetc {

namespace {

constexpr int sheetWidth = 1600, sheetHeight = 4000, gap = 12, titleHeight = 20;
// Longest side of a drawing and of a layout on the sheet, in pixels. Larger pictures are scaled down.
constexpr int maxDrawingSide = 520, maxLayoutSide = 280;
constexpr double pieceScale = 0.5;   // the scale at which the game shows the drawings of pieces in a level
constexpr double iconSide = 40;      // longest side of a drawing that is shown as small as an icon, in pixels
constexpr double maxFrameSide = 120; // longest side of an animation's frame, in pixels
constexpr rt::Color backgroundColor = 0x8b6744, textColor = 0xfffbe6;

struct SheetEntry {
    std::string title;
    std::vector<rt::Bitmap> pictures;

    int width() const {
        int all = 0;
        for (const rt::Bitmap& picture : pictures) all += picture.width() + gap;
        return std::max(all, int(title.size()) * 8);
    }
    int height() const {
        int tallest = 0;
        for (const rt::Bitmap& picture : pictures) tallest = std::max(tallest, picture.height());
        return tallest + titleHeight;
    }
};

// Writes a line of text on an overview picture of drawings ("sheet"). `at` is the upper left corner of the text.
void drawText(rt::Bitmap& sheet, const std::string& text, const rt::Point& at) {
    rt::TextFormat format{"Manrope", 13, textColor}; // the typeface and its size
    format.weight = 600;
    format.wrap = false;

    // Draw the text into an empty bitmap first. TextLayout draws behind existing pixels, so the sheet's background would hide the
    // text.
    rt::Bitmap line(sheetWidth, titleHeight);
    rt::TextLayout(text, format, rt::TextFit::None, sheetWidth, titleHeight).draw(line, {}, {}, 1);

    // Copy this bitmap to its place on the sheet.
    sheet.draw(line, {1, 0, 0, 1, at.x, at.y});
}

// An overview picture shows many drawings side by side, so that a person can check them. Returns the entry of one drawing: its
// title, and pictures of the drawing in several sizes. For an animated drawing, the entry also contains each frame.
SheetEntry picturesOfDrawing(const fs::path& file, const std::string& name) {
    // The title contains the name and the size, for example "flower  80 x 60".
    const Drawing drawing(file);
    SheetEntry entry{fmt::format("{}  {:g} x {:g}", name, drawing.width(), drawing.height()), {}};

    // Show the drawing in its own size. If it is too large for the overview picture, scale it down.
    const double longestSide = std::max(drawing.width(), drawing.height());
    const double largeScale = std::min(1.0, maxDrawingSide / longestSide);

    // A drawing without an animation is also shown in the size of a piece in a level, and in the size of an icon.
    const fs::path clipFile = fs::path(file).replace_extension(".clip.json");
    const bool isAnimated = fs::exists(clipFile);
    if (!isAnimated) {
        entry.pictures.push_back(drawing.render(largeScale));
        const bool isLarge = longestSide >= maxDrawingSide; // such as a background
        if (isLarge) return entry;
        for (const double scale : {pieceScale, iconSide / longestSide}) entry.pictures.push_back(drawing.render(scale));
        return entry;
    }

    const Clip clip(clipFile, drawing);
    entry.title += fmt::format(", {} frames", clip.frameCount());

    // The large picture shows the first frame of the animation. Without the animation, all parts of the drawing would be visible
    // at once and could cover each other.
    entry.pictures.push_back(drawing.render(largeScale, clip, 0));

    // Show all frames in a smaller size.
    const double frameScale = std::min(pieceScale, maxFrameSide / longestSide);
    for (int frame = 0; frame < clip.frameCount(); ++frame) entry.pictures.push_back(drawing.render(frameScale, clip, frame));
    return entry;
}

// A layout is a drawing of a window, a button or another part of the screen. Returns the layout's entry for an overview picture,
// with which a person can check all layouts. The entry contains one picture for each frame. The frames are the states of the
// layout, such as a pressed button.
SheetEntry picturesOfLayout(const fs::path& file) {
    const rt::LayoutPtr layout = openLayout(file);
    SheetEntry entry{layout->classPath(), {}}; // the title is the layout's name in the code
    for (int frame = 0; frame < layout->frameCount(); ++frame) {
        // Create an empty picture. If the layout is too large for the overview picture, scale it down.
        const rt::Rect area = layout->bounds(frame);
        const double scale = std::min(1.0, maxLayoutSide / std::max({area.width, area.height, 1.0}));
        rt::Bitmap picture(int(std::ceil(area.width * scale)), int(std::ceil(area.height * scale)));
        const rt::Matrix place{scale, 0, 0, scale, -area.x * scale, -area.y * scale}; // from the layout to the picture

        // Draw each placeholder as a light rectangle. In the game, another object appears in this place, often the background of
        // a window.
        for (const rt::LayoutChild& child : layout->children(frame))
            if (child.kind == rt::LayoutChild::Kind::Placeholder)
                picture.fillRect(place.transformedBounds({child.x, child.y, child.width, child.height}), textColor, 0.3);

        // Draw everything else.
        layout->draw(picture, frame, place);
        entry.pictures.push_back(std::move(picture));
    }
    return entry;
}

bool isLayout(const fs::path& file) { return file.string().find("/layouts/") != std::string::npos; }

// Fills sheets with entries, line by line. If the pictures of an entry do not fit into one line, they continue in the next line.
class ContactSheetWriter {
public:
    void add(const SheetEntry& entry) { // `entry` must exist until finish() has been called
        if (x_ > gap && x_ + entry.width() > sheetWidth) startNewLine();
        titles_.push_back({entry.title, {double(x_), double(y_)}});
        const int end = x_ + entry.width(); // the title may be wider than the pictures
        lineHeight_ = std::max(lineHeight_, entry.height());
        for (const rt::Bitmap& picture : entry.pictures) {
            if (x_ > gap && x_ + picture.width() > sheetWidth) {
                startNewLine();
                lineHeight_ = picture.height() + titleHeight;
            }
            placedPictures_.push_back({&picture, x_, y_ + titleHeight});
            x_ += picture.width() + gap;
        }
        x_ = std::max(x_, std::min(end, sheetWidth)) + gap;
    }

    std::vector<rt::Bitmap> finish() {
        startNewLine();
        if (y_ > gap) endSheet();
        return std::move(sheets_);
    }

private:
    struct PlacedPicture {
        const rt::Bitmap* picture;
        int x, y;
    };

    void startNewLine() {
        x_ = gap;
        y_ += lineHeight_ + gap;
        lineHeight_ = 0;
        if (y_ >= sheetHeight) endSheet();
    }
    void endSheet() {
        rt::Bitmap& sheet = sheets_.emplace_back(sheetWidth, y_);
        sheet.fill(backgroundColor);
        for (const PlacedPicture& place : placedPictures_)
            sheet.drawUnsmoothed(*place.picture, {1, 0, 0, 1, double(place.x), double(place.y)});
        for (const auto& [title, at] : titles_) drawText(sheet, title, at);
        placedPictures_.clear();
        titles_.clear();
        y_ = gap;
    }

    std::vector<rt::Bitmap> sheets_;            // the finished sheets
    std::vector<PlacedPicture> placedPictures_; // the pictures and titles of the current sheet
    std::vector<std::pair<std::string, rt::Point>> titles_;
    int x_ = gap, y_ = gap, lineHeight_ = 0;
};

} // namespace

// Draws overview pictures ("sheets") of all drawings and layouts in a folder, so that a person can check them. Called by the
// command "assetc sheet".
std::vector<rt::Bitmap> drawContactSheets(const fs::path& folder) {
    // Find the files.
    const fs::path absoluteFolder = fs::absolute(folder / "").lexically_normal().parent_path(); // never ends with "." or a slash
    const std::vector<fs::path> files = filesBelow(absoluteFolder, ".svg");
    if (files.empty()) throw Fault(fmt::format("{}: this folder contains no drawings", folder.string()));

    // Create an entry for each file. An entry consists of a title and some pictures. The drawings are drawn on all processor
    // cores at the same time.
    std::vector<SheetEntry> entries(files.size());
    runInParallel(files.size(), [&](std::size_t i) {
        if (!isLayout(files[i]))
            entries[i] = picturesOfDrawing(files[i], files[i].lexically_relative(absoluteFolder).replace_extension().string());
    });
    // Draw the layouts one after the other, because openLayout() is not thread-safe.
    for (std::size_t i = 0; i < files.size(); ++i)
        if (isLayout(files[i])) entries[i] = picturesOfLayout(files[i]);

    // Arrange the entries on as many sheets as necessary.
    ContactSheetWriter writer;
    for (const SheetEntry& entry : entries) writer.add(entry);
    return writer.finish();
}

namespace {

// The map of the game consists of locations, and each location has a drawing of its landscape. Returns pictures of all
// landscapes, scaled to the same height. The first landscape is the lowest on the map.
std::vector<rt::Bitmap> drawLandscapes(const fs::path& art, double height) {
    std::vector<rt::Bitmap> landscapes;
    for (int location = 1;; ++location) {
        const fs::path file = art / fmt::format("atlases/map_loc{0}/map_loc{0}.svg", location);
        if (!fs::exists(file)) break; // the previous location was the last one
        const Drawing drawing(file);
        landscapes.push_back(drawing.render(height / drawing.height()));
    }
    return landscapes;
}

} // namespace

// Draws the whole map of the game with the numbers of all levels, so that a person can check it. The map consists of locations,
// and the first location is at the bottom. `art` is the folder with the drawings.
rt::Bitmap drawMapSheet(const fs::path& art) {
    // Draw the landscapes of all locations, from the bottom to the top.
    constexpr double width = 1200, height = 720; // of each location on the sheet, in pixels
    const std::vector<rt::Bitmap> landscapes = drawLandscapes(art, height);
    rt::Bitmap sheet(int(width), int(height) * int(landscapes.size()));
    double top = sheet.height();
    for (const rt::Bitmap& landscape : landscapes) {
        top -= height;
        sheet.draw(landscape, {.ty = top});
    }

    // Each location has two layouts: one with its animations, and one with its level buttons. In both layouts, the landscape is
    // 760 units high, and its lower left corner is at (-253, 0).
    constexpr double landscapeHeight = 760, landscapeLeft = -253;
    constexpr double pixelsPerUnit = height / landscapeHeight;
    constexpr int firstFrame = 0;
    int level = 0; // number of the last level that was drawn
    for (std::size_t location = 1; location <= landscapes.size(); ++location) {
        // This matrix converts a position in the layouts to a position on the sheet.
        const double bottom = sheet.height() - double(location - 1) * height; // lower edge of the landscape on the sheet
        const rt::Matrix layoutToSheet{pixelsPerUnit, 0, 0, pixelsPerUnit, -landscapeLeft * pixelsPerUnit, bottom};

        // Draw the first frame of the animations.
        const rt::LayoutPtr animations = openLayout(art / fmt::format("layouts/animation_in_location_{}.svg", location));
        animations->draw(sheet, firstFrame, layoutToSheet);

        // Open the layout with the level buttons.
        const fs::path locationFile = art / fmt::format("layouts/Location_{}.svg", location);
        if (!fs::exists(locationFile)) continue; // the landscape above the last location has no level buttons
        const rt::LayoutPtr locationLayout = openLayout(locationFile);
        // Some locations have two groups of level buttons. The game uses the last group.
        const rt::LayoutChild& buttonGroup = locationLayout->children(firstFrame).back();

        // Draw each button as a circle with the number of its level.
        for (const rt::LayoutChild& button : buttonGroup.layout->children(firstFrame)) {
            const rt::Point middle = layoutToSheet.transformedPoint({button.x + button.width / 2, button.y + button.height / 2});
            sheet.fillCircle(middle, button.width * pixelsPerUnit / 3, backgroundColor);
            const std::string number = std::to_string(++level);
            drawText(sheet, number, {middle.x - 4.0 * double(number.size()), middle.y - 8}); // a digit is about 8 pixels wide
        }
    }
    return sheet;
}

} // namespace assetc
