#include "runtime/sound/Sound.h"

#include "runtime/data/Log.h"
#include "runtime/store/Files.h"

#include <SDL.h>
#include <SDL_mixer.h>
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <iterator>
#include <map>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>

namespace rt {

namespace {

int mixerVolume(double volume) { return int(std::lround(std::clamp(volume, 0.0, 1.0) * MIX_MAX_VOLUME)); }
int milliseconds(double seconds) { return int(std::lround(std::max(seconds, 0.0) * 1000)); }
int loops(int times) { return times < 1 ? -1 : times - 1; }

struct Free {
    void operator()(Mix_Chunk* chunk) const { Mix_FreeChunk(chunk); }
    void operator()(Mix_Music* music) const { Mix_FreeMusic(music); }
};

using Effect = std::unique_ptr<Mix_Chunk, Free>;

class Mixer : public Sound {
public:
    Mixer() : folder_(bundle().root() + "/sound") { openAny(); }
    ~Mixer() override {
        worker_ = {};
        Mix_HaltMusic();
        music_.reset();
        Mix_HaltChannel(-1);
        prepared_.clear();
        effects_.clear();
        Mix_CloseAudio();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }

    void setFolder(std::string folder) override {
        forget();
        folder_ = std::move(folder);
    }

    Channel play(const std::string& file, double volume, int times) override {
        Mix_Chunk* effect = load(file);
        if (!effect) return 0;
        int place = Mix_PlayChannel(-1, effect, loops(times));
        if (place < 0 && playing_.size() < mostAtOnce) {
            addChannels();
            place = Mix_PlayChannel(-1, effect, loops(times));
        }
        if (place < 0) return 0;
        Mix_Volume(place, mixerVolume(volume));
        note(file);
        return playing_[std::size_t(place)] = ++last_;
    }
    void prepare(const std::vector<std::string>& files) override {
        takePrepared();
        std::vector<std::string> missing;
        std::ranges::copy_if(files, std::back_inserter(missing), [this](const auto& file) { return !effects_[file]; });
        if (missing.empty()) return;
        worker_ = std::jthread([this, missing](const std::stop_token& stopped) {
            for (const std::string& file : missing) {
                if (stopped.stop_requested()) return;
                const std::string path = locate(file);
                Effect effect(path.empty() ? nullptr : Mix_LoadWAV(path.c_str()));
                const std::lock_guard lock(preparing_);
                prepared_[file] = std::move(effect);
            }
        });
    }
    void stop(Channel channel) override {
        if (const int place = placeOf(channel); place >= 0) Mix_HaltChannel(place);
    }
    void setVolume(Channel channel, double volume) override {
        if (const int place = placeOf(channel); place >= 0) Mix_Volume(place, mixerVolume(volume));
    }
    bool playing(Channel channel) const override { return placeOf(channel) >= 0; }
    void stopAll() override { Mix_HaltChannel(-1); }

    void playMusic(const std::string& file, double volume, double fadeSeconds, int times) override {
        stopMusic(0); // the library would wait for a fade to end, and the frame with it
        if (SDL_GetAudioDeviceStatus(device) == SDL_AUDIO_STOPPED) openAgain();
        const std::string path = find(file);
        if (path.empty()) return;
        music_.reset(Mix_LoadMUS(path.c_str()));
        Mix_VolumeMusic(mixerVolume(volume));
        if (!music_ || Mix_FadeInMusic(music_.get(), loops(times), milliseconds(fadeSeconds)) != 0)
            return log::error("The music {} cannot be played: {}", path, Mix_GetError());
        musicName_ = file;
        note(file);
    }
    void stopMusic(double fadeSeconds) override {
        musicName_.clear();
        if (fadeSeconds > 0) {
            Mix_FadeOutMusic(milliseconds(fadeSeconds));
        } else {
            Mix_HaltMusic();
            music_.reset();
        }
    }
    void setMusicVolume(double volume) override { Mix_VolumeMusic(mixerVolume(volume)); }
    std::string music() const override { return Mix_PlayingMusic() ? musicName_ : std::string(); }

    void pause() override {
        Mix_Pause(-1);
        Mix_PauseMusic();
    }
    void resume() override {
        Mix_Resume(-1);
        Mix_ResumeMusic();
    }
    bool exists(const std::string& file) const override { return !locate(file).empty(); }
    std::vector<std::string> played() override { return std::exchange(played_, {}); }

private:
    static constexpr std::size_t mostAtOnce = 64;
    static constexpr SDL_AudioDeviceID device = 2; // what the mixer opens is the library's first

    void openAny() {
        if (open()) return;
        // Nobody hears the dummy driver, but everything lasts as long as it should.
        log::warn("No sound device: {}", SDL_GetError());
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        SDL_SetHintWithPriority(SDL_HINT_AUDIODRIVER, "dummy", SDL_HINT_OVERRIDE);
        if (!open()) log::error("The sound cannot be started: {}", SDL_GetError());
    }
    // The sound server has ended, and mostly begun anew since.
    void openAgain() {
        forget();
        playing_.clear();
        Mix_CloseAudio();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        openAny();
    }
    void forget() {
        stopMusic(0);
        stopAll();
        worker_ = {};
        prepared_.clear();
        effects_.clear(); // also because another device may want another format
    }
    bool open() {
        if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0 || Mix_OpenAudio(44100, AUDIO_S16SYS, 2, 1024) != 0) return false;
        addChannels();
        return true;
    }
    void addChannels() { playing_.resize(std::size_t(Mix_AllocateChannels(int(playing_.size()) + 16)), 0); }

    int placeOf(Channel channel) const {
        const auto found = channel == 0 ? playing_.end() : std::find(playing_.begin(), playing_.end(), channel);
        const int place = int(found - playing_.begin());
        return found != playing_.end() && Mix_Playing(place) ? place : -1;
    }
    std::string locate(const std::string& file) const {
        std::error_code error;
        for (const char* ending : {".mp3", ".ogg", ".wav"})
            if (std::string path = folder_ + "/" + file + ending; std::filesystem::is_regular_file(path, error)) return path;
        return {};
    }
    std::string find(const std::string& file) const {
        std::string path = locate(file);
        if (path.empty()) log::error("No sound named {} in {}", file, folder_);
        return path;
    }
    Mix_Chunk* load(const std::string& file) {
        auto& effect = effects_[file];
        if (!effect) takePrepared();
        if (effect) return effect.get();
        const std::string path = find(file);
        if (path.empty()) return nullptr;
        effect.reset(Mix_LoadWAV(path.c_str()));
        if (!effect) log::error("The sound {} cannot be played: {}", path, Mix_GetError());
        return effect.get();
    }
    void takePrepared() {
        const std::lock_guard lock(preparing_);
        for (auto& [file, effect] : std::exchange(prepared_, {}))
            if (Effect& known = effects_[file]; !known) known = std::move(effect); // it may be playing
    }
    void note(const std::string& file) {
        if (played_.size() == 1000) played_.erase(played_.begin()); // in the game itself nobody asks for them
        played_.push_back(file);
    }

    std::string folder_;
    std::map<std::string, Effect> effects_;
    std::mutex preparing_; // guards what the worker hands over
    std::map<std::string, Effect> prepared_;
    std::jthread worker_;
    std::unique_ptr<Mix_Music, Free> music_;
    std::string musicName_;
    std::vector<Channel> playing_; // by the mixer's channel: what was started there last
    Channel last_ = 0;
    std::vector<std::string> played_;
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

void endSound() { instance().reset(); }

} // namespace rt
