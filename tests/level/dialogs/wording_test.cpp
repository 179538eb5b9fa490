#include "play/GameTest.h"

#include "base/lang/LangManager.h"
#include "level/dialogs/GiftWording.h"
#include "level/dialogs/targets/QuestConditions.h"
#include "runtime/data/Json.h"
#include "runtime/display/MinSizeSprite.h"

using namespace hollyfen;

namespace {
rt::Value parseJson(const char* json) { return *rt::json::parse(json); }
} // namespace

TEST_F(GameTest, UnknownGiftsGetNoDescription) {
    start();
    const std::pair<const char*, const char*> cases[] = {
        {R"([{"type":"coins","count":1}])", "Gold|||chest"},
        {R"([{"type":"coins","count":100}])", "Gold||x100|chest"},
        {R"([{"type":"booster","id":3,"count":2,"image":"icon_locust"}])",
         "Locust|Eats a whole row of vegetables.|x2|icon_locust"},
        {R"([{"type":"booster","id":77,"count":2,"image":"icon_cat"}])", "|||"},
        {R"([7])", "|||"},
        {R"([{"type":"coins","count":50},{"type":"booster","id":5,"count":2},{"type":"hat"}])",
         "Your prize|Gold x50, Cat x2|x3|gift_06"},
    };
    for (const auto& [gifts, expected] : cases) {
        const GiftWording words = GiftWording::of(parseJson(gifts));
        EXPECT_EQ(fmt::format("{}|{}|{}|{}", words.name, words.description, words.count, words.pictureName), expected);
    }

    // In Russian, the game shortens the words "на срок" ("for a period") to the first two letters, "на". Each of these letters
    // takes two bytes, so the game must not count bytes.
    LangManager::load("ru");
    const GiftWording words = GiftWording::of(parseJson(R"([{"type":"booster","id":110,"days":1},{"type":"hat"}])"));
    EXPECT_TRUE(words.description.starts_with("VIP-подписка на ")) << words.description;
}

TEST_F(GameTest, TargetsHaveTheSameOrderInLevelAndResults) {
    start();
    const auto targets =
        QuestConditionsStat::getConditionsDataList(parseJson(R"({"questRequirements": {"21": 3, "601": 1, "6": 9, "c20": 20}})"),
                                                   parseJson(R"([{"id": "6", "count": 5}, {"id": "21", "count": 3}])"));
    ASSERT_EQ(targets.size(), 3u);
    EXPECT_EQ(targets[0].item.key + " " + targets[1].item.key + " " + targets[2].item.key, "c20 6 21");
    const auto holder = rt::stage().content().add(rt::make<rt::MinSizeSprite>(800, 200));
    EXPECT_EQ(QuestConditions::makeResultsConditions(targets, *holder).x(), 70);
    for (const char* const text : {"5/9", "Done"}) EXPECT_NE(driver.visibleTexts().find(text), std::string::npos) << text;
}
