#include "toolkit/UIParser.h"

#include "assets/Root3dAsset.h"
#include "base/Config.h"
#include "base/Dim.h"
#include "base/Shell.h"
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

constexpr int maxSheetHeight = 2048, frameGap = 2;

std::map<std::string, LayoutRecordPtr, std::less<>>& recordsInUse() {
    // The records are never destroyed, because a window may outlive all static objects.
    static auto& records = *new std::map<std::string, LayoutRecordPtr, std::less<>>;
    return records;
}

constexpr std::size_t maxUnusedBytes = 24 << 20;

// The layout records that no element uses at the moment. The most recently used record comes first.
std::list<LayoutRecordPtr>& unusedRecords() {
    static auto& records = *new std::list<LayoutRecordPtr>;
    [[maybe_unused]] static const bool told = (rt::onLayoutCacheCleared([] { records.clear(); }), true);
    return records;
}

void storeUnusedRecord(LayoutRecordPtr record) {
    unusedRecords().push_front(std::move(record));
    std::size_t bytes = 0;
    std::erase_if(unusedRecords(),
                  [&bytes](const LayoutRecordPtr& each) { return (bytes += each->textureBytes) > maxUnusedBytes; });
}

double currentPixelDensity() { return (Dim::HD ? 1 : 0.7) * Dim::DPI_Scale; }

// Looks in `unusedRecords()` for a record that already contains the drawn pictures of this layout. Removes the record from
// `unusedRecords()` and returns it. Returns null if there is no such record, or if its pictures are outdated.
LayoutRecordPtr takeUnusedRecord(const std::string& classPath, const rt::LayoutPtr& layout) {
    const auto found =
        std::ranges::find(unusedRecords(), classPath, [](const LayoutRecordPtr& record) { return record->classPath; });
    if (found == unusedRecords().end()) return nullptr;
    const LayoutRecordPtr record = std::move(*found);
    unusedRecords().erase(found);
    return record->layout == layout && record->pixelDensity == currentPixelDensity() ? record : nullptr;
}

// Draws all frames (pictures) of a layout into one bitmap, one below the other.
struct Sheet {
    rt::LayoutPtr layout;
    rt::Rect area; // area that is large enough for each frame, in layout units
    double scale;  // pixels per layout unit

    explicit Sheet(rt::LayoutPtr drawn) : layout(std::move(drawn)), scale(currentPixelDensity()) {
        for (int i = 0; i < frameCount(); ++i) area = area.united(layout->bounds(i));
        // Extend the area to whole layout units, so that lines at whole units are drawn sharply.
        const double left = std::floor(area.left()), top = std::floor(area.top());
        area = {left, top, std::ceil(area.right()) - left, std::ceil(area.bottom()) - top};
        scale *= std::min(1.0, UIParser::fitToPow2(width(), std::min(maxSheetHeight, height()), layout->classPath()));
        if (height() > maxSheetHeight) scale = (maxSheetHeight / frameCount() - frameGap) / area.height;
    }

    int frameCount() const { return layout->frameCount(); }
    int width() const { return rt::pixelsFor(area.width, scale); }
    int frameHeight() const { return rt::pixelsFor(area.height, scale); } // in pixels
    int frameTop(int frame) const { return frame * (frameHeight() + frameGap); }
    int height() const { return frameTop(frameCount()); }

    rt::Bitmap draw() const {
        rt::Bitmap bitmap(width(), height());
        for (int i = 0; i < frameCount(); ++i)
            layout->draw(bitmap, i, {scale, 0, 0, scale, -area.x * scale, frameTop(i) - area.y * scale}, false);
        return bitmap;
    }

