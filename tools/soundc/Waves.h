#pragma once

#include "Audio.h"
#include "Score.h"

// Adds the notes of an oscillator: the thump, breath or bubble below a sampled instrument.
void addWaves(const Voice& voice, Audio& audio);

// The pitch that a gliding or trembling note has reached after so many seconds.
double keyAt(const Note& note, const Instrument& instrument, double time);
