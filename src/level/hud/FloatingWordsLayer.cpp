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

constexpr int comboSoundCount = 7;
constexpr int voiceSoundCount = 3;
constexpr double fieldWidth = FieldMeasures::FIELD_SIZE * FieldMeasures::CELL_SIZE;
// When the player selects a booster, its name rises from this point of the field towards the middle.
constexpr rt::Point boosterNameStartPosition{0.5 * fieldWidth, 0.6 * fieldWidth};
constexpr double boosterNameSeconds = 1.2;
constexpr int boosterNameRise = 100;

struct TextStyle {
    double size;
    rt::Color color;
    double outlineBlur, outlineStrength;
};
constexpr TextStyle boosterNameStyle{80, 0xF5CD22, 8, 10}, comboScoreStyle{50, 0xFBEC31, 5, 15};

// Creates a text in big, colourful letters, for example the name of a booster. The caller adds it to the screen. `width` and
// `height` are the size of the box in which the text is centred.
std::shared_ptr<TextFieldUni> makeText(const std::string& text, double width, double height, const TextStyle& look) {
    const auto made = rt::make<TextFieldUni>(width, height, text, "Verdana", look.size, look.color);

    // Centre the text. If it is too long for the box, use smaller letters.
    rt::TextFormat format = made->format();
    format.align = format.verticalAlign = rt::Align::Center;
    made->setFormat(format);
    made->setFit(rt::TextFit::Shrink);

    // Add an orange shade inside the letters, and a dark brown outline around them.
    made->setEffects(
        {{.kind = rt::TextEffect::Kind::Shadow,
          .blurX = 20,
          .blurY = 20,
          .strength = 2,
          .distance = 15,
          .angle = 90,
          .gradient = {{.position = 0, .color = 0xD6D6D5, .alpha = 0}, {.position = 1, .color = 0xF99F01, .alpha = 1}},
          .onlyInsideShape = true},
         {.kind = rt::TextEffect::Kind::Glow,
          .color = 0x562C03,
          .blurX = look.outlineBlur,
          .blurY = look.outlineBlur,
          .strength = look.outlineStrength}});

    made->setTouchable(false); // touches go to the field behind the text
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
    SoundManager::playSound(MSound::UPLINE + std::to_string(std::min(step, comboSoundCount)));
}

// Called when the player selects a booster. Shows its name in big letters in front of the field. The name rises, grows and then
// disappears. `key` is the key of the text in the language files.
void FloatingWordsLayer::showBigText(const std::string& key) {
    const BubbleField* const field = BubbleField::getInstance();
    if (!instance || !field) return; // no level is running
    Log::add("BOOSTER word", key);

    // Move this layer in front of everything else. This must come before the next step, because it can change the parent of the
    // layer. The position of the word depends on this parent.
    moveOnTop();

    // Add the word a little below the middle of the field, and start its animation.
    const auto word = rt::make<FloatingItem>(makeText(LangManager::get(key), 600, 300, boosterNameStyle));
    const rt::Point place = field->localToOther(boosterNameStartPosition, *instance.get());
    word->setPosition(int(place.x), int(place.y));
    instance->add(word);
    word->animate(boosterNameSeconds, boosterNameRise);
}

// Called for a match whose pieces are a target of the level. Shows how much the match counts, as a number in front of it. The
// number grows and fades out. (`x`, `y`) is its centre, relative to this layer.
void FloatingWordsLayer::showComboScore(int value, double x, double y) {
    if (!instance) return; // no level is running
    ScoreFloatingItem number(makeText(std::to_string(value), ScoreFloatingItem::COMBO_SCORE_WIDTH,
                                      ScoreFloatingItem::COMBO_SCORE_HEIGHT, comboScoreStyle),
                             x, y);
    moveOnTop(); // moves this layer in front of everything else

    // `number` is destroyed at the end of this function. But the layer now owns the text, so the animation continues.
    instance->add(number.displayObj);
    number.animate();
}

void FloatingWordsLayer::moveOnTop() {
    const bool isQuitDialogOpen = QuitLevelDialog::existingInstance() || QuitLevelWithAmuletDialog::existingInstance();
    if (!instance || !Root3d::instance || isQuitDialogOpen) return;
    Root3d::instance->add(instance->sharedPointer<FloatingWordsLayer>()); // the last child is in front of all others
}

} // namespace hollyfen
