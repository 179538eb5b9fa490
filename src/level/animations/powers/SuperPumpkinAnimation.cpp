#include "level/animations/powers/SuperPumpkinAnimation.h"

#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/LevelTargets.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"
#include "toolkit/TextFieldUni.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {

namespace {

constexpr int bonusPerPiece = 3;
constexpr int spellIntervalMilliseconds = 700, blessingDelayMilliseconds = 200,
              endDelayMilliseconds = 100; // milliseconds

constexpr double riseSeconds = 0.7, staySeconds = 0.5, fadeSeconds = 0.2;
constexpr double iconSize = 0.75 * BaseBall::SIZE, textWidth = 200, textHeight = 80, textSize = 40;
// Smallest and largest x position of a spell (an icon with a magic word), so that the whole spell is visible on a narrow screen.
constexpr double minSpellX = (iconSize + textWidth) / 2, maxSpellX = BubbleField::FIELD_SIZE * BaseBall::SIZE - minSpellX;
constexpr double minSpellY = minSpellX; // leaves space above the spell, because the spell rises
constexpr double startScale = 0.2, endScale = 2, endAlpha = 0.5;
constexpr double minRiseHeight = 30, riseHeightRange = 50;
constexpr double maxRotation = std::numbers::pi / 12;

struct SpellText {
    int type;
    const char* textKey;
    rt::Color glowColor;
};
constexpr SpellText spellTexts[] = {
    {BallType::PEPPER, "spellwordpepper"_text, 0x5993ff},       {BallType::WATERMELON, "spellwordwatermelon"_text, 0x3f9c27},
    {BallType::PUMPKIN, "spellwordpumpkin"_text, 0xff9732},     {BallType::TOMATO, "spellwordtomato"_text, 0xfe4210},
    {BallType::AUBERGINE, "spellwordaubergine"_text, 0x9364c3}, {BallType::MELON, "spellwordmelon"_text, 0xceaa24},
};
constexpr SpellText defaultSpellText{0, "spellworddefault"_text, 0x000000};

bool canGetBonus(int type) { return levelTargets().checkTypeForExtraValue(type); }

// When a super pumpkin takes effect, a "spell" appears for each type of vegetable. Creates this spell: a picture of the
// vegetable, and a magic word to the right of it.
rt::SpritePtr makeSpellView(int type) {
    // Find the magic word and its colour.
    const auto found = std::ranges::find(spellTexts, type, &SpellText::type);
    const SpellText& spell = found == std::end(spellTexts) ? defaultSpellText : *found;

    // Add the picture of the vegetable.
    const auto view = rt::make<rt::Sprite>();
    const auto icon = view->add(rt::make<BallImage>(type, BaseBall::DEFAULT, BallImage::ANIMATION_IDLE));
    icon->setScale(iconSize / BaseBall::SIZE);

    // Add the magic word in white letters with a coloured glow. A long word gets smaller letters.
    const auto word =
        view->add(rt::make<TextFieldUni>(textWidth, textHeight, LangManager::get(spell.textKey), "", textSize, 0xffffff));
    word->setPosition(iconSize, (iconSize - textHeight) / 2);
    rt::TextFormat format = word->format();
    format.verticalAlign = rt::Align::Center;
    word->setFormat(format);
    word->setFit(rt::TextFit::Shrink);
    word->setEffects({{.kind = rt::TextEffect::Kind::Glow, .color = spell.glowColor, .blurX = 5, .blurY = 5, .strength = 100}});

    // The spell will grow around its middle.
    view->setPivot((iconSize + textWidth) / 2, iconSize / 2);
    return view;
}

} // namespace

void SuperPumpkinAnimation::defineVulnerableItems() {
    reservePiecesWhere([](const BaseBall& piece) { return piece.isPrimitive() && canGetBonus(piece.type); });
}

