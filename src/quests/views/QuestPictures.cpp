#include "quests/views/QuestPictures.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "data/BallType.h"
#include "quests/QuestConditionItem.h"
#include "quests/QuestEvent.h"

namespace hollyfen {
namespace {

struct BoosterIcon {
    int id;
    const char* picture;
    double shiftDown = 0;
};
constexpr BoosterIcon boosterIcons[] = {
    {2, "icon2_pick"}, {3, "icon2_locust"}, {4, "icon2_plus1"}, {5, "icon2_cat", 10}, {6, "icon2_hand"}};
constexpr double iconToPlateRatio = 0.8;

constexpr std::pair<std::string_view, const char*> picturesOfConditionTypes[] = {
    {QuestEvent::COLLECT_SPIDERWEB, "icon_web"},
    {QuestEvent::COLLECT_RED_FLOWER, "flowerRed_4_idle"},
    {QuestEvent::DESTROY_REEDS, "icon_swamp"}};
constexpr std::pair<int, const char*> picturesOfItems[] = {{BallType::PEPPERBOX, "pepperbox"},
                                                           {BallType::WORM, "worm_3_icon"},
                                                           {BallType::FLOWER, "flower_3_idle"},
                                                           {BallType::BASKET, "basket_icon"}};

std::string pictureNameOf(const QuestConditionItem& condition) {
    for (const auto& [key, picture] : picturesOfConditionTypes)
        if (condition.type == key) return picture;
    for (const auto& [item, picture] : picturesOfItems)
        if (condition.item_id == item) return picture;
    return condition.item_id > 0 ? "Crystal_" + std::to_string(condition.item_id) + "_icon" : "";
}

void addSquarePicture(rt::Sprite& parent, std::string_view name, const rt::Point& corner, double side) {
    const rt::PicturePtr picture = QuestPictures::createPicture(name);
    if (!picture) return;
    picture->setWidth(side);
    picture->setHeight(side);
    picture->setPosition(corner.x, corner.y);
    parent.add(picture);
}

} // namespace

rt::PicturePtr QuestPictures::createPicture(std::string_view name) {
    const rt::TexturePtr texture = name.empty() ? nullptr : textureOf(Root3dAsset::ATLAS_ICONS, name);
    return texture ? rt::make<rt::Picture>(texture) : nullptr;
}

rt::SpritePtr QuestPictures::createBoosterPicture(int id, double side) {
    const auto square = rt::make<rt::Sprite>();
    addSquarePicture(*square, "booster_plate", {}, side);
    const double margin = side * (1 - iconToPlateRatio) / 2;
    for (const BoosterIcon& icon : boosterIcons)
        if (icon.id == id) addSquarePicture(*square, icon.picture, {margin, margin + icon.shiftDown}, side * iconToPlateRatio);
    return square;
}

rt::SpritePtr QuestPictures::createConditionPicture(const QuestConditionItem& condition, double side) {
    if (condition.type == QuestEvent::USE_BOOSTER) return createBoosterPicture(condition.item_id, side);
    const auto square = rt::make<rt::Sprite>();
    addSquarePicture(*square, pictureNameOf(condition), {}, side);
    return square;
}

} // namespace hollyfen
