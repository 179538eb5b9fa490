#include "runtime/gpu/Astc.h"

#include "runtime/data/Log.h"

#include <algorithm>
#include <astcenc.h>
#include <map>
#include <memory>
#include <thread>

namespace rt::astc {

namespace {

constexpr int maxTextureSide = 16384;
constexpr std::size_t headerSize = 16, blockSize = 16;

struct DecoderDeleter {
    void operator()(astcenc_context* context) const { astcenc_context_free(context); }
};

// The number of threads that decode a picture together.
unsigned threadCount() {
    static const unsigned count = std::clamp(std::thread::hardware_concurrency(), 1u, 8u);
    return count;
}

// Returns a decoder for a compressed picture. Returns null if the decoder cannot be created. A compressed picture consists of
// small blocks, for example of 6 x 6 pixels, and each block size needs its own decoder.
astcenc_context* decoderFor(const Header& file) {
    // Use the same decoder again for all pictures with this block size. Creating a decoder takes longer than decoding a
    // full-screen picture.
    static std::map<std::pair<int, int>, std::unique_ptr<astcenc_context, DecoderDeleter>> decoders;
    auto& decoder = decoders[{file.blockWidth, file.blockHeight}];
    if (decoder) return decoder.get();

    // Create the decoder.
    astcenc_config config{};
    astcenc_context* newDecoder = nullptr;
    constexpr unsigned blockDepth = 1; // the picture is flat
    astcenc_error error = astcenc_config_init(ASTCENC_PRF_LDR, unsigned(file.blockWidth), unsigned(file.blockHeight), blockDepth,
                                              ASTCENC_PRE_FAST, ASTCENC_FLG_DECOMPRESS_ONLY, &config);
    if (error == ASTCENC_SUCCESS) error = astcenc_context_alloc(&config, threadCount(), &newDecoder);
    if (error != ASTCENC_SUCCESS) log::error("Compressed texture: {}", astcenc_get_error_string(error));
    decoder.reset(newDecoder); // stores the decoder in `decoders`
    return newDecoder;
}

} // namespace

// Reads the beginning of a compressed texture file, and finds the compressed pixels. Returns no value if the file is damaged. The
// picture is divided into blocks, for example of 6 x 6 pixels.
std::optional<Header> readHeader(std::string_view file) {
    // Read the header. It consists of 4 fixed bytes, the width, height and depth of a block (1 byte each), and the width, height
    // and depth of the picture (3 bytes each).
    if (file.size() < headerSize || !file.starts_with("\x13\xab\xa1\x5c")) return {};
    const auto byteAt = [&](std::size_t i) { return int(static_cast<unsigned char>(file[i])); };
    // Reads a number with 3 bytes. The lowest byte comes first.
    const auto numberAt = [&](std::size_t i) { return byteAt(i) | byteAt(i + 1) << 8 | byteAt(i + 2) << 16; };
    Header header{
        .blockWidth = byteAt(4), .blockHeight = byteAt(5), .width = numberAt(7), .height = numberAt(10), .compressedPixels = {}};

    // Reject files with impossible sizes.
    const bool isFlat = byteAt(6) == 1 && numberAt(13) == 1; // ASTC also supports three-dimensional pictures
    const auto isBlockSide = [](int size) { return size >= 4 && size <= 12; };
    if (!isFlat || !isBlockSide(header.blockWidth) || !isBlockSide(header.blockHeight)) return {};
    if (header.width < 1 || header.height < 1 || header.width > maxTextureSide || header.height > maxTextureSide) return {};

    // Calculate the number of blocks. It is rounded up: a picture with a width of 100 pixels has 17 columns of blocks with 6
    // pixels.
    const std::size_t columns = std::size_t((header.width + header.blockWidth - 1) / header.blockWidth);
    const std::size_t rows = std::size_t((header.height + header.blockHeight - 1) / header.blockHeight);

    // The blocks follow the header. All blocks have the same size in the file.
    if (file.size() < headerSize + columns * rows * blockSize) return {};
    header.compressedPixels = file.substr(headerSize, columns * rows * blockSize);
    return header;
}

std::unique_ptr<std::uint32_t[]> decode(const Header& file) {
    astcenc_context* const context = decoderFor(file);
    if (!context) return {};

    // Leave the memory uninitialised. The first access to new memory is slow, so let the decoding threads share this work.
    auto pixels = std::make_unique_for_overwrite<std::uint32_t[]>(std::size_t(file.width) * std::size_t(file.height));
    void* slice = pixels.get();
    astcenc_image image{unsigned(file.width), unsigned(file.height), 1, ASTCENC_TYPE_U8, &slice};
    const astcenc_swizzle blueFirst{ASTCENC_SWZ_B, ASTCENC_SWZ_G, ASTCENC_SWZ_R, ASTCENC_SWZ_A};
    const auto decodeOnThread = [&](unsigned index) { // decodes the index-th share of the picture
        return astcenc_decompress_image(context, reinterpret_cast<const std::uint8_t*>(file.compressedPixels.data()),
                                        file.compressedPixels.size(), &image, &blueFirst, index);
    };
    astcenc_error error{};
    {
        std::vector<std::jthread> otherThreads; // at the end of this block, waits for the threads
        for (unsigned i = 1; i < threadCount(); ++i) otherThreads.emplace_back(decodeOnThread, i);
        error = decodeOnThread(0);
    }
    astcenc_decompress_reset(context);
    if (error != ASTCENC_SUCCESS) {
        log::error("Compressed texture: {}", astcenc_get_error_string(error));
        return {};
    }
    return pixels;
}

} // namespace rt::astc
