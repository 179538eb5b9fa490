#include "Player.h"
#include "Waves.h"

#include <algorithm>
#include <cmath>
#include <fluidsynth.h>
#include <map>
#include <memory>
#include <mutex>
#include <ranges>
#include <stdexcept>

namespace {

constexpr const char* soundfontFile = SOUNDFONT; // path of a file with recorded instruments

constexpr double echoSeconds = 4;      // length of the echo after the last note
constexpr int bendRangeSemitones = 24; // how far the pitch of a note can be changed up and down, in semitones
// When a note glides, its pitch changes in steps. This is the time between two steps, short enough to sound continuous.
constexpr double bendStepSeconds = 0.004;

struct MidiEvent {
    enum Kind { NoteOff, PitchBend, NoteOn };
    int sampleIndex;
    Kind kind;
    int channel, key, velocityOrBend;
};

// Must be locked while a synthesizer is created, loads its instruments or is destroyed. All synthesizers share data that
// FluidSynth does not protect.
std::mutex synthMutex;

// Keep the order of the first two members, because FluidSynth requires that the synthesizer is destroyed before its settings.
struct Synth {
    std::unique_ptr<fluid_settings_t, void (*)(fluid_settings_t*)> settings{nullptr, delete_fluid_settings};
    std::unique_ptr<fluid_synth_t, void (*)(fluid_synth_t*)> fluidSynth{nullptr, delete_fluid_synth};
    int soundfontId = -1;

    explicit Synth(int channels) {
        const char* noDriver = nullptr; // do not load audio drivers, because the sound is written to a file
        fluid_audio_driver_register(&noDriver);
        settings.reset(new_fluid_settings());
        fluid_settings_setnum(settings.get(), "synth.sample-rate", Audio::sampleRate);
        fluid_settings_setnum(settings.get(), "synth.gain", 0.5);
        fluid_settings_setint(settings.get(), "synth.polyphony", 512);
        fluid_settings_setint(settings.get(), "synth.midi-channels", (channels + 15) / 16 * 16);
        fluid_settings_setint(settings.get(), "synth.dynamic-sample-loading", 1);
        fluid_settings_setnum(settings.get(), "synth.reverb.room-size", 0.55);
        fluid_settings_setnum(settings.get(), "synth.reverb.damp", 0.35);
        fluid_settings_setnum(settings.get(), "synth.reverb.width", 0.8);
        fluid_settings_setnum(settings.get(), "synth.reverb.level", 0.7);
        fluidSynth.reset(new_fluid_synth(settings.get()));
        soundfontId = fluid_synth_sfload(fluidSynth.get(), soundfontFile, 1);
        if (soundfontId < 0) throw std::runtime_error(std::string("cannot read ") + soundfontFile);
        fluid_synth_set_interp_method(fluidSynth.get(), -1, FLUID_INTERP_7THORDER);
    }

    void selectInstrument(int channel, const Instrument& instrument) {
        constexpr int drumBank = 128;
        const int bank = instrument.drumKey >= 0 ? drumBank : int(instrument.bank);
        const int program = int(std::max(0.0, instrument.program));
        if (fluid_synth_program_select(fluidSynth.get(), channel, soundfontId, bank, program) != FLUID_OK)
            throw std::runtime_error("the soundfont has no instrument " + std::to_string(int(instrument.program)));
        fluid_synth_pitch_wheel_sens(fluidSynth.get(), channel, bendRangeSemitones);
        const auto control = [&](int controller, double value) {
            fluid_synth_cc(fluidSynth.get(), channel, controller, std::clamp(int(std::lround(value)), 0, 127));
        };
        enum MidiController { Volume = 7, Pan = 10, Reverb = 91, Chorus = 93 };
        // Divide the decibels by 40 and not by 20, because the synthesizer squares the value.
        control(Volume, 100 * std::pow(10, instrument.volume / 40));
        control(Pan, 64 + 63 * instrument.pan);
        control(Reverb, instrument.reverb);
        control(Chorus, instrument.chorus);
    }

