#include "level/mechanics/PraiseManager.h"

#include "base/log/Log.h"
#include "level/animations/PraiseWordAnimation.h"
#include "level/field/BubbleField.h"
#include "level/hud/FloatingWordsLayer.h"

#include <algorithm>
#include <span>

namespace hollyfen {

namespace {

using PraiseWord = PraiseWordType;
struct Praise {
    int occasion; // the subtype of an exploding super vegetable, or the step of a cascade
    const char* word;
};
constexpr Praise superVegetablePraises[] = {
    {BallSubtype::SUPERBOMB_MELON, PraiseWord::FABULOUS},
    {BallSubtype::SUPERBOMB_WATERMELON, PraiseWord::BRILLIANT},
    {BallSubtype::SUPERBOMB_TOMATO, PraiseWord::FANTASTIC},
};
constexpr Praise cascadePraises[] = {
    {3, PraiseWord::MARVELOUS},  {5, PraiseWord::EXCELLENT},  {7, PraiseWord::PERFECT},
    {10, PraiseWord::MARVELOUS}, {12, PraiseWord::EXCELLENT}, {15, PraiseWord::PERFECT},
    {20, PraiseWord::MARVELOUS}, {25, PraiseWord::EXCELLENT}, {30, PraiseWord::PERFECT},
};

const char* wordFor(std::span<const Praise> praises, int occasion) {
    const auto praise = std::ranges::find(praises, occasion, &Praise::occasion);
    return praise == praises.end() ? nullptr : praise->word;
}

constexpr double fieldMiddle = BubbleField::FIELD_SIZE * BubbleCell::CELL_SIZE / 2.0;
constexpr rt::Point praiseWordPosition{fieldMiddle, fieldMiddle - BubbleCell::CELL_SIZE / 2.0};

} // namespace

// "Upline" is an old name for a cascade: several matches that follow from one move of the player.
void PraiseManager::praiseUpline(int cascadeStep) { displayPraiseWord(wordFor(cascadePraises, cascadeStep)); }
void PraiseManager::praiseSuperElement(int kind) { displayPraiseWord(wordFor(superVegetablePraises, kind)); }

// Shows a word of praise, such as "excellent", in the middle of the field. Called after a strong effect or a long cascade.
// `word`: the name of the texture that shows the word; null: this effect or cascade gets no praise.
void PraiseManager::displayPraiseWord(const char* word) {
    if (!word || wordAnimation_) return; // only one word is visible at a time
    FloatingWordsLayer* const layer = FloatingWordsLayer::instance.get();
    if (!layer) return Log::e("displayPraiseWord error create");

    // Move the layer for words in front of everything else. This must come first, because it can change the layer's coordinates.
    FloatingWordsLayer::moveOnTop();

    // Add the word to the layer, in the middle of the field.
    const auto animation = layer->add(rt::make<PraiseWordAnimation>(word));
    const rt::Point place = BubbleField::getInstance()->localToOther(praiseWordPosition, *layer);
    animation->setPosition(place.x, place.y);

    // Start the animation. At its end, the word disappears, and `wordAnimation_` becomes null by itself.
    wordAnimation_ = animation->weakRef();
    animation->start();
}

} // namespace hollyfen
