#include "level/hud/FloatingWordsLayer.h"

#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/FieldMeasures.h"
#include "level/LevelState.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/dialogs/QuitLevelWithAmuletDialog.h"
#include "level/field/BubbleField.h"
#include "level/hud/FloatingItem.h"
#include "toolkit/Root3d.h"
#include "toolkit/TextFieldUni.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int lastComboSound = 7;
constexpr int voiceSoundCount = 3;
constexpr double fieldWidth = FieldMeasures::FIELD_SIZE * FieldMeasures::CELL_SIZE;
// Start position of a word, relative to the field. The word rises from this point towards the middle of the field.
constexpr rt::Point wordStart{0.5 * fieldWidth, 0.6 * fieldWidth};
constexpr double wordSeconds = 1.2;
constexpr int wordRise = 100;

struct TextStyle {
    double size;
    rt::Color color;
    double outlineBlur, outlineStrength;
};
constexpr TextStyle boosterWordStyle{80, 0xF5CD22, 8, 10}, comboScoreStyle{50, 0xFBEC31, 5, 15};

std::shared_ptr<TextFieldUni> makeText(const std::string& text, double width, double height, const TextStyle& look) {
    const auto made = rt::make<TextFieldUni>(width, height, text, "Verdana", look.size, look.color);
    rt::TextFormat format = made->format();
    format.align = format.verticalAlign = rt::Align::Center;
    made->setFormat(format);
    made->setFit(rt::TextFit::Shrink);
    made->setEffects(
        {{.kind = rt::TextEffect::Kind::Shadow,
          .blurX = 20,
          .blurY = 20,
          .strength = 2,
          .distance = 15,
          .angle = 90,
          .gradient = {{.position = 0, .color = 0xD6D6D5, .alpha = 0}, {.position = 1, .color = 0xF99F01, .alpha = 1}},
          .inner = true},
         {.kind = rt::TextEffect::Kind::Glow,
          .color = 0x562C03,
          .blurX = look.outlineBlur,
          .blurY = look.outlineBlur,
          .strength = look.outlineStrength}});
    made->setTouchable(false);
    return made;
}

} // namespace

void FloatingWordsLayer::onCreated() {
    Log::i("FloatingWordsLayer  init");
    instance = this;
    setTouchable(false);
    LevelState::current().on(LevelState::END, this, &FloatingWordsLayer::dispose);
}

void FloatingWordsLayer::playComboSounds(int step) {
    if (!instance) return;
    const int voiceSound = step - 1; // the first voice sound is played for the second match of a move
    if (voiceSound >= 1 && voiceSound <= voiceSoundCount)
        SoundManager::playSound(MSound::VEGETABLE_YAHOO_COMBINATION + ("_" + std::to_string(voiceSound)));
    SoundManager::playSound(MSound::UPLINE + std::to_string(std::min(step, lastComboSound)));
}

void FloatingWordsLayer::showBigText(const std::string& key) {
    const BubbleField* const field = BubbleField::getInstance();
    if (!instance || !field) return;
    Log::add("BOOSTER word", key);
    moveOnTop(); // changes the parent of this layer, so it must be called before the word's position is calculated
    const auto word = rt::make<FloatingItem>(makeText(LangManager::get(key), 600, 300, boosterWordStyle));
    const rt::Point place = field->convertPoint(wordStart, *instance.get());
    word->setPosition(int(place.x), int(place.y));
    instance->add(word);
    word->animate(wordSeconds, wordRise);
}

void FloatingWordsLayer::showComboScore(int value, double x, double y) {
    if (!instance) return;
    ScoreFloatingItem number(makeText(std::to_string(value), ScoreFloatingItem::COMBO_SCORE_WIDTH,
                                      ScoreFloatingItem::COMBO_SCORE_HEIGHT, comboScoreStyle),
                             x, y);
    moveOnTop();
    instance->add(number.displayObj); // this layer now owns the text, so the animation can continue after this function
    number.animate();
}

void FloatingWordsLayer::moveOnTop() {
    const bool isQuitDialogOpen = QuitLevelDialog::existingInstance() || QuitLevelWithAmuletDialog::existingInstance();
    if (!instance || !Root3d::instance || isQuitDialogOpen) return;
    Root3d::instance->add(instance->sharedPointer<FloatingWordsLayer>()); // the last child is in front of all others
}

} // namespace hollyfen
