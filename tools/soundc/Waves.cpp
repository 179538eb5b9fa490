#include "Waves.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

namespace {

constexpr double twoPi = 2 * std::numbers::pi;
constexpr double fadeOutFraction = 0.4; // a note fades out during this last part of its length, because a sudden end would click

double frequency(double key) { return 440 * std::pow(2, (key - 69) / 12); }

// A state-variable band-pass filter. It keeps the frequencies around `hertz`, so that noise sounds like a breath with this pitch.
class BandpassFilter {
public:
    double operator()(double input, double hertz, double focus) {
        const double g = std::tan(std::numbers::pi * std::min(hertz, 0.45 * Audio::sampleRate) / Audio::sampleRate),
                     k = 1 / focus;
        const double high = (input - (k + g) * band_ - low_) / (1 + g * (g + k));
        const double band = g * high + band_;
        const double low = g * band + low_;
        band_ = g * high + band;
        low_ = g * band + low;
        return band * k;
    }

private:
    double band_ = 0, low_ = 0;
};

class Noise {
public:
    explicit Noise(unsigned seed) : generator_(seed) {}
    double next() { return distribution_(generator_); }

private:
    std::minstd_rand generator_;
    std::uniform_real_distribution<double> distribution_{-1, 1};
};

// The sound wave of one note, without changes of its volume.
class Wave {
public:
    Wave(const Instrument& instrument, Noise& noise) : instrument_(instrument), noise_(noise) {}

    double nextSample(double hertz) {
        phase_ += hertz / Audio::sampleRate;
        phase_ -= std::floor(phase_);
        if (instrument_.waveform == "sine") return std::sin(twoPi * phase_);
        if (instrument_.waveform == "triangle") return 1 - 4 * std::abs(phase_ - 0.5);
        // Use two filters, because a single filter leaves too much of the other frequencies.
        const double filtered =
            secondFilter_(firstFilter_(noise_.next(), hertz, instrument_.pitchClarity), hertz, instrument_.pitchClarity);
        constexpr double amplification = 3; // the filters make the noise quieter
        return amplification * filtered;
    }

private:
    const Instrument& instrument_;
    Noise& noise_;
    double phase_ = 0; // position in the current period of the wave, from 0 to 1
    BandpassFilter firstFilter_, secondFilter_;
};

} // namespace

// Returns the pitch of a note `time` seconds after its start. The pitch changes if the note glides or has a vibrato. The unit is
// MIDI keys. For example, 60.5 is half a semitone above the key 60.
double midiKeyAt(const Note& note, const Instrument& instrument, double time) {
    double key = note.midiKeys.front();

    // A note with several keys glides from each key to the next. All these glides take the same time.
    if (note.midiKeys.size() > 1) {
        // For example, the position 1.25 means that a quarter of the way from midiKeys[1] to midiKeys[2] is done.
        const double position = std::clamp(time / note.length, 0.0, 1.0) * double(note.midiKeys.size() - 1);
        const std::size_t from = std::min(std::size_t(position), note.midiKeys.size() - 2);
        const double share = position - double(from);
        const double smoothShare = share * share * (3 - 2 * share); // starts and ends each glide slowly
        key = note.midiKeys[from] + (note.midiKeys[from + 1] - note.midiKeys[from]) * smoothShare;
    }

    // Add the vibrato, which moves the pitch up and down 6.5 times per second. It reaches its full strength after 0.12 seconds.
    // The setting `vibrato` is in hundredths of a semitone.
    constexpr double vibratoHertz = 6.5, vibratoDelay = 0.12;
    return key + instrument.vibrato / 100 * std::sin(twoPi * vibratoHertz * time) * std::min(1.0, time / vibratoDelay);
}

// Adds the notes of a voice to `audio`. The instrument of this voice is not recorded. Its sound is computed from a sine wave, a
// triangle wave or noise.
void addWaves(const Voice& voice, Audio& audio) {
    const Instrument& instrument = voice.instrument;

    // Convert the times from milliseconds to seconds. A note reaches its full volume after `attack`. If `decay` is not 0, the
    // note then gets quieter.
    const double attack = std::max(0.5, instrument.attack) / 1000, decay = instrument.decay / 1000;

    // Calculate the volume of both channels. The setting `pan` is -1 for left, 0 for the middle and 1 for right.
    const double right = std::sin((instrument.pan + 1) * std::numbers::pi / 4),
                 left = std::cos((instrument.pan + 1) * std::numbers::pi / 4);

    const unsigned noiseSeed = unsigned(voice.notes.size()) + 7; // any number would do, if it is the same in each build
    Noise noise(noiseSeed);

    for (const Note& note : voice.notes) {
        // Calculate the length and the volume of the note.
        const double length = std::max(note.length * instrument.lengthFactor, instrument.minLength);
        const double instrumentVolume = std::pow(10, instrument.volume / 20); // converts decibels to a factor
        const double noteVolume = std::pow(note.velocity / 100, 2);           // 1 if the note is struck with the velocity 100
        constexpr double fullVolume = 0.25;                                   // the volume if both factors are 1
        const double volume = fullVolume * instrumentVolume * noteVolume;
        const double fadeOutTime = length * fadeOutFraction; // seconds at the end of the note

        // Find the first sample of the note, and the sample after its end.
        const std::size_t first = std::size_t(note.start * Audio::sampleRate);
        const std::size_t last = std::min(audio.size(), first + std::size_t(length * Audio::sampleRate));

        // Calculate one sample after the other.
        Wave wave(instrument, noise);
        double hertz = 0;
        for (std::size_t i = first; i < last; ++i) {
            const double time = double(i - first) / Audio::sampleRate;
            const bool updatesPitch = (i - first) % 16 == 0; // not for every sample, to save time
            if (updatesPitch) hertz = frequency(midiKeyAt(note, instrument, time));

            // Get the next sample of the wave, and apply the volume. The note fades in at its start, and fades out at its end.
            double value = wave.nextSample(hertz);
            const double fadeIn = std::min(1.0, time / attack); // rises from 0 to 1
            value *= volume * fadeIn;
            if (decay > 0) value *= std::exp(-std::max(0.0, time - attack) / decay); // gets quieter after the fade-in
            const double fadeOut = std::min(1.0, (length - time) / fadeOutTime);     // falls from 1 to 0 at the end of the note
            value *= fadeOut;

            // Add the sample to both channels.
            audio.left[i] += float(value * left);
            audio.right[i] += float(value * right);
        }
    }
}
