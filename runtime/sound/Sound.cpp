#include "runtime/sound/Sound.h"

#include "runtime/data/Log.h"
#include "runtime/data/Mailbox.h"
#include "runtime/store/Files.h"

#include <SDL.h>
#include <SDL_mixer.h>
#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <filesystem>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <utility>

namespace rt {

namespace {

using SteadyClock = std::chrono::steady_clock;
using SoundId = Sound::SoundId;
using namespace std::chrono_literals;

// Sounds are faded, because a sudden end or change of volume would be heard as a click. The music's volume changes by
// `volumeStep` every `volumeStepInterval`.
constexpr auto effectFadeDuration = 150ms, volumeStepInterval = 10ms;
constexpr double volumeStep = 0.4 / 15;

// A device that has requested no sound data for this long counts as lost. This is also the time between two attempts to open a
// device.
constexpr auto soundDeviceTimeout = 3s;
// After the game has been in the background for this long, the sound device is closed to save power.
constexpr auto maxBackgroundTime = 60s;

int mixerVolume(double volume) { return int(std::lround(std::clamp(volume, 0.0, 1.0) * MIX_MAX_VOLUME)); }

// Logs a warning from the sound thread. Sends the text through the mailbox, because only the game's main thread may write to the
// log.
void logWarningLater(const std::string& what) {
    mailbox::post([text = what + ": " + SDL_GetError()] { log::warn("{}", text); });
}

struct Voice {
    SoundId soundId = 0; // 0: no sound
    std::string path;
    double volume = 1;
    int timesToPlay = 1; // 0: endless
    SteadyClock::time_point requestTime;

    bool exists() const { return soundId != 0; }
    bool isLooping() const { return timesToPlay == 0; }
    // Returns true if it is too late to start this sound. Without this check, a new sound device would play all effects of the
    // last minute at once.
    bool isTooLate() const { return !isLooping() && SteadyClock::now() - requestTime > 1s; }
};

// All sounds that should play now.
struct WantedSounds {
    std::array<Voice, 64> effects;
    Voice music;