    // Returns the part of a frame that is not transparent, in pixels from the frame's upper left corner. Only this part is drawn
    // on the screen.
    rt::Rect visiblePart(const rt::Bitmap& bitmap, int frame) const {
        const int first = frameTop(frame);
        int left = bitmap.width(), right = 0, upper = frameHeight(), lower = 0;
        for (int y = 0; y < frameHeight(); ++y) {
            const std::uint32_t* const row = bitmap.pixels() + std::size_t(first + y) * std::size_t(bitmap.width());
            const auto any = [](std::uint32_t pixel) { return pixel != 0; };
            const auto begin = std::find_if(row, row + bitmap.width(), any);
            if (begin == row + bitmap.width()) continue;
            left = std::min(left, int(begin - row));
            for (int x = bitmap.width(); x > right; --x)
                if (row[x - 1] != 0) right = x;
            upper = std::min(upper, y), lower = y + 1;
        }
        if (right <= left) return {0, 0, 1, 1};
        return {double(left), double(upper), double(right - left), double(lower - upper)};
    }
};

std::string frameName(const rt::Layout& layout, int frame) {
    const std::string label = layout.frameLabel(frame);
    return label.empty() ? std::to_string(frame + 1) : label;
}

void drawSheet(LayoutRecord& record) {
    if (record.layout && record.layout->hasDecoration(0)) {
        const Sheet sheet(record.layout);
        const rt::Bitmap bitmap = sheet.draw();
        if (!bitmap.isTransparent()) {
            const auto texture = rt::Texture::fromBitmap(bitmap, sheet.scale);
            texture->onRestore([sheet](const rt::Texture& lost) {
                unusedRecords().clear(); // delete the unused textures instead of restoring them
                lost.upload(sheet.draw());
            });
            record.textureBytes = std::size_t(bitmap.width()) * std::size_t(bitmap.height()) * sizeof *bitmap.pixels();
            record.frameAtlas = std::make_shared<rt::Atlas>(record.classPath, texture);
            for (int i = 0; i < sheet.frameCount(); ++i) {
                const rt::Rect filled = sheet.visiblePart(bitmap, i);
                const double unit = 1 / sheet.scale;
                record.frameNames.push_back(frameName(*record.layout, i));
                record.frameAtlas->add(
                    record.frameNames.back(),
                    {filled.x * unit, (sheet.frameTop(i) + filled.y) * unit, filled.width * unit, filled.height * unit},
                    {-filled.x * unit, -filled.y * unit, sheet.area.width, sheet.area.height});
            }
            record.position = {sheet.area.x, sheet.area.y};
        }
    }
    if (!record.frameAtlas) { // the layout has no picture of its own, so use a transparent pixel
        record.frameNames = {"1"};
        record.frameAtlas = std::make_shared<rt::Atlas>(record.classPath, rt::Texture::fromColor(1, 1, 0, 0));
        record.frameAtlas->add("1", {0, 0, 1, 1});
    }
    record.texture = record.frameAtlas->find(record.frameNames.front());
}

LayoutRecordPtr getOrCreateRecord(const std::string& classPath, rt::LayoutPtr layout) {
    LayoutRecordPtr& record = recordsInUse()[classPath];
    if (record) {
        ++record->useCount;
        return record;
    }
    if ((record = takeUnusedRecord(classPath, layout))) {
        record->useCount = 1;
        return record;
    }
    record = std::make_shared<LayoutRecord>();
    record->classPath = classPath;
    record->pixelDensity = currentPixelDensity();
    record->layout = std::move(layout);
    if (record->layout) record->children = &record->layout->children(0);
    drawSheet(*record);
    return record;
}

