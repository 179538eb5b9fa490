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
constexpr auto deviceTimeout = 3s;
// After the game has been in the background for this long, the sound device is closed to save power.
constexpr auto closeDeviceAfter = 60s;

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
    int times = 1; // 0: endless
    SteadyClock::time_point requestTime;

    // Returns true if it is too late to start this sound. Without this check, a new sound device would play all effects of the
    // last minute at once.
    bool isTooLate() const { return times != 0 && SteadyClock::now() - requestTime > 1s; }
};

// All sounds that should play now.
struct WantedSounds {
    std::array<Voice, 64> effects;
    Voice music;

    bool hasSounds() const {
        const auto wanted = [](const Voice& voice) { return voice.soundId != 0; };
        return wanted(music) || std::ranges::any_of(effects, wanted);
    }
};

// The connection to a sound device. Every call may block if the sound server hangs.
class Device {
public:
    // If `listed` is true, first checks whether the system lists any sound device. If there is none, does not try to open one,
    // because the audio libraries would print errors to the terminal.
    explicit Device(bool listed) : isSdlAudioReady_(SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
        if (!isSdlAudioReady_) return;
        // Add the watch before opening the device, because the device may be removed at any time.
        SDL_AddEventWatch(onDeviceEvent, this);
        if ((listed && SDL_GetNumAudioDevices(0) == 0) || Mix_OpenAudio(44100, AUDIO_S16SYS, 2, 1024) != 0) return;
        Mix_AllocateChannels(int(2 * effectSlots_.size()));
        for (std::size_t i = 0; i < effectSlots_.size(); ++i) effectSlots_[i].mixerChannel = int(2 * i);
        Mix_SetPostMix([](void* self, Uint8*, int) { static_cast<Device*>(self)->lastMixTime_ = SteadyClock::now(); }, this);
        lastMixTime_ = SteadyClock::now();
        isDeviceOpen_ = true;
    }
    ~Device() {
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
    Device(const Device&) = delete;
    Device& operator=(const Device&) = delete;

    // Returns false if the device could not be opened or was removed. Some drivers report the removal; others only stop
    // requesting sound data.
    bool isWorking() const { return isDeviceOpen_ && !removed_ && SteadyClock::now() - lastMixTime_.load() < deviceTimeout; }

    // Starts and stops sounds so that they match `wishes`. Returns the channels that are playing.
    std::set<SoundId> updatePlayingSounds(const WantedSounds& wishes) {
        for (std::size_t i = 0; i < effectSlots_.size(); ++i) playEffect(effectSlots_[i], wishes.effects[i]);
        playMusic(wishes.music);
        std::set<SoundId> heard;
        for (const EffectSlot& place : effectSlots_)
            if (Mix_Playing(place.mixerChannel)) heard.insert(place.soundId);
        if (Mix_PlayingMusic()) heard.insert(currentMusicId_);
        return heard;
    }
    // Returns true while the music's volume is changing. Each call of updatePlayingSounds() then changes the volume by one step.
    bool isMusicFading() const { return isMusicFading_; }

private:
    // Each Place plays one sound effect at a time, so the game needs several Places to play several effects at once. A Place uses
    // two SDL_mixer channels in turn, so that the previous effect can fade out while the next effect starts.
    struct EffectSlot {
        SoundId soundId = 0;  // the id that Sound::play() has returned for the last effect
        int mixerChannel = 0; // the SDL_mixer channel that plays this effect
    };
    struct Free {
        void operator()(Mix_Chunk* chunk) const { Mix_FreeChunk(chunk); }
        void operator()(Mix_Music* music) const { Mix_FreeMusic(music); }
    };

    static int onDeviceEvent(void* self, SDL_Event* event) {
        // `which` is 0 if the game did not use the removed device. With SDL 3, `which` is also 0 if the sound server has ended.
        // In this case, the list of devices is empty.
        if (event->type == SDL_AUDIODEVICEREMOVED && (event->adevice.which != 0 || SDL_GetNumAudioDevices(0) == 0))
            static_cast<Device*>(self)->removed_ = true;
        return 0;
    }
    void playEffect(EffectSlot& place, const Voice& voice) {
        if (std::exchange(place.soundId, voice.soundId) == voice.soundId) return;
        Mix_FadeOutChannel(place.mixerChannel, effectFadeDuration.count());
        if (voice.soundId == 0 || voice.isTooLate()) return;
        place.mixerChannel ^= 1;
        Mix_Volume(place.mixerChannel, mixerVolume(voice.volume));
        Mix_PlayChannel(place.mixerChannel, loadEffect(voice.path), voice.times - 1);
    }
    void playMusic(const Voice& voice) {
        const double wanted = voice.soundId == currentMusicId_ ? voice.volume : 0;
        isMusicFading_ = Mix_PlayingMusic() && musicVolume_ != wanted;
        if (isMusicFading_) {
            musicVolume_ += std::clamp(wanted - musicVolume_, -volumeStep, volumeStep);
            Mix_VolumeMusic(mixerVolume(musicVolume_));
            return;
        }
        if (std::exchange(currentMusicId_, voice.soundId) == voice.soundId) return;
        music_.reset();
        if (voice.soundId == 0 || voice.isTooLate()) return;
        Mix_VolumeMusic(mixerVolume(musicVolume_ = voice.volume));
        music_.reset(Mix_LoadMUS(voice.path.c_str()));
        if (!music_ || Mix_PlayMusic(music_.get(), voice.times == 0 ? -1 : voice.times) != 0)
            logWarningLater("The music " + voice.path + " cannot be played");
    }
    Mix_Chunk* loadEffect(const std::string& path) {
        const auto [place, isNew] = loadedEffects_.try_emplace(path);
        if (isNew) place->second.reset(Mix_LoadWAV(path.c_str()));
        if (isNew && !place->second) logWarningLater("The sound " + path + " cannot be played");
        return place->second.get();
    }

    std::atomic<SteadyClock::time_point> lastMixTime_;
    std::atomic<bool> removed_ = false;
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
        const Voice next = makeVoice(file, volume, times);
        changeAndNotify([&next](WantedSounds& wishes) {
            // Use a free entry of the list. If no entry is free, replace the oldest effect that does not loop.
            const auto order = [](const Voice& voice) { return std::pair(voice.times == 0, voice.soundId); };
            *std::ranges::min_element(wishes.effects, {}, order) = next;
        });
        return next.soundId;
    }
    void stop(SoundId channel) override {
        changeAndNotify(
            [channel](WantedSounds& wishes) { std::ranges::replace(wishes.effects, channel, Voice(), &Voice::soundId); });
    }
    bool playing(SoundId channel) const override {
        const std::lock_guard lock(mutex_);
        return channel != 0 && std::ranges::find(wantedSounds_.effects, channel, &Voice::soundId) != wantedSounds_.effects.end();
    }

