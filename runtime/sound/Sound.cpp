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

using Clock = std::chrono::steady_clock;
using Channel = Sound::Channel;
using namespace std::chrono_literals;

// What is torn off clicks, and so does a volume that leaps. Music at 0.4 has gone after 0.15 s.
constexpr auto effectFade = 150ms, volumePause = 10ms;
constexpr double volumeStep = 0.4 / 15;

constexpr auto patience = 3s; // with a device that plays nothing, and between two tries to open one
constexpr auto rest = 60s;    // of a game that is out of sight, until it lets the device sleep

int mixerVolume(double volume) { return int(std::lround(std::clamp(volume, 0.0, 1.0) * MIX_MAX_VOLUME)); }

// For the thread of the sounds: the log belongs to the game's.
void complain(const std::string& what) {
    mailbox::report([text = what + ": " + SDL_GetError()] { log::warn("{}", text); });
}

struct Voice {
    Channel channel = 0; // 0: none
    std::string path;
    double volume = 1;
    int times = 1; // 0 = for ever
    Clock::time_point since;

    // What ends by itself is heard at once or never: a device that comes back would play the clicks of a whole minute together.
    bool late() const { return times != 0 && Clock::now() - since > 1s; }
};

// All that the game wants to be heard.
struct Wishes {
    std::array<Voice, 64> effects;
    Voice music;

    bool any() const {
        const auto wanted = [](const Voice& voice) { return voice.channel != 0; };
        return wanted(music) || std::ranges::any_of(effects, wanted);
    }
};

// A sound device from its opening to its end. Each call may wait for a sound server that hangs.
class Device {
public:
    // "listed": only if the system lists any. Its libraries complain to the terminal when none can be opened.
    explicit Device(bool listed) : ready_(SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
        if (!ready_) return;
        SDL_AddEventWatch(watch, this); // before it is opened, as it may end at once
        if ((listed && SDL_GetNumAudioDevices(0) == 0) || Mix_OpenAudio(44100, AUDIO_S16SYS, 2, 1024) != 0) return;
        Mix_AllocateChannels(int(2 * places_.size()));
        for (std::size_t i = 0; i < places_.size(); ++i) places_[i].channel = int(2 * i);
        Mix_SetPostMix([](void* self, Uint8*, int) { static_cast<Device*>(self)->mixed_ = Clock::now(); }, this);
        mixed_ = Clock::now();
        open_ = true;
    }
    ~Device() {
        if (!ready_) return; // or the window would lose its events, which the library counts together
        SDL_DelEventWatch(watch, this);
        Mix_SetPostMix(nullptr, nullptr); // the library keeps it for the next device, which calls it at once
        music_.reset();
        effects_.clear();
        Mix_CloseAudio();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    Device(const Device&) = delete;
    Device& operator=(const Device&) = delete;

    // Some drivers tell when the device has gone, others only fall silent.
    bool works() const { return open_ && !removed_ && Clock::now() - mixed_.load() < patience; }

    // Returns what is heard now.
    std::set<Channel> play(const Wishes& wishes) {
        for (std::size_t i = 0; i < places_.size(); ++i) playEffect(places_[i], wishes.effects[i]);
        playMusic(wishes.music);
        std::set<Channel> heard;
        for (const Place& place : places_)
            if (Mix_Playing(place.channel)) heard.insert(place.heard);
        if (Mix_PlayingMusic()) heard.insert(heardMusic_);
        return heard;
    }
    bool fades() const { return fades_; } // the music, a little with each call of `play`

private:
    struct Place {
        Channel heard = 0; // what was started here last
        int channel = 0;   // of the library, which has two for each place: on the other one the last effect may still fade
    };
    struct Free {
        void operator()(Mix_Chunk* chunk) const { Mix_FreeChunk(chunk); }
        void operator()(Mix_Music* music) const { Mix_FreeMusic(music); }
    };

    static int watch(void* self, SDL_Event* event) {
        // Number 0 stands for one that the game does not use, such as that of a screen. SDL 3 gives it also to the game's own
        // when the sound server ends, and then lists none if it was the only one.
        if (event->type == SDL_AUDIODEVICEREMOVED && (event->adevice.which != 0 || SDL_GetNumAudioDevices(0) == 0))
            static_cast<Device*>(self)->removed_ = true;
        return 0;
    }
    void playEffect(Place& place, const Voice& voice) {
        if (std::exchange(place.heard, voice.channel) == voice.channel) return;
        Mix_FadeOutChannel(place.channel, effectFade.count());
        if (voice.channel == 0 || voice.late()) return;
        place.channel ^= 1;
        Mix_Volume(place.channel, mixerVolume(voice.volume));
        Mix_PlayChannel(place.channel, load(voice.path), voice.times - 1);
    }
    void playMusic(const Voice& voice) {
        const double wanted = voice.channel == heardMusic_ ? voice.volume : 0;
        fades_ = Mix_PlayingMusic() && volume_ != wanted;
        if (fades_) {
            volume_ += std::clamp(wanted - volume_, -volumeStep, volumeStep);
            Mix_VolumeMusic(mixerVolume(volume_));
            return;
        }
        if (std::exchange(heardMusic_, voice.channel) == voice.channel) return;
        music_.reset();
        if (voice.channel == 0 || voice.late()) return;
        Mix_VolumeMusic(mixerVolume(volume_ = voice.volume));
        music_.reset(Mix_LoadMUS(voice.path.c_str()));
        if (!music_ || Mix_PlayMusic(music_.get(), voice.times == 0 ? -1 : voice.times) != 0)
            complain("The music " + voice.path + " cannot be played");
    }
    Mix_Chunk* load(const std::string& path) {
        const auto [place, isNew] = effects_.try_emplace(path);
        if (isNew) place->second.reset(Mix_LoadWAV(path.c_str()));
        if (isNew && !place->second) complain("The sound " + path + " cannot be played");
        return place->second.get();
    }

    std::atomic<Clock::time_point> mixed_;
    std::atomic<bool> removed_ = false;
    const bool ready_;
    bool open_ = false;
    std::map<std::string, std::unique_ptr<Mix_Chunk, Free>> effects_; // by path
    std::unique_ptr<Mix_Music, Free> music_;
    std::array<Place, std::tuple_size_v<decltype(Wishes::effects)>> places_;
    Channel heardMusic_ = 0;
    double volume_ = 0; // of the music, now
    bool fades_ = false;
};

// The game only notes what it wants to be heard. A thread of its own waits for devices and files, and plays the same wishes on
// the next device when one has gone.
class Mixer : public Sound {
public:
    ~Mixer() override { end(); }

