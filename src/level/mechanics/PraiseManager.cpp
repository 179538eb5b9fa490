#include "level/mechanics/PraiseManager.h"

#include "base/log/Log.h"
#include "level/animations/PraiseWordAnimation.h"
#include "level/field/BubbleField.h"
#include "level/hud/FloatingWordsLayer.h"

#include <algorithm>
#include <span>

namespace hollyfen {

namespace {

using Word = PraiseWordType;
struct Praise {
    int occasion;
    const char* word;
};
constexpr Praise ofPowers[] = {
    {BallSubtype::SUPERBOMB_MELON, Word::FABULOUS},
    {BallSubtype::SUPERBOMB_WATERMELON, Word::BRILLIANT},
    {BallSubtype::SUPERBOMB_TOMATO, Word::FANTASTIC},
};
constexpr Praise ofCascades[] = {
    {3, Word::MARVELOUS}, {5, Word::EXCELLENT},  {7, Word::PERFECT},    {10, Word::MARVELOUS}, {12, Word::EXCELLENT},
    {15, Word::PERFECT},  {20, Word::MARVELOUS}, {25, Word::EXCELLENT}, {30, Word::PERFECT},
};

const char* wordFor(std::span<const Praise> praises, int occasion) {
    const auto praise = std::ranges::find(praises, occasion, &Praise::occasion);
    return praise == praises.end() ? nullptr : praise->word;
}

constexpr double middle = BubbleField::FIELD_SIZE * BubbleCell::CELL_SIZE / 2.0;
constexpr rt::Point centre{middle, middle - BubbleCell::CELL_SIZE / 2.0};

} // namespace

void PraiseManager::praiseUpline(int cascadeStep) { displayPraiseWord(wordFor(ofCascades, cascadeStep)); }
void PraiseManager::praiseSuperElement(int kind) { displayPraiseWord(wordFor(ofPowers, kind)); }

void PraiseManager::displayPraiseWord(const char* word) {
    if (!word || showing_) return;
    FloatingWordsLayer* const layer = FloatingWordsLayer::instance.get();
    if (!layer) return Log::e("displayPraiseWord error create");
    FloatingWordsLayer::moveOnTop(); // must be called before convert(), because moveOnTop() can change the layer's coordinates
    const auto animation = layer->add(rt::make<PraiseWordAnimation>(word));
    const rt::Point place = BubbleField::getInstance()->convert(centre, *layer);
    animation->setPosition(place.x, place.y);
    showing_ = animation->ref();
    animation->start();
}

} // namespace hollyfen