// Says which picture of an atlas replaces the placeholder `name` in a layout. If `kind` is Plate or RotatedNineSlice, the
// replacement is a stretchable background that consists of nine pictures. The names of these pictures begin with `picture`.
struct PlaceholderPicture {
    enum Kind { Picture, NineSlice, RotatedNineSlice } kind;
    const char* name;
    const char* atlas;
    const char* picture;
};
constexpr PlaceholderPicture placeholderPictures[] = {
    {PlaceholderPicture::NineSlice, "backPlaceHolder", Root3dAsset::POPUP_BACK, "p"},
    {PlaceholderPicture::NineSlice, "back2PlaceHolder", Root3dAsset::POPUP_BACK, "pp"},
    {PlaceholderPicture::NineSlice, "backTopPort", Root3dAsset::POPUP_BACK, "pt"},
    {PlaceholderPicture::RotatedNineSlice, "backTopLand", Root3dAsset::POPUP_BACK, "pt"},
    {PlaceholderPicture::NineSlice, "shopItemBack", Root3dAsset::POPUP_BACK, "spb"},
    {PlaceholderPicture::NineSlice, "goldShopBack", Root3dAsset::POPUP_BACK, "gpb"},
    {PlaceholderPicture::Picture, "labelBrownBackPlaceHolder", Root3dAsset::POPUP_BACK, "LabelBrownBack"},
    {PlaceholderPicture::Picture, "sale_label", Root3dAsset::POPUP_BACK, "sale_label"},
    {PlaceholderPicture::Picture, "wheelFrontLand", Root3dAsset::WHEEL_BACK, "wheel_land"},
    {PlaceholderPicture::Picture, "wheelFrontPort", Root3dAsset::WHEEL_BACK, "wheel_port"},
    // "Land" and "Port" are swapped on purpose: the paper is wide on a portrait screen and high on a landscape screen.
    {PlaceholderPicture::Picture, "bossBackPaperPort", Root3dAsset::BOSS_CELL_BACK, "BossDiffSelPopUpPaperBackLand"},
    {PlaceholderPicture::Picture, "bossBackPaperLands", Root3dAsset::BOSS_CELL_BACK, "BossDiffSelPopUpPaperBackPort"},
    {PlaceholderPicture::Picture, "helper_bg", Root3dAsset::ATLAS_HELPER, "bubble"},
    {PlaceholderPicture::Picture, "frame1", Root3dAsset::ATLAS_HELPER, "helper_1"},
    {PlaceholderPicture::Picture, "frame2", Root3dAsset::ATLAS_HELPER, "helper_2"},
    {PlaceholderPicture::Picture, "frame3", Root3dAsset::ATLAS_HELPER, "helper_3"},
    {PlaceholderPicture::Picture, "frame4", Root3dAsset::ATLAS_HELPER, "helper_4"},
};

// Builds a plate (a background made of nine pictures) of the given size. If the size is too small for the corner pictures, builds
// a larger plate and scales it down.
rt::DisplayPtr buildNineSlice(const rt::Atlas& atlas, const char* prefix, double width, double height) {
    const double scale = std::min({1.0, width / (2 * NineSliceMaker::PIECE_SIZE), height / (2 * NineSliceMaker::PIECE_SIZE)});
    if (scale <= 0) return rt::make<rt::MinSizeSprite>(width, height);
    auto plate = NineSliceMaker::makeSpriteFromAtlas(atlas, int(width / scale), int(height / scale), prefix);
    plate->setScale(scale);
    return plate;
}

// Returns null if the atlas or the picture is missing.
rt::DisplayPtr buildPicture(const PlaceholderPicture& stand, double width, double height) {
    const rt::AtlasPtr atlas = Root3dAsset::getAtlas(stand.atlas);
    if (!atlas) return nullptr;
    if (stand.kind == PlaceholderPicture::NineSlice || stand.kind == PlaceholderPicture::RotatedNineSlice) {
        if (!atlas->has(stand.picture + std::string("1"))) return nullptr;
        if (stand.kind == PlaceholderPicture::NineSlice) return buildNineSlice(*atlas, stand.picture, width, height);
        // Build the plate with width and height swapped, because it is then rotated by -90 degrees.
        auto plate = buildNineSlice(*atlas, stand.picture, height, width);
        plate->setPivot(int(height / plate->scaleX()), 0);
        plate->setRotation(TweenHelper::deg2rad(-90));
        return plate;
    }
    const rt::TexturePtr texture = atlas->find(stand.picture);
    if (!texture) return nullptr;
    auto picture = rt::make<rt::Picture>(texture);
    picture->setHeight(height);
    picture->setWidth(width);
    return picture;
}

