#include "base/sound/SoundManager.h"

#include "assets/Res.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "runtime/anim/Time.h"
#include "runtime/sound/Sound.h"

#include <map>
#include <set>

namespace hollyfen {
namespace {

constexpr const char* soundKey = "sound";
constexpr const char* musicKey = "music";
constexpr int once = 1, endless = 0; // how often a sound is played

bool soundEnabled = false, musicEnabled = false;
// Id of the last requested piece of music. If music is switched off, this piece starts as soon as the player switches music on.
std::string lastTrack_;
std::set<std::string> delayedSounds;
std::map<std::string, rt::Sound::SoundId> ambientChannels; // key: id of the ambient sound

bool isSettingOn(const char* key) { return SharedManager::getSetting(SharedManager::KEY_COOKIES, key).text() != "no"; }
// Writes the setting to disk immediately, because the operating system may kill the game at any time.
void storeSetting(const char* key, bool on) {
    SharedManager::setSetting(SharedManager::KEY_COOKIES, key, on ? "yes" : "no");
    SharedManager::flushData();
}

const std::string* soundFileOf(const std::string& id) {
    const auto& files = MSound::filesDictionary();
    if (const auto found = files.find(id); found != files.end()) return &found->second;
    Log::add("[SoundManager] -> ERROR: not found sound key", id);
    return nullptr;
}

// Returns true if this sound has not been played yet in the current game step.
bool isFirstInThisStep(const std::string& id) {
    static rt::Ticks lastStep = -1;
    static std::set<std::string> soundsOfLastStep;
    if (rt::gameTime() != lastStep) { // a new game step has begun
        lastStep = rt::gameTime();
        soundsOfLastStep.clear();
    }
    const bool isNew = soundsOfLastStep.insert(id).second;
    return isNew;
}

// Stops the previous music, because only one piece of music can play at a time.
void switchMusic(const std::string& id, int times) {
    if (id == lastTrack_) return;
    rt::sound().stopMusic();
    lastTrack_ = id;
    if (!musicEnabled) return;
    if (const std::string* file = soundFileOf(id))
        rt::sound().playMusic(*file, SoundManager::_MAX_MUSIC_VOLUME, times);
    else
        lastTrack_.clear(); // without a file, there is no music to restart later
}

void restartMusic() {
    const std::string track = lastTrack_;
    lastTrack_.clear(); // otherwise, playMusic() would do nothing, because the music has not changed
    if (!track.empty()) SoundManager::playMusic(track);
}

} // namespace

void SoundManager::loadPreferences() {
    soundEnabled = isSettingOn(soundKey);
    musicEnabled = isSettingOn(musicKey);
}

bool SoundManager::isSoundEnabled() { return soundEnabled; }
bool SoundManager::isMusicEnabled() { return musicEnabled; }

void SoundManager::turnSoundOnOff() {
    soundEnabled = !soundEnabled;
    storeSetting(soundKey, soundEnabled);
}

void SoundManager::turnMusicOnOff() {
    musicEnabled = !musicEnabled;
    storeSetting(musicKey, musicEnabled);
    if (musicEnabled)
        restartMusic();
    else
        rt::sound().stopMusic();
}

// Plays the same sound only once per game step. If it were played several times at once, it would be too loud.
void SoundManager::playSound(const std::string& id) {
    if (!soundEnabled || !isFirstInThisStep(id)) return;
    if (const std::string* file = soundFileOf(id)) rt::sound().play(*file, SOUND_VOLUME);
}

void SoundManager::addPostSound(const std::string& id) { delayedSounds.insert(id); }

void SoundManager::playPostSounds() {
    for (const std::string& id : delayedSounds) playSound(id);
    delayedSounds.clear();
}

void SoundManager::playMusic(const std::string& id) { switchMusic(id, endless); }
void SoundManager::playMusicOnce(const std::string& id) { switchMusic(id, once); }

void SoundManager::stopSound(const std::string& id) {
    if (id == lastTrack_) rt::sound().stopMusic();
}

void SoundManager::setPaused(bool isPaused) {
    if (isPaused) {
        rt::sound().stopMusic();
        rt::sound().pause();
    } else {
        rt::sound().resume();
        if (musicEnabled) restartMusic();
    }
}

void SoundManager::doSilenceMusic() { rt::sound().setMusicVolume(_MIN_MUSIC_VOLUME); }
void SoundManager::doLoudMusic() { rt::sound().setMusicVolume(_MAX_MUSIC_VOLUME); }

void SoundManager::playAmbientSound(const std::string& id) {
    if (!soundEnabled) return; // if the player later switches the sounds on, this sound does not start
    const auto channel = ambientChannels.find(id);
    const bool isAlreadyPlaying = channel != ambientChannels.end() && rt::sound().playing(channel->second);
    if (isAlreadyPlaying) return;
    try {
        ambientChannels[id] = rt::sound().play(Res::get(id).name, SOUND_VOLUME, endless);
    } catch (const std::exception&) {
        Log::e("Sound not found:", id);
    }
}

void SoundManager::stopAmbientSound(const std::string& id) {
    const auto channel = ambientChannels.find(id);
    if (channel == ambientChannels.end()) return;
    rt::sound().stop(channel->second);
    ambientChannels.erase(channel);
}

void SoundManager::stopAllAmbientSounds() {
    for (const auto& [id, channel] : ambientChannels) rt::sound().stop(channel);
    ambientChannels.clear();
}

} // namespace hollyfen