// Called when a super pumpkin takes effect. Handles one type of vegetable after another. First, a "spell" appears: an icon with a
// magic word. Then comes the "blessing": from now on, each vegetable of this type counts as several vegetables.
void SuperPumpkinAnimation::start() {
    // Find the vegetables that get the blessing, and store them in `remainingCellsByVegetable_`.
    sortAffectedTargetsByType();

    // If there are none, end the animation after a short pause.
    if (remainingCellsByVegetable_.empty()) {
        rt::timers().afterMilliseconds(endDelayMilliseconds, this, [this] { reportCompletionAndShutDown(); });
        return;
    }

    // Plan the spell and the blessing for each type. The blessing comes while the spell is still rising.
    SoundManager::addPostSound(MSound::USE_SUPER_PUMPKIN);
    remainingSpellCount_ = int(remainingCellsByVegetable_.size()); // the animation ends when all spells have disappeared
    int spellDelay = 0;                                            // milliseconds from now
    for (const auto& [type, cells] : remainingCellsByVegetable_) {
        rt::timers().afterMilliseconds(spellDelay, this, [this, type = type] { showSpellForType(type); });
        rt::timers().afterMilliseconds(spellDelay + blessingDelayMilliseconds, this,
                                       [this, type = type] { applyBlessingToType(type); });
        spellDelay += spellIntervalMilliseconds;
    }
}

// Groups the affected cells by the vegetable in them. A special piece counts as the vegetable from which it was made.
void SuperPumpkinAnimation::sortAffectedTargetsByType() {
    for (const BubblePosition& at : *affectedCells_) {
        const BubbleCell& cell = fieldContainer_.getCellByPosition(at);
        const BallPtr& piece = cell.ball();
        if (!piece || cell.isImmuneToExtraBonus() || piece->isCherryBomb() || piece->isBug()) continue;
        if (canGetBonus(piece->type)) remainingCellsByVegetable_[piece->type].push_back(at);
    }
}

// Called when a super pumpkin takes effect, once for each type of vegetable. Shows a spell: an icon of the vegetable with a magic
// word. The spell rises above the pumpkin, stays there for a moment and fades.
void SuperPumpkinAnimation::showSpellForType(int type) {
    // Create an invisible holder at the pumpkin, slightly tilted. Keep it away from the edge of the field, so that the whole
    // spell is visible.
    const auto holder = fieldContainer_.add(rt::make<rt::Sprite>());
    holder->setTouchable(false);
    const rt::Point pumpkin = epicentre_.getCenterPoint();
    holder->setPosition(std::clamp(pumpkin.x, minSpellX, maxSpellX), std::max(pumpkin.y, minSpellY));
    holder->setRotation(rt::visualRandom().between(-maxRotation, maxRotation));

    // Put the small spell into the holder.
    rt::Sprite* const spell = holder->add(makeSpellView(type)).get();
    spell->setScale(startScale);

    // Let the spell grow to its normal size and rise. After a pause, it grows again and fades.
    rt::Clock& clock = animationClock();
    clock.tween(spell, riseSeconds, rt::Ease::OutQuad)
        .scaleTo(1)
        .moveYTo(-minRiseHeight - riseHeightRange * rt::visualRandom().fraction())
        .onComplete([&clock, spell] { clock.tween(spell, fadeSeconds).delay(staySeconds).scaleTo(endScale).alphaTo(endAlpha); });

    // Then remove the spell.
    const double secondsUntilFaded = riseSeconds + staySeconds + fadeSeconds;
    clock.afterSeconds(secondsUntilFaded, this, [this, holder] {
        holder->dispose();
        onSpellFaded(); // after the last spells, continues the turn and ends this animation
    });
}

// The turn can go on before the last spells have faded.
void SuperPumpkinAnimation::onSpellFaded() {
    const bool areAllVegetablesBlessed = remainingCellsByVegetable_.empty();
    if (areAllVegetablesBlessed) reportCompletion(); // lets the turn go on; a second call does nothing
    --remainingSpellCount_;
    if (remainingSpellCount_ == 0) shutDown(); // ends this animation
}

// Gives the vegetables of this type an extra value, so that each of them counts as several vegetables.
void SuperPumpkinAnimation::applyBlessingToType(int type) {
    const auto typeAndCells = remainingCellsByVegetable_.extract(type); // removes the type from the list
    for (const BubblePosition& at : typeAndCells.mapped()) {
        const BallPtr& piece = fieldContainer_.getCellByPosition(at).ball();
        if (piece) piece->setExtraValuePermanent(piece->extraValuePermanent() + bonusPerPiece);
    }
    SoundManager::playSound(MSound::EXTRA_BONUS);
}

} // namespace hollyfen