    bool hasSounds() const { return music.exists() || std::ranges::any_of(effects, &Voice::exists); }
};

// The connection to a sound device. Every call may block if the sound server hangs.
class SoundDevice {
public:
    // If `onlyIfListed` is true, does not try to open a device unless the system lists one. Otherwise, the audio libraries would
    // print errors to the terminal.
    explicit SoundDevice(bool onlyIfListed) : isSdlAudioReady_(SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
        if (!isSdlAudioReady_) return;
        // Add the watch before opening the device, because the device may be removed at any time.
        SDL_AddEventWatch(onDeviceEvent, this);
        if (onlyIfListed && countPlaybackDevices() == 0) return;
        constexpr int sampleRate = 44100, stereo = 2, samplesPerBuffer = 1024;
        if (Mix_OpenAudio(sampleRate, AUDIO_S16SYS, stereo, samplesPerBuffer) != 0) return;
        Mix_AllocateChannels(int(2 * effectSlots_.size()));
        for (std::size_t i = 0; i < effectSlots_.size(); ++i) effectSlots_[i].mixerChannel = int(2 * i);
        Mix_SetPostMix([](void* self, Uint8*, int) { static_cast<SoundDevice*>(self)->lastActiveTime_ = SteadyClock::now(); },
                       this);
        lastActiveTime_ = SteadyClock::now();
        isDeviceOpen_ = true;
    }
    ~SoundDevice() {
        // If SDL_InitSubSystem() has failed, do not call SDL_QuitSubSystem(). It would also end SDL's event system, which the
        // window still uses.
        if (!isSdlAudioReady_) return;
        SDL_DelEventWatch(onDeviceEvent, this);
        Mix_SetPostMix(nullptr, nullptr); // SDL_mixer keeps the callback and would use it for the next device
        music_.reset();
        loadedEffects_.clear();
        Mix_CloseAudio();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    SoundDevice(const SoundDevice&) = delete;
    SoundDevice& operator=(const SoundDevice&) = delete;

    // Returns false if the device could not be opened or was removed. Some drivers report the removal; others only stop
    // requesting sound data.
    bool isWorking() const {
        return isDeviceOpen_ && !isDeviceRemoved_ && SteadyClock::now() - lastActiveTime_.load() < soundDeviceTimeout;
    }

    // Starts and stops sounds so that they match `wantedSounds`. Returns the ids of all sounds that are playing.
    std::set<SoundId> updatePlayingSounds(const WantedSounds& wantedSounds) {
        for (std::size_t i = 0; i < effectSlots_.size(); ++i) updateEffect(effectSlots_[i], wantedSounds.effects[i]);
        updateMusic(wantedSounds.music);
        std::set<SoundId> playingIds;
        for (const EffectSlot& slot : effectSlots_)
            if (Mix_Playing(slot.mixerChannel)) playingIds.insert(slot.soundId);
        if (Mix_PlayingMusic()) playingIds.insert(currentMusicId_);
        return playingIds;
    }
    // Returns true while the music's volume is changing. Each call of updatePlayingSounds() then changes the volume by one step.
    bool isMusicFading() const { return isMusicFading_; }

private:
    // Each EffectSlot plays one sound effect at a time, so the game needs several slots to play several effects at once. A slot
    // uses two SDL_mixer channels in turn, so that the previous effect can fade out while the next effect starts. The numbers of
    // the two channels are 2 n and 2 n + 1.
    struct EffectSlot {
        SoundId soundId = 0;  // the id that Sound::play() has returned for the last effect
        int mixerChannel = 0; // the SDL_mixer channel that plays this effect
    };
    struct Free {
        void operator()(Mix_Chunk* chunk) const { Mix_FreeChunk(chunk); }
        void operator()(Mix_Music* music) const { Mix_FreeMusic(music); }
    };

    static int countPlaybackDevices() {
        constexpr int isCapture = 0; // do not count microphones
        return SDL_GetNumAudioDevices(isCapture);
    }
    static int onDeviceEvent(void* self, SDL_Event* event) {
        // `which` is 0 if the game did not use the removed device. With SDL 3, `which` is also 0 if the sound server has ended.
        // In this case, the list of devices is empty.
        if (event->type == SDL_AUDIODEVICEREMOVED && (event->adevice.which != 0 || countPlaybackDevices() == 0))
            static_cast<SoundDevice*>(self)->isDeviceRemoved_ = true;
        return 0;
    }
    // If `voice` is a new effect, fades out the slot's old effect and starts the new effect.
    void updateEffect(EffectSlot& slot, const Voice& voice) {
        if (slot.soundId == voice.soundId) return;
        slot.soundId = voice.soundId;
        Mix_FadeOutChannel(slot.mixerChannel, effectFadeDuration.count());
        if (!voice.exists() || voice.isTooLate()) return;
        slot.mixerChannel ^= 1; // the other channel of the slot
        Mix_Volume(slot.mixerChannel, mixerVolume(voice.volume));
        const int repetitions = voice.timesToPlay - 1; // -1: endless
        Mix_PlayChannel(slot.mixerChannel, loadEffect(voice.path), repetitions);
    }
    // Changes the volume of the current music by one step. If `voice` is other music, starts it as soon as the current music has
    // faded out.
    void updateMusic(const Voice& voice) {
        const bool isCurrentMusic = voice.soundId == currentMusicId_;
        const double targetVolume = isCurrentMusic ? voice.volume : 0;
        isMusicFading_ = Mix_PlayingMusic() && musicVolume_ != targetVolume;
        if (isMusicFading_) {
            musicVolume_ += std::clamp(targetVolume - musicVolume_, -volumeStep, volumeStep);
            Mix_VolumeMusic(mixerVolume(musicVolume_));
            return;
        }
        if (isCurrentMusic) return;
        currentMusicId_ = voice.soundId;
        music_.reset();
        if (!voice.exists() || voice.isTooLate()) return;
        musicVolume_ = voice.volume;
        Mix_VolumeMusic(mixerVolume(musicVolume_));
        music_.reset(Mix_LoadMUS(voice.path.c_str()));
        constexpr int forever = -1;
        const bool isStarted = music_ && Mix_PlayMusic(music_.get(), voice.isLooping() ? forever : voice.timesToPlay) == 0;
        if (!isStarted) logWarningLater("The music " + voice.path + " cannot be played");
    }
    Mix_Chunk* loadEffect(const std::string& path) { // null: the file cannot be played
        const auto [entry, isNew] = loadedEffects_.try_emplace(path);
        auto& effect = entry->second;
        if (isNew) {
            effect.reset(Mix_LoadWAV(path.c_str()));
            if (!effect) logWarningLater("The sound " + path + " cannot be played");
        }
        return effect.get();
    }

    std::atomic<SteadyClock::time_point> lastActiveTime_;
    std::atomic<bool> isDeviceRemoved_ = false;
    const bool isSdlAudioReady_;
    bool isDeviceOpen_ = false;
    std::map<std::string, std::unique_ptr<Mix_Chunk, Free>> loadedEffects_; // by path
    std::unique_ptr<Mix_Music, Free> music_;
    std::array<EffectSlot, std::tuple_size_v<decltype(WantedSounds::effects)>> effectSlots_;
    SoundId currentMusicId_ = 0;
    double musicVolume_ = 0; // current volume of the music
    bool isMusicFading_ = false;
};

// The game's main thread only changes the list of sounds that should play (`WantedSounds`). The sound thread plays the sounds,
// because opening devices and files may block.
class Mixer : public Sound {
public:
    ~Mixer() override { endThread(); }

