/*
 * Keeps one current mask and the shared tile sprite, and replaces both when another mask is
 * created.
 */
#include "games/bubble/BubbleFieldMask.h"

// Not built yet.
namespace hollyfen {

namespace {
BubbleFieldMask* present = nullptr;
}

BubbleFieldMask* BubbleFieldMask::instanse() { return present; }

void BubbleFieldMask::created() {
    // The old mask goes first, because its destructor() clears the shared _fieldBG that is made
    // anew below.
    if (present) present->destructor();
    present = this;
    _fieldBG = rt::make<rt::Sprite>();
}

void BubbleFieldMask::createMegaHarvestField() {}
void BubbleFieldMask::redrawBubbleFieldMask() {}

void BubbleFieldMask::destructor() {
    if (present != this) return;
    present = nullptr;
    _fieldBG->dispose();
    _fieldBG = nullptr;
    dispose();
}

} // namespace hollyfen
