#include "Mp3.h"

#include <array>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <lame.h>
#include <memory>
#include <mpg123.h>
#include <stdexcept>

namespace {

// The ID3v1 tag at the end of an MP3 file.
struct Id3Tag {
    char id[3], title[30], artist[30], album[30], year[4], comment[30];
    unsigned char genre;
};
static_assert(sizeof(Id3Tag) == 128);

constexpr char albumOfGame[] = "Hollyfen"; // only files that this program has written belong to this album

// Creates the tag of an MP3 file, which contains the title and other information. `soundHash` is a hash of the notes and settings
// of the sound. The next build reads it to find out whether the sound has changed.
Id3Tag createTag(const std::string& title, std::uint64_t soundHash) {
    Id3Tag tag{};
    std::memcpy(tag.id, "TAG", 3); // marks the beginning of the tag
    std::strncpy(tag.title, title.c_str(), sizeof tag.title - 1);
    std::memcpy(tag.album, albumOfGame, sizeof albumOfGame); // shows that this program has written the file
    // Store the hash as text in the comment, where storedSoundHash() finds it.
    std::snprintf(tag.comment, sizeof tag.comment, "%016llx", static_cast<unsigned long long>(soundHash));
    constexpr unsigned char noGenre = 255;
    tag.genre = noGenre;
    return tag;
}

} // namespace

// Writes a sound as an MP3 file, and replaces the old file. `soundHash` is a hash of the notes and settings of the sound. It is
// stored in the file, so that the next build can find out whether the sound has changed.
void writeMp3(const std::filesystem::path& file, const Audio& audio, std::uint64_t soundHash) {
    // Create the encoder, and choose its settings.
    const std::unique_ptr<lame_global_flags, int (*)(lame_global_flags*)> lame(lame_init(), lame_close);
    lame_set_in_samplerate(lame.get(), Audio::sampleRate);
    lame_set_out_samplerate(lame.get(), Audio::sampleRate);
    lame_set_num_channels(lame.get(), 2);
    lame_set_VBR(lame.get(), vbr_mtrh); // a variable bit rate
    lame_set_VBR_quality(lame.get(), 4.5F);
    lame_set_write_id3tag_automatic(lame.get(), 0); // this function adds its own tag below
    if (lame_init_params(lame.get()) < 0) throw std::runtime_error("the MP3 encoder does not accept the settings");

    // Encode the sound into `bytes`. `size` is the number of bytes so far. It is negative if there was an error.
    const std::size_t maxSize = audio.size() * 5 / 4 + 16384; // the encoder needs at most 1.25 bytes per sample and 14,400 more
    std::vector<unsigned char> bytes(maxSize);
    int size = lame_encode_buffer_ieee_float(lame.get(), audio.left.data(), audio.right.data(), int(audio.size()), bytes.data(),
                                             int(bytes.size()));
    if (size >= 0) size += lame_encode_flush(lame.get(), bytes.data() + size, int(bytes.size()) - size); // writes the rest
    if (size < 0) throw std::runtime_error("the MP3 encoder failed");

    // The first block of the file tells MP3 players how much silence to skip. The encoder has left this block empty, because it
    // only knows the content now. So overwrite the block.
    lame_get_lametag_frame(lame.get(), bytes.data(), bytes.size());

    // Write a new file with the sound and the tag. The old file stays complete until the new file is finished.
    const std::filesystem::path fresh = file.string() + ".new";
    std::ofstream out(fresh, std::ios::binary);
    const Id3Tag tag = createTag(file.stem().string(), soundHash);
    out.write(reinterpret_cast<const char*>(bytes.data()), size);
    out.write(reinterpret_cast<const char*>(&tag), sizeof tag);
    out.close();
    if (!out) throw std::runtime_error("cannot write " + fresh.string());

    // Replace the old file.
    std::filesystem::rename(fresh, file);
}

// Returns the hash of the notes and settings from which this file was made, so that the build can skip sounds that have not
// changed. writeMp3() has stored the hash in the comment of the file's ID3 tag.
std::optional<std::uint64_t> storedSoundHash(const std::filesystem::path& file) {
    // Read the tag, which is at the end of the file.
    std::ifstream in(file, std::ios::binary);
    Id3Tag tag{};
    in.seekg(-long(sizeof tag), std::ios::end);
    const bool hasTag = in.read(reinterpret_cast<char*>(&tag), sizeof tag) && std::memcmp(tag.id, "TAG", 3) == 0;

    // Ignore the file if it comes from another program.
    const bool isOwnFile = hasTag && std::memcmp(tag.album, albumOfGame, sizeof albumOfGame) == 0;
    if (!isOwnFile) return {};

    // Convert the text in the comment to a number. Hashes are written as hexadecimal numbers.
    tag.comment[sizeof tag.comment - 1] = '\0';
    return std::strtoull(tag.comment, nullptr, 16);
}

// Decodes an MP3 file. Throws an exception if the file cannot be read.
Audio readMp3(const std::filesystem::path& file) {
    // Create a decoder that returns stereo sound, with samples from -1 to 1.
    const std::unique_ptr<mpg123_handle, void (*)(mpg123_handle*)> decoder(mpg123_new(nullptr, nullptr), mpg123_delete);
    mpg123_param(decoder.get(), MPG123_ADD_FLAGS, MPG123_QUIET | MPG123_FORCE_FLOAT | MPG123_FORCE_STEREO, 0);

    // Open the file, and read its format to check that it is an MP3 file. The values of the format are not needed, because all
    // sounds of the game have the same format.
    long rate = 0;
    int channels = 0, encoding = 0;
    if (mpg123_open(decoder.get(), file.c_str()) != MPG123_OK ||
        mpg123_getformat(decoder.get(), &rate, &channels, &encoding) != MPG123_OK)
        throw std::runtime_error(file.string() + ": " + mpg123_strerror(decoder.get()));

    // Decode one part of the file after the other. In `buffer`, the samples of the left and right channel alternate.
    Audio audio;
    std::array<float, 8192> buffer;
    for (int result = MPG123_OK; result == MPG123_OK;) {
        std::size_t bytes = 0;
        result = mpg123_read(decoder.get(), reinterpret_cast<unsigned char*>(buffer.data()), sizeof buffer, &bytes);
        for (std::size_t i = 0; i + 1 < bytes / sizeof(float); i += 2) {
            audio.left.push_back(buffer[i]);
            audio.right.push_back(buffer[i + 1]);
        }
    }
    return audio;
}