rt::DisplayPtr buildPlaceholder(const rt::LayoutChild& child) {
    if (child.name == "bg_veg")
        return Shell::get().createTargetCountersBackground(); // the plate behind the target counters of a level
    const auto stand = std::ranges::find(placeholderPictures, child.name, &PlaceholderPicture::name);
    // Any other placeholder becomes an empty object, which the game fills later.
    if (stand == std::end(placeholderPictures)) return rt::make<rt::MinSizeSprite>(child.width, child.height);
    rt::DisplayPtr picture = buildPicture(*stand, child.width, child.height);
    if (!picture) {
        Log::w("[UIParser] constructChildren :: no picture", stand->picture, "of atlas", stand->atlas, "for", child.name);
        return rt::make<rt::MinSizeSprite>(child.width, child.height);
    }
    if (stand->kind != PlaceholderPicture::RotatedNineSlice) picture->setRotation(TweenHelper::deg2rad(child.rotation));
    return picture;
}

// Returns the last part of the child's class path, for example "title" for "ui.clips::Menu/title".
std::string_view lastPartOfClassPath(const rt::LayoutChild& child) {
    return std::string_view(child.classPath).substr(child.classPath.rfind('/') + 1);
}

rt::DisplayPtr buildButton(const rt::LayoutChild& child, double wPadding, double hPadding) {
    auto button = Button::create(UIParser::acquireRecord(child.layout), lastPartOfClassPath(child));
    button->wPadding = wPadding, button->hPadding = hPadding;
    return button;
}

template <class Element>
rt::DisplayPtr build(const rt::LayoutChild& child) {
    return rt::make<Element>(UIParser::acquireRecord(child.layout));
}

// Builds a child that has its own layout. The child's class name can match several of the conditions below. The first match
// decides.
rt::DisplayPtr buildNestedElement(const rt::LayoutChild& child) {
    const std::string_view path = lastPartOfClassPath(child);
    const auto isOneOf = [path](std::initializer_list<const char*> parts) {
        return std::ranges::any_of(parts, [path](const char* part) { return path.find(part) != std::string_view::npos; });
    };
    if (isOneOf({"CloseButtonMobile"})) return buildButton(child, 40, 40);
    if (isOneOf({"ExitButtonSettings", "MailButtonSetings", "BaseCheckBoxLang", "BaseCheckBoxMusic", "BaseCheckBoxSound",
                 "BaseCheckBoxNotif"}))
        return buildButton(child, 50, 20);
    if (isOneOf({"DialogHeader"})) return build<DialogHeader>(child);
    if (child.baseClass == "ui.clips::BaseButton") return buildButton(child, Button::PADDING, Button::PADDING);
    if (isOneOf({"SocNetworkPanel"})) return Shell::get().loginPanel(); // all screens share a single login panel
    if (isOneOf({"VScroll"})) return build<VScroll>(child);
    if (isOneOf({"HScroll"})) return build<HScroll>(child);
    if (isOneOf({"MobileScrollElement"})) return build<Container>(child);
    if (isOneOf({"MobileScroll"})) return build<MobileScroll>(child);
    if (path.starts_with("ui.clips::TabButton")) return build<TabButton>(child);
    if (!UIParser::HELLOWEEN_DECORATION && isOneOf({"HelloweenDecoration"})) return rt::make<Container>();
    return build<Container>(child);
}

} // namespace

LayoutRecordPtr UIParser::acquireRecord(std::string_view classPath) {
    return getOrCreateRecord(std::string(classPath), rt::loadLayout(classPath));
}

LayoutRecordPtr UIParser::acquireRecord(rt::LayoutPtr layout) {
    const std::string classPath = layout->classPath();
    return getOrCreateRecord(classPath, std::move(layout));
}

void UIParser::releaseRecord(std::string_view classPath) {
    const auto found = recordsInUse().find(classPath);
    if (found != recordsInUse().end() && --found->second->useCount == 0)
        storeUnusedRecord(std::move(recordsInUse().extract(found).mapped()));
}