    void setFolder(std::string folder) override { folder_ = std::move(folder); }

    SoundId play(const std::string& file, double volume, int times) override {
        const Voice newVoice = prepareSound(file, volume, times);
        changeAndWakeThread([&newVoice](WantedSounds& wantedSounds) {
            // Use a free entry of the list. If no entry is free, replace the oldest effect that does not loop. Free entries have
            // the id 0, and newer effects have higher ids.
            const auto replacementOrder = [](const Voice& voice) { return std::pair(voice.isLooping(), voice.soundId); };
            *std::ranges::min_element(wantedSounds.effects, {}, replacementOrder) = newVoice;
        });
        return newVoice.soundId;
    }
    void stop(SoundId id) override {
        changeAndWakeThread([id](WantedSounds& wantedSounds) {
            for (Voice& voice : wantedSounds.effects)
                if (voice.soundId == id) voice = {};
        });
    }
    bool playing(SoundId id) const override {
        const std::lock_guard lock(mutex_);
        return id != 0 && std::ranges::find(wantedSounds_.effects, id, &Voice::soundId) != wantedSounds_.effects.end();
    }

    void playMusic(const std::string& file, double volume, int times) override {
        changeAndWakeThread(
            [music = prepareSound(file, volume, times)](WantedSounds& wantedSounds) { wantedSounds.music = music; });
    }
    void stopMusic() override {
        changeAndWakeThread([](WantedSounds& wantedSounds) { wantedSounds.music = {}; });
    }
    void setMusicVolume(double volume) override {
        changeAndWakeThread([volume](WantedSounds& wantedSounds) { wantedSounds.music.volume = volume; });
    }
    std::string musicName() const override {
        const std::lock_guard lock(mutex_);
        return std::filesystem::path(wantedSounds_.music.path).stem().string();
    }

    void pause() override {
        changeAndWakeThread([this](WantedSounds& wantedSounds) {
            paused_ = true;
            for (Voice& voice : wantedSounds.effects)
                if (!voice.isLooping()) voice = {}; // effects that do not loop must not start again in resume()
        });
    }
    void resume() override {
        changeAndWakeThread([this](WantedSounds&) { paused_ = false; });
    }
    bool exists(const std::string& file) const override { return !findFile(file).empty(); }
    std::vector<std::string> takePlayedSounds() override { return std::exchange(playedSounds_, {}); }

