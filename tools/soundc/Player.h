#pragma once

#include "Audio.h"
#include "Score.h"

// Creates the samples of a sound from its notes, including the echo after the last note.
Audio renderSound(const Sound& sound);
