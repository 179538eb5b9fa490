#include "toolkit/UIParser.h"

#include "assets/Root3dAsset.h"
#include "base/Config.h"
#include "base/Dim.h"
#include "base/GameApi.h"
#include "base/TweenHelper.h"
#include "base/log/Log.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/MinSizeSprite.h"
#include "runtime/gpu/Pixels.h"
#include "toolkit/NineSliceMaker.h"
#include "toolkit/TextFieldUni.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/containers/DialogHeader.h"
#include "toolkit/containers/HScroll.h"
#include "toolkit/containers/MobileScroll.h"
#include "toolkit/containers/TabButton.h"
#include "toolkit/containers/VScroll.h"

#include <algorithm>
#include <cmath>
#include <list>

namespace hollyfen {

namespace {

constexpr int maxSheetHeight = 2048, frameGap = 2; // pixels

std::map<std::string, LayoutRecordPtr, std::less<>>& activeLayoutRecords() {
    // The records are never destroyed, because a window may outlive all static objects.
    static auto& records = *new std::map<std::string, LayoutRecordPtr, std::less<>>;
    return records;
}

constexpr std::size_t maxUnusedBytes = 24 << 20;
constexpr double sdPixelDensity = 0.7; // pixels per layout unit if Dim::HD is false

// The layout records that no element uses at the moment. The most recently used record comes first.
std::list<LayoutRecordPtr>& reusableLayoutRecords() {
    static auto& records = *new std::list<LayoutRecordPtr>; // never destroyed, like activeLayoutRecords()
    static bool isFirstCall = true;
    if (isFirstCall) rt::onLayoutCacheCleared([] { records.clear(); });
    isFirstCall = false;
    return records;
}

// Called when nothing on the screen uses a layout any more. The layout's record contains its pictures. Keeps the record in
// memory, so that the same window can soon be opened again without a delay.
void keepForReuse(LayoutRecordPtr record) {
    reusableLayoutRecords().push_front(std::move(record));

    // Limit the memory to 24 MB. Go through the records, beginning with the most recently used. As soon as they exceed the limit
    // together, delete the rest.
    std::size_t totalBytes = 0;
    std::erase_if(reusableLayoutRecords(), [&totalBytes](const LayoutRecordPtr& each) {
        totalBytes += each->textureBytes;
        return totalBytes > maxUnusedBytes;
    });
}

double currentPixelDensity() { return (Dim::HD ? 1 : sdPixelDensity) * Dim::DPI_Scale; }

// Called when a window is opened. The pictures of its layout may still be in memory from the last time. If so, returns the
// layout's record, which contains them. Otherwise returns null.
LayoutRecordPtr takeReusableRecord(const std::string& classPath, const rt::LayoutPtr& layout) {
    // Look for the record.
    const auto found =
        std::ranges::find(reusableLayoutRecords(), classPath, [](const LayoutRecordPtr& record) { return record->classPath; });
    if (found == reusableLayoutRecords().end()) return nullptr;

    // Remove it from the list, because it is used from now on.
    const LayoutRecordPtr record = std::move(*found);
    reusableLayoutRecords().erase(found);

    // Do not use the pictures if the layout has changed since then, or if they were drawn for a different resolution.
    const bool isUpToDate = record->layout == layout && record->pixelDensity == currentPixelDensity();
    return isUpToDate ? record : nullptr;
}

// A bitmap that contains all frames (pictures) of a layout, one below the other.
struct SpriteSheet {
    rt::LayoutPtr layout;
    rt::Rect area; // area that is large enough for each frame, in layout units
    double scale;  // pixels per layout unit

    explicit SpriteSheet(rt::LayoutPtr drawn) : layout(std::move(drawn)), scale(currentPixelDensity()) {
        for (int i = 0; i < frameCount(); ++i) area = area.united(layout->bounds(i));
        // Extend the area to whole layout units, so that lines at whole units are drawn sharply.
        const double left = std::floor(area.left()), top = std::floor(area.top());
        area = {left, top, std::ceil(area.right()) - left, std::ceil(area.bottom()) - top};
        scale *= UIParser::fitToPow2(width(), std::min(maxSheetHeight, height()), layout->classPath()); // saves memory
        const bool isTooHigh = height() > maxSheetHeight;
        if (isTooHigh) {
            const int maxFrameHeight = maxSheetHeight / frameCount() - frameGap;
            scale = maxFrameHeight / area.height;
        }
    }