    // Ends the sound thread. Returns false if the thread is blocked by the device.
    bool endThread() {
        changeAndWakeThread([this](WantedSounds&) { ended_ = true; });
        return threadResult_.wait_for(2s) == std::future_status::ready;
    }

private:
    template <class Change>
    void changeAndWakeThread(const Change& change) { // calls change(wantedSounds_), and then wakes the sound thread
        {
            const std::lock_guard lock(mutex_);
            change(wantedSounds_);
            hasChanges_ = true;
        }
        soundsChanged_.notify_one();
    }
    Voice prepareSound(const std::string& file, double volume, int times) {
        const std::string path = findFile(file);
        if (path.empty()) {
            log::error("No sound named {} in {}", file, folder_);
            return {};
        }
        // Limit the length of this list, because only the tests call takePlayedSounds(), which empties the list.
        if (playedSounds_.size() == 1000) playedSounds_.erase(playedSounds_.begin());
        playedSounds_.push_back(file);
        return {++lastSoundId_, path, volume, times, SteadyClock::now()};
    }
    std::string findFile(const std::string& file) const {
        for (const char* extension : {".mp3", ".ogg", ".wav"}) {
            const std::string path = folder_ + "/" + file + extension;
            std::error_code error;
            if (std::filesystem::is_regular_file(path, error)) return path;
        }
        return {};
    }

    // The sound thread. Unlocks `mutex_` while it uses the device, because these calls may block.
    void runThread() {
        std::unique_ptr<SoundDevice> device;
        bool isDeviceMissing = false; // true if the last attempt found no working device
        SteadyClock::time_point nextAttemptTime, lastForegroundTime;
        std::unique_lock lock(mutex_);
        while (!ended_) {
            const WantedSounds wantedSounds = paused_ ? WantedSounds() : wantedSounds_;
            if (!paused_) lastForegroundTime = SteadyClock::now();
            lock.unlock();
            if (!device && wantedSounds.hasSounds() && SteadyClock::now() >= nextAttemptTime) {
                const bool wasMissing = isDeviceMissing;
                device = std::make_unique<SoundDevice>(wasMissing);
                isDeviceMissing = !device->isWorking();
                if (isDeviceMissing && !wasMissing) logWarningLater("No sound device");
                nextAttemptTime = SteadyClock::now() + soundDeviceTimeout;
            }
            const bool isLongInBackground = SteadyClock::now() - lastForegroundTime > maxBackgroundTime;
            if (device && (!device->isWorking() || isLongInBackground)) device.reset();
            const std::set<SoundId> playingIds = device ? device->updatePlayingSounds(wantedSounds) : std::set<SoundId>();
            const bool isMusicFading = device && device->isMusicFading();
            lock.lock();
            removeEndedSounds(playingIds);
            // While the music fades, change its volume at regular intervals, even if the game plays other sounds in the meantime.
            if (isMusicFading)
                soundsChanged_.wait_for(lock, volumeStepInterval, [this] { return ended_; });
            else
                soundsChanged_.wait_for(lock, 250ms, [this] { return ended_ || hasChanges_; });
            if (!isMusicFading) hasChanges_ = false;
        }
    }

    void removeEndedSounds(const std::set<SoundId>& playingIds) {
        const auto removeIfEnded = [&playingIds](Voice& voice) {
            const bool mayStillStart = !voice.isTooLate();
            if (!mayStillStart && !playingIds.contains(voice.soundId)) voice = {};
        };
        for (Voice& voice : wantedSounds_.effects) removeIfEnded(voice);
        removeIfEnded(wantedSounds_.music);
    }

    std::string folder_ = programFiles().rootFolder() + "/sound";
    std::vector<std::string> playedSounds_;
    SoundId lastSoundId_ = 0;
    mutable std::mutex mutex_; // guards wantedSounds_ and the flags below; never locked during a blocking call
    std::condition_variable soundsChanged_;
    WantedSounds wantedSounds_;
    // `hasChanges_` is true if `wantedSounds_`, `paused_` or `ended_` has changed since the sound thread last checked them.
    bool hasChanges_ = false, paused_ = false, ended_ = false;
    std::future<void> threadResult_ = std::async(std::launch::async, [this] { runThread(); });
};

std::unique_ptr<Mixer>& instance() {
    static std::unique_ptr<Mixer> mixer;
    return mixer;
}

} // namespace

Sound& sound() {
    if (!instance()) instance() = std::make_unique<Mixer>();
    return *instance();
}

bool tryToEndSound() {
    if (instance() && !instance()->endThread()) return false; // do not destroy the mixer, because the sound thread still uses it
    instance().reset();
    return true;
}

} // namespace rt