const std::map<std::string, LayoutRecordPtr, std::less<>>& UIParser::usedRecords() { return recordsInUse(); }

NamedChildren UIParser::constructChildren(rt::Sprite& holder, const std::vector<rt::LayoutChild>& children) {
    NamedChildren built;
    for (const rt::LayoutChild& child : children) {
        if (child.name == "ny2015_image") continue; // an old New Year picture that is no longer shown
        const bool placeholder = child.kind == rt::LayoutChild::Kind::Placeholder ||
                                 lastPartOfClassPath(child).find("PlaceHolder") != std::string_view::npos;
        const rt::DisplayPtr object = child.kind == rt::LayoutChild::Kind::Text ? convertToGpuText(child)
                                      : placeholder                             ? buildPlaceholder(child)
                                                                                : buildNestedElement(child);
        if (!object || object->isDisposed()) { // the shared login panel may have been disposed with the previous screen
            Log::i("unknown");
            continue;
        }
        object->setPosition(std::floor(child.x), std::floor(child.y));
        if (!placeholder) {
            object->setScaleX(child.scaleX);
            object->setScaleY(child.scaleY);
            object->setRotation(TweenHelper::deg2rad(child.rotation));
        }
        object->setName(child.name);
        holder.add(object);
        built[child.name] = object;
    }
    return built;
}

rt::DisplayPtr UIParser::convertToGpuText(const rt::LayoutChild& text) {
    const rt::TextFormat& format = text.format;
    const char* const bitmapFont = text.name == "count_text" ? Root3dAsset::GRAY_FONT
                                   : text.name == "tfPoints" ? Root3dAsset::BARREL_FONT
                                                             : nullptr;
    if (bitmapFont) {
        auto made = rt::make<rt::BitmapText>(text.width, text.height, text.text, bitmapFont, format.size);
        made->setAlign(format.align, format.verticalAlign);
        made->setFit(rt::TextFit::Shrink);
        return made;
    }
    auto made = rt::make<TextFieldUni>(text.width, text.height, text.text, format.font, format.size, format.color, format.bold);
    made->setFormat(format);
    made->setEffects(text.effects);
    made->setFit(rt::TextFit::Shrink);
    return made;
}

void UIParser::fitIn(rt::DisplayPtr object, rt::Sprite& holder, bool add) {
    const int width = int(holder.width()), height = int(holder.height());
    const double scale = std::max(width / object->width(), height / object->height());
    if (std::isfinite(scale)) object->setScale(scale); // `scale` is infinite if the object's picture is missing
    object->setPosition(std::floor((width - object->width()) / 2) + object->pivotX(),
                        std::floor((height - object->height()) / 2) + object->pivotY());
    if (add) holder.add(std::move(object));
}

void UIParser::scaleTextField(rt::DisplayObject& text) {
    if (rt::clock().hasTweens(&text)) return;
    if (text.pivotX() == 0) {
        const int x = int(text.width() / 2), y = int(text.height() / 2);
        text.setPivot(x, y);
        text.setPosition(text.x() + x, text.y() + y);
    }
    rt::clock().tween(&text, Config::TEXT_FIELD_SCALE_TIME, rt::Ease::InQuad).scaleTo(1.2).repeat(2, 0.1).alternateDirection();
}

double UIParser::fitToPow2(int width, int height, std::string_view classPath) {
    constexpr std::string_view keptWhole[] = {"add5movesMobile",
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
    const std::size_t package = classPath.rfind("::");
    if (std::ranges::find(keptWhole, package == std::string_view::npos ? classPath : classPath.substr(package + 2)) !=
        std::end(keptWhole))
        return 1;

    const auto factor = [](int size) {
        for (const int step : {1008, 504, 252, 126, 63}) // slightly less than the powers of two
            if (size >= step) return size % step < step / 1.6 ? double(step) / size : 1.0;
        return 1.0;
    };
    return std::min(factor(width), factor(height));
}

} // namespace hollyfen
