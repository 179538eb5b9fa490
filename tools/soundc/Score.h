#pragma once

#include <cstdint>
#include <string>
#include <vector>

// How a voice sounds. Times are milliseconds, volumes decibels.
struct Instrument {
    double bank = 0, program = -1; // number of the sampled instrument
    double drum = -1;              // the drum's key in a drum kit; its notes can only be "x"
    std::string wave;              // sine, triangle or noise, instead of samples
    double volume = 0, pan = 0;    // pan: -1 left, 1 right
    double reverb = 30, chorus = 0;
    double touch = 88;            // how hard notes are struck, 1 to 127
    double ring = 0;              // a note sounds at least this long
    double hold = 0.92;           // how much of its time a note sounds; 1: all of it
    double strum = 0;             // delay between the notes of a chord
    double loose = 0;             // largest random deviation from the beat
    double vibrato = 0;           // cents
    double up = 0;                // semitones
    double from = 48;             // the lowest key for notes taken from the chords
    double at = 0;                // delay of the whole voice
    double attack = 2, decay = 0; // only for waves; decay 0: constant volume until the end of the note
    double focus = 1.5;           // only for noise: the higher, the narrower the band around its pitch

    bool operator==(const Instrument&) const = default;
};

// One note. If it glides, it has several keys. `start` counts from the start of the sound; times are seconds.
struct Note {
    double start = 0, length = 0;
    std::vector<double> keys;
    double touch = 0;
};

struct Voice {
    Instrument instrument;
    std::vector<Note> notes;
};

struct Sound {
    std::string name;
    bool loop = false;
    double loudness = -18; // LUFS; music: of the whole piece; effect: of its loudest moment
    double treble = 0;     // decibels added above 3 kHz
    double cut = 0;        // ms after which an effect has faded out; 0: it ends by itself
    double length = 0;     // seconds from the first beat to the end of the last bar
    std::vector<Voice> voices;
    std::string text; // everything that determines the sound, to check whether its file is up to date
};