    void playMusic(const std::string& file, double volume, int times) override {
        changeAndNotify([next = makeVoice(file, volume, times)](WantedSounds& wishes) { wishes.music = next; });
    }
    void stopMusic() override {
        changeAndNotify([](WantedSounds& wishes) { wishes.music = {}; });
    }
    void setMusicVolume(double volume) override {
        changeAndNotify([volume](WantedSounds& wishes) { wishes.music.volume = volume; });
    }
    std::string musicName() const override {
        const std::lock_guard lock(mutex_);
        return std::filesystem::path(wantedSounds_.music.path).stem().string();
    }

    void pause() override {
        changeAndNotify([this](WantedSounds& wishes) {
            paused_ = true;
            for (Voice& voice : wishes.effects)
                if (voice.times != 0) voice = {}; // effects that do not loop must not start again in resume()
        });
    }
    void resume() override {
        changeAndNotify([this](WantedSounds&) { paused_ = false; });
    }
    bool exists(const std::string& file) const override { return !findFile(file).empty(); }
    std::vector<std::string> takePlayedSounds() override { return std::exchange(playedSounds_, {}); }

    // Ends the sound thread. Returns false if the thread is blocked by the device.
    bool endThread() {
        changeAndNotify([this](WantedSounds&) { ended_ = true; });
        return thread_.wait_for(2s) == std::future_status::ready;
    }

private:
    template <class Change>
    void changeAndNotify(const Change& change) {
        {
            const std::lock_guard lock(mutex_);
            change(wantedSounds_);
            hasChanges_ = true;
        }
        soundsChanged_.notify_one();
    }
    Voice makeVoice(const std::string& file, double volume, int times) {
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
        std::error_code error;
        for (const char* ending : {".mp3", ".ogg", ".wav"})
            if (std::string path = folder_ + "/" + file + ending; std::filesystem::is_regular_file(path, error)) return path;
        return {};
    }

    void runThread() {
        std::unique_ptr<Device> device;
        bool missing = false; // true if the last attempt found no working device
        SteadyClock::time_point nextTry, inSight;
        std::unique_lock lock(mutex_);
        while (!ended_) {
            const WantedSounds wishes = paused_ ? WantedSounds() : wantedSounds_;
            if (!paused_) inSight = SteadyClock::now();
            lock.unlock();
            if (!device && wishes.hasSounds() && SteadyClock::now() >= nextTry) {
                device = std::make_unique<Device>(missing);
                if (!device->isWorking() && !missing) logWarningLater("No sound device");
                missing = !device->isWorking();
                nextTry = SteadyClock::now() + deviceTimeout;
            }
            if (device && (!device->isWorking() || SteadyClock::now() - inSight > closeDeviceAfter)) device.reset();
            const std::set<SoundId> heard = device ? device->updatePlayingSounds(wishes) : std::set<SoundId>();
            const bool fades = device && device->isMusicFading();
            lock.lock();
            const auto forgetEnded = [&heard](Voice& voice) {
                if (voice.isTooLate() && !heard.contains(voice.soundId)) voice = {};
            };
            std::ranges::for_each(wantedSounds_.effects, forgetEnded);
            forgetEnded(wantedSounds_.music);
            soundsChanged_.wait_for(lock, fades ? volumeStepInterval : 250ms,
                                    [this, fades] { return ended_ || (!fades && std::exchange(hasChanges_, false)); });
        }
    }

    std::string folder_ = programFiles().root() + "/sound";
    std::vector<std::string> playedSounds_;
    SoundId lastSoundId_ = 0;
    mutable std::mutex mutex_; // guards wantedSounds_ and the flags below; never locked during a blocking call
    std::condition_variable soundsChanged_;
    WantedSounds wantedSounds_;
    // `hasChanges_` is true if `wantedSounds_`, `paused_` or `ended_` has changed since the sound thread last checked them.
    bool hasChanges_ = false, paused_ = false, ended_ = false;
    std::future<void> thread_ = std::async(std::launch::async, [this] { runThread(); });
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

bool endSound() {
    if (instance() && !instance()->endThread()) return false; // do not destroy the mixer, because the sound thread still uses it
    instance().reset();
    return true;
}

} // namespace rt
