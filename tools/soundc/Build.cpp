#include "Build.h"
#include "Master.h"
#include "Mp3.h"
#include "Notation.h"
#include "Player.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstdio>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

namespace fs = std::filesystem;

namespace {

// Returns a hash of the text that describes the sound. The MP3 file contains this hash, so that the build notices changes of the
// text.
std::uint64_t soundHash(const Sound& sound) {
    // If you change how this program converts texts to sounds, change this number. The next build then creates all sounds again.
    constexpr std::uint64_t version = 1;
    constexpr std::uint64_t prime = 0x100000001b3; // the factor of the hash function FNV-1a
    std::uint64_t hash = version;
    for (const char letter : sound.notationText) hash = (hash ^ std::uint8_t(letter)) * prime;
    return hash;
}

template <class Work>
void forEachInParallel(std::size_t count, Work work) {
    std::atomic<std::size_t> next = 0;
    std::vector<std::jthread> threads;
    for (unsigned i = 0; i < std::max(1U, std::thread::hardware_concurrency()); ++i)
        threads.emplace_back([&] {
            for (std::size_t job = next++; job < count; job = next++) work(job);
        });
}

} // namespace

bool buildSounds(const fs::path& source, const fs::path& out) {
    const Songbook book = readSongbook(source);
    for (const std::string& fault : book.errorMessages) std::fprintf(stderr, "%s\n", fault.c_str());

    fs::create_directories(out);
    std::vector<const Sound*> stale;
    std::set<std::string> names;
    for (const Sound& sound : book.sounds) {
        const std::string name = sound.name + ".mp3";
        const fs::path file = out / name, finished = source / "finished" / name;
        names.insert(name);
        if (storedSoundHash(file) == soundHash(sound)) continue;
        if (storedSoundHash(finished) == soundHash(sound)) {
            // Delete the old file and create a new one. If the old file were overwritten, a running game that plays the sound
            // would be disturbed.
            fs::remove(file);
            fs::copy_file(finished, file);
        } else
            stale.push_back(&sound);
    }
    // Start with the longest sounds, so that all cores finish at about the same time.
    std::sort(stale.begin(), stale.end(), [](const Sound* a, const Sound* b) { return a->length > b->length; });

    std::mutex output;
    std::atomic<bool> good = book.errorMessages.empty();
    forEachInParallel(stale.size(), [&](std::size_t job) {
        const Sound& sound = *stale[job];
        try {
            writeMp3(out / (sound.name + ".mp3"), master(sound, renderSound(sound)), soundHash(sound));
        } catch (const std::exception& error) {
            const std::lock_guard lock(output);
            std::fprintf(stderr, "%s: %s\n", sound.name.c_str(), error.what());
            good = false;
        }
    });

    // Remove the MP3 files of sounds that are no longer in `book`. If there were errors, keep all files, because sounds with
    // errors are missing in `book`, too.
    for (const auto& entry : fs::directory_iterator(out))
        if (book.errorMessages.empty() && !names.contains(entry.path().filename().string()) && storedSoundHash(entry.path()))
            fs::remove(entry.path());
    if (!stale.empty()) std::printf("soundc: created %zu of %zu sounds\n", stale.size(), book.sounds.size());
    return good;
}