    void apply(const MidiEvent& event) {
        switch (event.kind) {
        case MidiEvent::NoteOff: fluid_synth_noteoff(fluidSynth.get(), event.channel, event.key); break;
        case MidiEvent::PitchBend: fluid_synth_pitch_bend(fluidSynth.get(), event.channel, event.velocityOrBend); break;
        case MidiEvent::NoteOn: fluid_synth_noteon(fluidSynth.get(), event.channel, event.key, event.velocityOrBend); break;
        }
    }
};

int secondsToSamples(double seconds) { return int(std::lround(seconds * Audio::sampleRate)); }

// Adds the events that change the pitch of a note while it sounds.
// - length: seconds for which the note sounds
// - channel: number of the instrument on the synthesizer
// - key: MIDI key that starts the note
void addPitchBends(const Note& note, const Instrument& instrument, double length, int channel, int key,
                   std::vector<MidiEvent>& events) {
    const bool glides = note.midiKeys.size() > 1; // from the pitch of the first key to the pitches of the other keys
    const bool changesPitch = glides || instrument.vibrato != 0;

    // Change the pitch in small steps. A note with a constant pitch also needs one event, because the previous note may have
    // changed the pitch.
    const double step = changesPitch ? bendStepSeconds : length;
    for (double time = 0; time < length; time += step) {
        // Convert the pitch to a number for the synthesizer. 8192 is the pitch of `key`, and 16383 is 24 semitones higher.
        constexpr int noBend = 8192, maxBend = 16383; // defined by MIDI
        const double bend = noBend + noBend * (midiKeyAt(note, instrument, time) - key) / bendRangeSemitones;
        events.push_back({secondsToSamples(note.start + time), MidiEvent::PitchBend, channel, key,
                          std::clamp(int(std::lround(bend)), 0, maxBend)});
    }
}

// Converts the notes of a voice to events for the synthesizer, and adds them to `events`. A voice consists of an instrument and
// its notes. `channel` is the number of this instrument on the synthesizer.
void addEvents(const Voice& voice, int channel, std::vector<MidiEvent>& events) {
    const Instrument& instrument = voice.instrument;

    // Sort the notes by time.
    std::vector<Note> notes = voice.notes;
    std::stable_sort(notes.begin(), notes.end(), [](const Note& a, const Note& b) { return a.start < b.start; });

    // End each note at the latest when the next note with the same key starts. Otherwise, its end would also stop the next note.
    // So go through the notes from the last to the first, and remember for each key when its next note starts.
    std::map<int, double> nextStart;
    for (const Note& note : notes | std::views::reverse) {
        const int key = std::clamp(int(std::lround(note.midiKeys.front())), 0, 127); // the pitch at the start of the note

        // Calculate how many seconds the note sounds.
        double length = std::max(note.length * instrument.lengthFactor, instrument.minLength);
        if (const auto next = nextStart.find(key); next != nextStart.end()) length = std::min(length, next->second - note.start);
        nextStart[key] = note.start;

        // Add the events that start the note, end it and change its pitch. playEvents() sorts all events later.
        events.push_back({secondsToSamples(note.start), MidiEvent::NoteOn, channel, key, std::clamp(int(note.velocity), 1, 127)});
        events.push_back({secondsToSamples(note.start + length), MidiEvent::NoteOff, channel, key, 0});
        addPitchBends(note, instrument, length, channel, key, events);
    }
}

// Plays all notes on a synthesizer, and writes the sound into `audio`. An event starts a note, ends it, or changes its pitch.
void playEvents(std::vector<MidiEvent> events, Synth& synth, Audio& audio) {
    // Sort the events by time. At the same moment, first end the old notes, then set the pitch, and then start the new notes.
    // `kind` has this order.
    std::stable_sort(events.begin(), events.end(), [](const MidiEvent& a, const MidiEvent& b) {
        return a.sampleIndex != b.sampleIndex ? a.sampleIndex < b.sampleIndex : a.kind < b.kind;
    });

    // Writes the sound into `audio` up to this sample.
    int rendered = 0; // number of samples that are already written
    const auto renderUntil = [&](int sampleIndex) {
        const int count = std::min(sampleIndex, int(audio.size())) - rendered;
        if (count <= 0) return;
        fluid_synth_write_float(synth.fluidSynth.get(), count, audio.left.data(), rendered, 1, audio.right.data(), rendered, 1);
        rendered += count;
    };

    // Write the sound until the next event, and then apply this event.
    for (const MidiEvent& event : events) {
        renderUntil(event.sampleIndex);
        synth.apply(event);
    }
    renderUntil(int(audio.size())); // the sound after the last event
}

// Plays notes with recorded instruments, and writes the sound into `audio`. Each event names its instrument by the index in
// `instruments`.
void renderInstruments(const std::vector<Instrument>& instruments, std::vector<MidiEvent> events, Audio& audio) {
    // Create a synthesizer. Only one thread at a time may do this.
    std::unique_lock lock(synthMutex);
    Synth synth(int(instruments.size()));
    for (std::size_t i = 0; i < instruments.size(); ++i) synth.selectInstrument(int(i), instruments[i]);
    lock.unlock();

    // Play the notes. Several threads may do this at the same time.
    playEvents(std::move(events), synth, audio);

    // Lock again, because `synth` is destroyed at the end of this function. Only one thread at a time may do this.
    lock.lock();
}

} // namespace

// Creates the samples of a sound from its notes, including the echo after the last note. There are two kinds of instruments.
// Recorded instruments are played by a synthesizer. The sound of all other instruments is computed from a simple wave, such as a
// sine wave.
Audio renderSound(const Sound& sound) {
    // Collect the notes of all recorded instruments. Also find out when the last note of the sound ends.
    std::vector<MidiEvent> events;
    std::vector<Instrument> recordedInstruments;
    double end = sound.length;
    for (const Voice& voice : sound.voices) {
        for (const Note& note : voice.notes) end = std::max(end, note.start + std::max(note.length, voice.instrument.minLength));
        const bool isRecorded = voice.instrument.waveform.empty(); // only computed instruments have a waveform
        if (!isRecorded) continue;
        addEvents(voice, int(recordedInstruments.size()), events); // the index of the instrument is its channel
        recordedInstruments.push_back(voice.instrument);
    }

    // Create a silent sound that is long enough for all notes and the echo.
    Audio audio(std::size_t(secondsToSamples(end + echoSeconds)));

    // Play the recorded instruments first, because they overwrite `audio`. Then add the computed instruments.
    if (!recordedInstruments.empty()) renderInstruments(recordedInstruments, std::move(events), audio);
    for (const Voice& voice : sound.voices)
        if (!voice.instrument.waveform.empty()) addWaves(voice, audio);
    return audio;
}
