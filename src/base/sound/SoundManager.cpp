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

// Called before each sound effect. Returns true if this effect has not been played yet in the current game step. There are 60
// game steps per second.
bool isFirstPlayInThisStep(const std::string& id) {
    static rt::Ticks lastStep = -1;
    static std::set<std::string> soundsOfLastStep;

    // If a new game step has begun, forget the sounds of the previous step.
    if (rt::gameTime() != lastStep) {
        lastStep = rt::gameTime();
        soundsOfLastStep.clear();
    }

    // Remember this sound. `second` is false if the set already contains it.
    const bool isNew = soundsOfLastStep.insert(id).second;
    return isNew;
}

// Replaces the current music. `id` is the name of the new music, and `times` is how often to play it. 0 means endlessly.
void switchMusic(const std::string& id, int times) {
    if (id == lastTrack_) return; // do not start the same music again from its beginning
    rt::sound().stopMusic();

    // Remember the new music, even if the player has switched the music off. It starts when the player switches the music on.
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
    if (!soundEnabled || !isFirstPlayInThisStep(id)) return;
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

// Called with true when the game goes to the background. Called with false when the player returns, or continues a lost level.
void SoundManager::setPaused(bool isPaused) {
    if (isPaused) {
        rt::sound().stopMusic();
        rt::sound().pause(); // stops all other sounds
    } else {
        rt::sound().resume();             // starts the endless sounds again, such as the sound of a cauldron
        if (musicEnabled) restartMusic(); // plays the last music from its beginning
    }
}

void SoundManager::doSilenceMusic() { rt::sound().setMusicVolume(_MIN_MUSIC_VOLUME); }
void SoundManager::doLoudMusic() { rt::sound().setMusicVolume(_MAX_MUSIC_VOLUME); }

// Plays a sound again and again until stopAmbientSound() is called. For example, a cauldron makes such a sound while it brews.
void SoundManager::playAmbientSound(const std::string& id) {
    if (!soundEnabled) return; // if the player later switches the sounds on, this sound does not start

    // Do not start the same sound twice.
    const auto channel = ambientChannels.find(id);
    const bool isAlreadyPlaying = channel != ambientChannels.end() && rt::sound().playing(channel->second);
    if (isAlreadyPlaying) return;

    // Start the sound, and remember its channel, so that the sound can be stopped later.
    try {
        ambientChannels[id] = rt::sound().play(Res::get(id).fileName, SOUND_VOLUME, endless);
    } catch (const std::exception&) { // Res::get() has not found the sound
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
