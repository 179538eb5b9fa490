#pragma once

#include "Audio.h"
#include "Score.h"

// Computes the notes of a voice whose instrument has a `wave`, and adds them to `audio`. Such notes sound like thumps or breaths.
void addWaves(const Voice& voice, Audio& audio);

// Returns the pitch of a note `time` seconds after its start, including glide and vibrato. The unit is MIDI keys.
double keyAt(const Note& note, const Instrument& instrument, double time);