    void setFolder(std::string folder) override { folder_ = std::move(folder); }

    Channel play(const std::string& file, double volume, int times) override {
        const Voice next = voice(file, volume, times);
        change([&next](Wishes& wishes) {
            // A free place, or that of the oldest sound which ends by itself.
            const auto order = [](const Voice& voice) { return std::pair(voice.times == 0, voice.channel); };
            *std::ranges::min_element(wishes.effects, {}, order) = next;
        });
        return next.channel;
    }
    void stop(Channel channel) override {
        change([channel](Wishes& wishes) { std::ranges::replace(wishes.effects, channel, Voice(), &Voice::channel); });
    }
    bool playing(Channel channel) const override {
        const std::lock_guard lock(mutex_);
        return channel != 0 && std::ranges::find(wishes_.effects, channel, &Voice::channel) != wishes_.effects.end();
    }

    void playMusic(const std::string& file, double volume, int times) override {
        change([next = voice(file, volume, times)](Wishes& wishes) { wishes.music = next; });
    }
    void stopMusic() override {
        change([](Wishes& wishes) { wishes.music = {}; });
    }
    void setMusicVolume(double volume) override {
        change([volume](Wishes& wishes) { wishes.music.volume = volume; });
    }
    std::string music() const override {
        const std::lock_guard lock(mutex_);
        return std::filesystem::path(wishes_.music.path).stem().string();
    }

    void pause() override {
        change([this](Wishes& wishes) {
            paused_ = true;
            for (Voice& voice : wishes.effects)
                if (voice.times != 0) voice = {}; // or its end would be heard on the return
        });
    }
    void resume() override {
        change([this](Wishes&) { paused_ = false; });
    }
    bool exists(const std::string& file) const override { return !locate(file).empty(); }
    std::vector<std::string> played() override { return std::exchange(played_, {}); }

    // False: the thread still waits for the device.
    bool end() {
        change([this](Wishes&) { ended_ = true; });
        return thread_.wait_for(2s) == std::future_status::ready;
    }

private:
    template <class Change>
    void change(const Change& change) {
        {
            const std::lock_guard lock(mutex_);
            change(wishes_);
            news_ = true;
        }
        changed_.notify_one();
    }
    Voice voice(const std::string& file, double volume, int times) {
        const std::string path = locate(file);
        if (path.empty()) {
            log::error("No sound named {} in {}", file, folder_);
            return {};
        }
        if (played_.size() == 1000) played_.erase(played_.begin()); // in the game itself nobody asks for them
        played_.push_back(file);
        return {++last_, path, volume, times, Clock::now()};
    }
    std::string locate(const std::string& file) const {
        std::error_code error;
        for (const char* ending : {".mp3", ".ogg", ".wav"})
            if (std::string path = folder_ + "/" + file + ending; std::filesystem::is_regular_file(path, error)) return path;
        return {};
    }

    void run() {
        std::unique_ptr<Device> device;
        bool missing = false; // at the last try
        Clock::time_point nextTry, inSight;
        std::unique_lock lock(mutex_);
        while (!ended_) {
            const Wishes wishes = paused_ ? Wishes() : wishes_;
            if (!paused_) inSight = Clock::now();
            lock.unlock();
            if (!device && wishes.any() && Clock::now() >= nextTry) {
                device = std::make_unique<Device>(missing);
                if (!device->works() && !missing) complain("No sound device");
                missing = !device->works();
                nextTry = Clock::now() + patience;
            }
            if (device && (!device->works() || Clock::now() - inSight > rest)) device.reset();
            const std::set<Channel> heard = device ? device->play(wishes) : std::set<Channel>();
            const bool fades = device && device->fades();
            lock.lock();
            const auto forgetEnded = [&heard](Voice& voice) {
                if (voice.late() && !heard.contains(voice.channel)) voice = {};
            };
            std::ranges::for_each(wishes_.effects, forgetEnded);
            forgetEnded(wishes_.music);
            changed_.wait_for(lock, fades ? volumePause : 250ms,
                              [this, fades] { return ended_ || (!fades && std::exchange(news_, false)); });
        }
    }

    std::string folder_ = bundle().root() + "/sound";
    std::vector<std::string> played_;
    Channel last_ = 0;
    mutable std::mutex mutex_; // never held while something waits; guards what follows
    std::condition_variable changed_;
    Wishes wishes_;
    bool news_ = false, paused_ = false, ended_ = false;
    std::future<void> thread_ = std::async(std::launch::async, [this] { run(); });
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
    if (instance() && !instance()->end()) return false; // its thread still needs it
    instance().reset();
    return true;
}

} // namespace rt