    int frameCount() const { return layout->frameCount(); }
    // The following functions return pixels.
    int width() const { return rt::pixelsFor(area.width, scale); }
    int frameHeight() const { return rt::pixelsFor(area.height, scale); }
    int frameTop(int frame) const { return frame * (frameHeight() + frameGap); }
    int height() const { return frameTop(frameCount()); }

    rt::Bitmap draw() const {
        rt::Bitmap bitmap(width(), height());
        for (int i = 0; i < frameCount(); ++i) {
            const rt::Matrix place{scale, 0, 0, scale, -area.x * scale, frameTop(i) - area.y * scale};
            layout->drawDecoration(bitmap, i, place); // the named children become display objects of their own
        }
        return bitmap;
    }

    // Returns the smallest rectangle that contains all visible pixels of a frame. The rectangle is relative to the frame's upper
    // left corner. Only this part of the frame is drawn on the screen.
    rt::Rect visiblePart(const rt::Bitmap& bitmap, int frame) const {
        const int width = bitmap.width();
        const auto isVisible = [](std::uint32_t pixel) { return pixel != 0; };
        int left = width, right = 0, top = frameHeight(), bottom = 0; // `right` and `bottom` are just outside the rectangle
        for (int y = 0; y < frameHeight(); ++y) {
            const std::uint32_t* const row = bitmap.pixels() + std::size_t(frameTop(frame) + y) * std::size_t(width);
            const int rowLeft = int(std::find_if(row, row + width, isVisible) - row);
            const bool isRowTransparent = rowLeft == width;
            if (isRowTransparent) continue;
            int rowRight = width;
            while (!isVisible(row[rowRight - 1])) --rowRight;
            left = std::min(left, rowLeft);
            right = std::max(right, rowRight);
            top = std::min(top, y);
            bottom = y + 1;
        }
        const bool isFrameTransparent = right == 0;
        if (isFrameTransparent) return {0, 0, 1, 1}; // a texture needs at least one pixel
        return {double(left), double(top), double(right - left), double(bottom - top)};
    }
};

// Called when the graphics card has lost the pixels of its textures. Draws the frames (pictures) of one layout again.
void redrawFrames(const SpriteSheet& sheet, const rt::Texture& lostTexture) {
    lostTexture.upload(sheet.draw());
    reusableLayoutRecords().clear(); // deletes the pictures of closed windows, so that they need not be drawn again
}

std::string frameName(const rt::Layout& layout, int frame) {
    const std::string label = layout.frameLabel(frame);
    return label.empty() ? std::to_string(frame + 1) : label;
}

rt::Rect toLayoutUnits(const rt::Rect& pixels, const SpriteSheet& sheet) {
    const double unitsPerPixel = 1 / sheet.scale;
    return {pixels.x * unitsPerPixel, pixels.y * unitsPerPixel, pixels.width * unitsPerPixel, pixels.height * unitsPerPixel};
}

// Returns the bounds of a whole frame, in layout units and relative to the frame's visible part. For example, if the frame has a
// transparent margin of 3 units on the left, its bounds begin at x = -3. `visiblePart`: in pixels and relative to the frame
rt::Rect boundsWithMargins(const rt::Rect& visiblePart, const SpriteSheet& sheet) {
    const rt::Rect visible = toLayoutUnits(visiblePart, sheet);
    const double leftMargin = visible.x, topMargin = visible.y;
    return {-leftMargin, -topMargin, sheet.area.width, sheet.area.height};
}

// The bitmap contains all frames (pictures) of a layout, one below the other. Tells the record's atlas where each frame is, so
// that the game can show a frame by its name.
void addFramesToAtlas(LayoutRecord& record, const SpriteSheet& sheet, const rt::Bitmap& bitmap) {
    for (int i = 0; i < sheet.frameCount(); ++i) {
        const std::string name = frameName(*record.layout, i);

        // Find the part of the frame that is not transparent. This rectangle is relative to the frame's upper left corner.
        const rt::Rect visiblePart = sheet.visiblePart(bitmap, i);

        // Calculate where this part is in the whole bitmap. The frame begins `frameTop(i)` pixels below the upper edge.
        rt::Rect placeOnSheet = visiblePart;
        placeOnSheet.y += sheet.frameTop(i);

        // Store only this part, so that the game need not draw the transparent margins. The last argument contains the size of
        // the margins, so that the frame still appears at the right place.
        record.frameNames.push_back(name);
        record.frameAtlas->add(name, toLayoutUnits(placeOnSheet, sheet), boundsWithMargins(visiblePart, sheet));
    }
}

// Draws the frames (pictures) of a layout into a texture, and fills the record's `frameAtlas` and `frameNames`. Does nothing if
// all frames are transparent.
void drawFrames(LayoutRecord& record) {
    // Draw all frames into a bitmap, one below the other, and copy it to the graphics card.
    const SpriteSheet sheet(record.layout);
    const rt::Bitmap bitmap = sheet.draw();
    if (bitmap.isTransparent()) return;
    const auto texture = rt::Texture::fromBitmap(bitmap, sheet.scale);

    // The graphics card can lose the pixels of its textures. If this happens, draw the frames again.
    texture->onRestore([sheet](const rt::Texture& lostTexture) { redrawFrames(sheet, lostTexture); });

    // Store the result in the record.
    record.textureBytes = std::size_t(bitmap.width()) * std::size_t(bitmap.height()) * sizeof(std::uint32_t);
    record.frameAtlas = std::make_shared<rt::Atlas>(record.classPath, texture);
    record.position = {sheet.area.x, sheet.area.y}; // the upper left corner of the frames in the layout
    addFramesToAtlas(record, sheet, bitmap);        // also fills `frameNames`
}

// Called when a layout is needed whose pictures are not in memory. Draws its frames (pictures) and stores them in the record.
void createPictures(LayoutRecord& record) {
    // Draw the frames. This fills the record's `frameAtlas` and `frameNames`, unless all frames are transparent.
    constexpr int firstFrame = 0;
    const bool hasPicture = record.layout && record.layout->hasDecoration(firstFrame);
    if (hasPicture) drawFrames(record);

    // If there is nothing to draw, use a single transparent pixel. This happens if the layout only consists of other elements,
    // such as buttons.
    if (!record.frameAtlas) {
        record.frameNames = {"1"};
        record.frameAtlas = std::make_shared<rt::Atlas>(record.classPath, rt::Texture::fromColor(1, 1, 0, 0));
        record.frameAtlas->add("1", {0, 0, 1, 1});
    }

    // At first, elements with this layout show the first frame.
    record.texture = record.frameAtlas->find(record.frameNames.front());
}

// Called when an element of the user interface is created, for example a button. Returns the record of its layout, which contains
// the layout's pictures. All elements with the same layout share one record.
LayoutRecordPtr getOrCreateRecord(const std::string& classPath, rt::LayoutPtr layout) {
    // If other elements on the screen already use this layout, use the same record.
    LayoutRecordPtr& record = activeLayoutRecords()[classPath];
    if (record) {
        ++record->useCount;
        return record;
    }

    // If the layout was used a short time ago, its pictures are still in memory.
    record = takeReusableRecord(classPath, layout);
    if (record) {
        record->useCount = 1;
        return record;
    }

    // Otherwise, create a new record and draw the pictures.
    record = std::make_shared<LayoutRecord>(); // its use count is already 1
    record->classPath = classPath;
    record->pixelDensity = currentPixelDensity();
    record->layout = std::move(layout);
    constexpr int firstFrame = 0;
    if (record->layout) record->children = &record->layout->children(firstFrame);
    createPictures(*record);
    return record;
}

// Says which picture of an atlas replaces the placeholder `name` in a layout.
struct PlaceholderReplacement {
    // NineSlice: a stretchable background that consists of nine pictures. The names of these pictures begin with `picture`.
    // RotatedNineSlice: the same background, rotated by -90 degrees.
    enum Kind { SinglePicture, NineSlice, RotatedNineSlice } kind;
    const char* name;
    const char* atlas;
    const char* picture;
};
constexpr PlaceholderReplacement placeholderReplacements[] = {
    {PlaceholderReplacement::NineSlice, "backPlaceHolder", Root3dAsset::POPUP_BACK, "p"},
    {PlaceholderReplacement::NineSlice, "back2PlaceHolder", Root3dAsset::POPUP_BACK, "pp"},
    {PlaceholderReplacement::NineSlice, "backTopPort", Root3dAsset::POPUP_BACK, "pt"},
    {PlaceholderReplacement::RotatedNineSlice, "backTopLand", Root3dAsset::POPUP_BACK, "pt"},
    {PlaceholderReplacement::NineSlice, "shopItemBack", Root3dAsset::POPUP_BACK, "spb"},
    {PlaceholderReplacement::NineSlice, "goldShopBack", Root3dAsset::POPUP_BACK, "gpb"},
    {PlaceholderReplacement::SinglePicture, "labelBrownBackPlaceHolder", Root3dAsset::POPUP_BACK, "LabelBrownBack"},
    {PlaceholderReplacement::SinglePicture, "sale_label", Root3dAsset::POPUP_BACK, "sale_label"},
    {PlaceholderReplacement::SinglePicture, "wheelFrontLand", Root3dAsset::WHEEL_BACK, "wheel_land"},
    {PlaceholderReplacement::SinglePicture, "wheelFrontPort", Root3dAsset::WHEEL_BACK, "wheel_port"},
    // "Land" and "Port" are swapped on purpose: the paper is wide on a portrait screen and high on a landscape screen.
    {PlaceholderReplacement::SinglePicture, "bossBackPaperPort", Root3dAsset::BOSS_CELL_BACK, "BossDiffSelPopUpPaperBackLand"},
    {PlaceholderReplacement::SinglePicture, "bossBackPaperLands", Root3dAsset::BOSS_CELL_BACK, "BossDiffSelPopUpPaperBackPort"},
    {PlaceholderReplacement::SinglePicture, "helper_bg", Root3dAsset::ATLAS_HELPER, "bubble"},
    {PlaceholderReplacement::SinglePicture, "frame1", Root3dAsset::ATLAS_HELPER, "helper_1"},
    {PlaceholderReplacement::SinglePicture, "frame2", Root3dAsset::ATLAS_HELPER, "helper_2"},
    {PlaceholderReplacement::SinglePicture, "frame3", Root3dAsset::ATLAS_HELPER, "helper_3"},
    {PlaceholderReplacement::SinglePicture, "frame4", Root3dAsset::ATLAS_HELPER, "helper_4"},
};

// Builds a nine-slice background of the given size. If the size is too small for the corner pictures, builds a larger background
// and scales it down.
rt::DisplayObjectPtr buildNineSlice(const rt::Atlas& atlas, const char* prefix, double width, double height) {
    constexpr double minSide = 2 * NineSliceMaker::PIECE_SIZE; // two corner pictures
    const double scale = std::min({1.0, width / minSide, height / minSide});
    if (scale <= 0) return rt::make<rt::MinSizeSprite>(width, height);
    auto background = NineSliceMaker::makeSpriteFromAtlas(atlas, int(width / scale), int(height / scale), prefix);
    background->setScale(scale);
    return background;
}

// Builds a nine-slice background that is rotated by -90 degrees. `width` and `height`: the size after the rotation.
rt::DisplayObjectPtr buildRotatedNineSlice(const rt::Atlas& atlas, const char* prefix, double width, double height) {
    const double widthBefore = height, heightBefore = width; // before the rotation
    auto background = buildNineSlice(atlas, prefix, widthBefore, heightBefore);
    background->setPivot(int(widthBefore / background->scaleX()), 0); // the corner that is at the upper left after the rotation
    background->setRotation(TweenHelper::deg2rad(-90));
    return background;
}

// A placeholder is an empty element in the layout of a window. Creates the picture that the player sees in its place. Returns
// null if the atlas or the picture is missing.
rt::DisplayObjectPtr buildPicture(const PlaceholderReplacement& replacement, double width, double height) {
    const rt::AtlasPtr atlas = Root3dAsset::getAtlas(replacement.atlas);
    if (!atlas) return nullptr;

    // A normal picture gets the size of the placeholder.
    if (replacement.kind == PlaceholderReplacement::SinglePicture) {
        const rt::TexturePtr texture = atlas->find(replacement.picture);
        if (!texture) return nullptr;
        auto picture = rt::make<rt::Picture>(texture);
        picture->setHeight(height);
        picture->setWidth(width);
        return picture;
    }

    // All other kinds are backgrounds that consist of nine pictures. Only the edges and the middle are stretched, so that the
    // corners keep their shape.
    const std::string firstOfNinePictures = replacement.picture + std::string("1");
    if (!atlas->has(firstOfNinePictures)) return nullptr;
    return replacement.kind == PlaceholderReplacement::RotatedNineSlice
               ? buildRotatedNineSlice(*atlas, replacement.picture, width, height)
               : buildNineSlice(*atlas, replacement.picture, width, height);
}

// A placeholder is an empty element in the layout of a window. Creates the object that the player sees in its place, usually a
// picture.
rt::DisplayObjectPtr buildPlaceholder(const rt::LayoutChild& child) {
    // The game itself creates the background behind the target counters of a level.
    if (child.name == "bg_veg") return GameApi::get().createTargetCountersBackground();

    // Look in the table for the picture that replaces this placeholder. If there is none, create an empty object, which the game
    // fills later.
    const auto replacement = std::ranges::find(placeholderReplacements, child.name, &PlaceholderReplacement::name);
    if (replacement == std::end(placeholderReplacements)) return rt::make<rt::MinSizeSprite>(child.width, child.height);

    // Create the picture. If its file is missing, create an empty object of the same size.
    rt::DisplayObjectPtr picture = buildPicture(*replacement, child.width, child.height);
    if (!picture) {
        Log::w("[UIParser] constructChildren :: no picture", replacement->picture, "of atlas", replacement->atlas, "for",
               child.name);
        return rt::make<rt::MinSizeSprite>(child.width, child.height);
    }

    // Rotate the picture as in the layout. buildPicture() has already rotated pictures of the kind RotatedNineSlice.
    const bool isAlreadyRotated = replacement->kind == PlaceholderReplacement::RotatedNineSlice;
    if (!isAlreadyRotated) picture->setRotation(TweenHelper::deg2rad(child.rotation));
    return picture;
}

// Returns the child's class path without the path of its parent: "title" for "ui.clips::Menu/title". A child with a layout file
// of its own has no parent in its path, so "ui.clips::TabButton" stays as it is.
std::string_view classPathWithoutParent(const rt::LayoutChild& child) {
    return std::string_view(child.classPath).substr(child.classPath.rfind('/') + 1);
}

// A button also reacts to touches beside its picture, up to this distance.
struct TouchMargin {
    double widthPadding, heightPadding;
};
constexpr TouchMargin normalMargin{Button::PADDING, Button::PADDING}, closeButtonMargin{40, 40}, settingsMargin{50, 20};

rt::DisplayObjectPtr buildButton(const rt::LayoutChild& child, TouchMargin margin) {
    auto button = Button::create(UIParser::loadLayoutRecord(child.layout), classPathWithoutParent(child));
    button->wPadding = margin.widthPadding;
    button->hPadding = margin.heightPadding;
    return button;
}

template <class Element>
rt::DisplayObjectPtr build(const rt::LayoutChild& child) {
    return rt::make<Element>(UIParser::loadLayoutRecord(child.layout));
}

// Creates an element of a window that has its own layout, for example a button or a list. The name of its layout decides which
// kind of element is created.
rt::DisplayObjectPtr buildNestedElement(const rt::LayoutChild& child) {
    const std::string_view classPath = classPathWithoutParent(child); // for example "ui.clips::TabButton"
    const auto nameContains = [classPath](const char* part) { return classPath.find(part) != std::string_view::npos; };

    // The player can also press these buttons by touching the screen next to them, mainly on their left and right.
    constexpr const char* settingsButtons[] = {"ExitButtonSettings", "MailButtonSetings", "BaseCheckBoxLang",
                                               "BaseCheckBoxMusic",  "BaseCheckBoxSound", "BaseCheckBoxNotif"};

    // The order of these conditions matters, because a name can match several of them. The first match decides.
    if (nameContains("CloseButtonMobile")) return buildButton(child, closeButtonMargin);
    if (std::ranges::any_of(settingsButtons, nameContains)) return buildButton(child, settingsMargin);
    if (nameContains("DialogHeader")) return build<DialogHeader>(child);
    if (child.baseClass == "ui.clips::BaseButton") return buildButton(child, normalMargin);
    if (nameContains("SocNetworkPanel")) return GameApi::get().loginPanel(); // all screens share a single login panel
    if (nameContains("VScroll")) return build<VScroll>(child);
    if (nameContains("HScroll")) return build<HScroll>(child);
    if (nameContains("MobileScrollElement")) return build<Container>(child);
    if (nameContains("MobileScroll")) return build<MobileScroll>(child);
    if (classPath.starts_with("ui.clips::TabButton")) return build<TabButton>(child);
    if (!UIParser::HELLOWEEN_DECORATION && nameContains("HelloweenDecoration")) return rt::make<Container>();
    return build<Container>(child);
}

bool isPlaceholder(const rt::LayoutChild& child) {
    if (child.kind == rt::LayoutChild::Kind::Placeholder) return true;
    // A normal element can also be used as a placeholder.
    return classPathWithoutParent(child).find("PlaceHolder") != std::string_view::npos;
}

rt::DisplayObjectPtr buildChild(const rt::LayoutChild& child) {
    if (child.kind == rt::LayoutChild::Kind::Text) return UIParser::convertToGpuText(child);
    return isPlaceholder(child) ? buildPlaceholder(child) : buildNestedElement(child);
}

// Returns the bitmap font for the text field `name`. Null: the text field uses a normal font.
const char* bitmapFontFor(std::string_view name) {
    if (name == "count_text") return Root3dAsset::GRAY_FONT;
    if (name == "tfPoints") return Root3dAsset::BARREL_FONT;
    return nullptr;
}

// Like shrinkFactor(), but for a side of at least 2016 pixels. Such a side is usually the height of several pictures, which are
// stored one below the other.
double shrinkFactorOfLongSide(int sideInPixels) {
    const int excess = sideInPixels % 1008; // compared with the nearest lower multiple of 1008
    return excess < 630 ? 1008.0 / sideInPixels : 1;
}

// Some pictures of the user interface are drawn smaller, because the graphics card then needs much less memory for them. Returns
// the new length of a side, divided by the old length. For example, 1100 pixels become 1008 pixels, so the result is about 0.92.
// Returns 1 if the side keeps its length.
double shrinkFactor(int sideInPixels) {
    if (sideInPixels >= 2016) return shrinkFactorOfLongSide(sideInPixels);

    constexpr int sidesThatSaveMemory[] = {1008, 504, 252, 126, 63};
    constexpr double maxReduction = 1.625; // a picture that shrinks more would look blurred, so it keeps its size
    for (const int newSide : sidesThatSaveMemory)
        if (sideInPixels >= newSide) return sideInPixels < maxReduction * newSide ? double(newSide) / sideInPixels : 1;
    return 1;
}

} // namespace

LayoutRecordPtr UIParser::loadLayoutRecord(std::string_view classPath) {
    return getOrCreateRecord(std::string(classPath), rt::loadLayout(classPath));
}

LayoutRecordPtr UIParser::loadLayoutRecord(rt::LayoutPtr layout) {
    const std::string classPath = layout->classPath();
    return getOrCreateRecord(classPath, std::move(layout));
}

// Called when an element of the user interface is closed. The element shares the pictures of its layout with other elements. When
// the last of them is closed, the pictures are only kept for a while.
void UIParser::releaseLayout(std::string_view classPath) {
    const auto found = activeLayoutRecords().find(classPath);
    if (found == activeLayoutRecords().end()) return;

    const LayoutRecordPtr record = found->second;
    --record->useCount;
    if (record->useCount > 0) return; // other elements still use the pictures

    // Keep the pictures in memory, in case the same window is soon opened again.
    activeLayoutRecords().erase(found);
    keepForReuse(record);
}

const std::map<std::string, LayoutRecordPtr, std::less<>>& UIParser::activeRecords() { return activeLayoutRecords(); }

// Called when a dialog or panel is created. Builds the elements of its layout, such as buttons and texts, and adds them to
// `holder`. Returns the elements by name, so that the game can find them.
NamedChildren UIParser::constructChildren(rt::Sprite& holder, const std::vector<rt::LayoutChild>& children) {
    NamedChildren built;
    for (const rt::LayoutChild& child : children) {
        if (child.name == "ny2015_image") continue; // an old New Year picture that is no longer shown

        // Create the element. If this is not possible, skip it.
        const rt::DisplayObjectPtr object = buildChild(child);
        const bool hasFailed = !object || object->isDisposed();
        if (hasFailed) {
            Log::i("unknown");
            continue;
        }

        // Place the element as in the layout. If the layout only contains a placeholder, `object` is the picture that replaces
        // it. This picture already has the right size.
        object->setPosition(std::floor(child.x), std::floor(child.y));
        if (!isPlaceholder(child)) {
            object->setScaleX(child.scaleX);
            object->setScaleY(child.scaleY);
            object->setRotation(TweenHelper::deg2rad(child.rotation));
        }

        // Add the element to the dialog or panel.
        object->setName(child.name);
        holder.add(object);
        built[child.name] = object;
    }
    return built;
}

// Called when a window is created. Creates one of its texts. `text` describes the text's font, size and colour, and contains an
// example text. A text that is too long for its field is drawn smaller.
rt::DisplayObjectPtr UIParser::convertToGpuText(const rt::LayoutChild& text) {
    const rt::TextFormat& format = text.format;

    // A few texts use a bitmap font, whose letters are pictures.
    if (const char* const bitmapFont = bitmapFontFor(text.name)) {
        auto made = rt::make<rt::BitmapText>(text.width, text.height, text.text, bitmapFont, format.size);
        made->setAlign(format.align, format.verticalAlign);
        made->setFit(rt::TextFit::Shrink);
        return made;
    }

    // All other texts use a normal font.
    auto made = rt::make<TextFieldUni>(text.width, text.height, text.text, format.font, format.size, format.color, format.bold);
    made->setFormat(format);
    made->setEffects(text.effects);
    made->setFit(rt::TextFit::Shrink);
    return made;
}

void UIParser::scaleToCover(rt::DisplayObject& object, const rt::Sprite& holder) {
    const int width = int(holder.width()), height = int(holder.height());
    const double scale = std::max(width / object.width(), height / object.height());
    if (std::isfinite(scale)) object.setScale(scale); // `scale` is infinite if the object's picture is missing
    object.setPosition(std::floor((width - object.width()) / 2) + object.pivotX(),
                       std::floor((height - object.height()) / 2) + object.pivotY());
}

void UIParser::fitIn(rt::DisplayObjectPtr object, rt::Sprite& holder) {
    scaleToCover(*object, holder);
    holder.add(std::move(object));
}

// Draws attention to a text, for example when the score has changed. The text grows by 20 %, and then shrinks again.
void UIParser::scaleTextField(rt::DisplayObject& text) {
    if (rt::clock().hasTweens(&text)) return; // the text is already animated

    // Let the text grow from its middle in all directions. For this, move its pivot to the middle. The text stays at the same
    // place, because its position moves by the same distance.
    if (text.pivotX() == 0) {
        const int x = int(text.width() / 2), y = int(text.height() / 2);
        text.setPivot(x, y);
        text.setPosition(text.x() + x, text.y() + y);
    }

    // Start the animation. It runs twice: first forwards, then backwards.
    constexpr double largestScale = 1.2, pauseSeconds = 0.1;
    rt::clock()
        .tween(&text, Config::TEXT_FIELD_SCALE_TIME, rt::Ease::InQuad)
        .scaleTo(largestScale)
        .repeat(2, pauseSeconds)
        .alternateDirection();
}

// Called before a picture of the user interface is drawn. Returns the scale at which it is drawn, at most 1. If a side is a
// little longer than a power of two, the picture is shrunk below this length, because it then needs much less memory.
double UIParser::fitToPow2(int width, int height, std::string_view classPath) {
    // The pictures of these layouts always keep their full size. Add a layout if its pictures look blurred.
    constexpr std::string_view neverShrunk[] = {"add5movesMobile",
                                                "btnSettings",
                                                "QuestItemView",
                                                "ProgressAva",
                                                "BoosterDeclineBtnPortr",
                                                "BoosterDeclineBtnLands",
                                                "BoosterAcceptBtnPortr",
                                                "BoosterAcceptBtnLands",
                                                "MobileScrollH",
                                                "MobileScrollW",
                                                "arrowHelper",
                                                "BannerBig",
                                                "Banner_728x90",
                                                "arrow_buster"};

    // Compare only the last part of the layout's name, for example "btnSettings" of "ui.clips::btnSettings".
    const std::size_t packageEnd = classPath.rfind("::");
    const std::string_view className = packageEnd == std::string_view::npos ? classPath : classPath.substr(packageEnd + 2);
    if (std::ranges::find(neverShrunk, className) != std::end(neverShrunk)) return 1;

    // Both sides need the same scale, so use the smaller one.
    return std::min(shrinkFactor(width), shrinkFactor(height));
}

} // namespace hollyfen
