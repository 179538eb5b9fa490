#include "Compress.h"

#include "Workshop.h"

#include <algorithm>
#include <astcenc.h>
#include <memory>
#include <thread>

namespace assetc {

namespace {

// Side of an ASTC block in pixels. Blocks of 5 x 5 pixels would save a third of the bytes, but would be visible in soft shadows.
constexpr unsigned blockSide = 4;
constexpr std::size_t bytesPerBlock = 16;

void throwIfFailed(astcenc_error error) {
    if (error != ASTCENC_SUCCESS) throw Fault(std::string("A texture cannot be compressed: ") + astcenc_get_error_string(error));
}

using Compressor = std::unique_ptr<astcenc_context, void (*)(astcenc_context*)>;

// Returns a compressor that `threads` threads can use together for the same picture.
Compressor makeCompressor(unsigned threads) {
    astcenc_config config{};
    astcenc_context* context = nullptr;
    throwIfFailed(astcenc_config_init(ASTCENC_PRF_LDR, blockSide, blockSide, 1, ASTCENC_PRE_FAST, 0, &config));
    throwIfFailed(astcenc_context_alloc(&config, threads, &context));
    return {context, astcenc_context_free};
}

// Compressed pictures are stored as ASTC files. Returns the header of such a file. `width` and `height` are the size of the
// picture in pixels.
std::string fileHeader(unsigned width, unsigned height) {
    // Four fixed bytes mark the file as an ASTC file. Then follow the width, height and depth of a block. The picture is
    // compressed in these blocks.
    std::string header{'\x13', '\xab', '\xa1', '\x5c', char(blockSide), char(blockSide), 1};

    // Add the size of the picture. Each number has three bytes, and the lowest byte comes first.
    constexpr unsigned depth = 1; // the picture is flat
    for (const unsigned size : {width, height, depth}) {
        header += char(size & 0xff);
        header += char(size >> 8 & 0xff);
        header += char(size >> 16 & 0xff);
    }
    return header;
}

} // namespace

// Returns the picture as an ASTC file. This format divides a picture into small blocks, and all blocks have the same compressed
// size.
std::string compress(const rt::Bitmap& picture) {
    // Calculate the number of blocks. Blocks at the right and lower edge may lie partly outside the picture.
    const auto width = unsigned(picture.width()), height = unsigned(picture.height());
    const unsigned blocksPerRow = (width + blockSide - 1) / blockSide, blockRows = (height + blockSide - 1) / blockSide;
    const std::size_t blocks = std::size_t(blocksPerRow) * blockRows;

    // Compress large pictures on several cores.
    constexpr std::size_t minBlocksPerThread = 4096;
    const unsigned cores = std::max(1U, std::thread::hardware_concurrency());
    const unsigned threads = std::clamp(unsigned(blocks / minBlocksPerThread), 1U, cores);
    const Compressor compressor = makeCompressor(threads);

    // Write the header, and reserve the space for the compressed blocks after it.
    std::string file = fileHeader(width, height);
    const std::size_t headerSize = file.size(), compressedSize = blocks * bytesPerBlock;
    file.resize(headerSize + compressedSize);
    auto* const compressedPixels = reinterpret_cast<std::uint8_t*>(file.data() + headerSize);

    // Describe the picture for the compressor.
    void* pixels = const_cast<std::uint32_t*>(picture.pixels()); // the compressor only reads the pixels
    astcenc_image image{width, height, 1, ASTCENC_TYPE_U8, &pixels};
    const astcenc_swizzle blueFirst{ASTCENC_SWZ_B, ASTCENC_SWZ_G, ASTCENC_SWZ_R, ASTCENC_SWZ_A}; // order of a pixel's bytes

    // Compress the picture. All threads call the same function, which divides the blocks among them.
    std::vector<astcenc_error> errors(threads);
    const auto compressInThread = [&](unsigned thread) {
        errors[thread] = astcenc_compress_image(compressor.get(), &image, &blueFirst, compressedPixels, compressedSize, thread);
    };
    {
        std::vector<std::jthread> workers;
        for (unsigned thread = 0; thread < threads; ++thread) workers.emplace_back(compressInThread, thread);
    } // waits until all threads have finished

    // If a thread has failed, throw a Fault.
    for (const astcenc_error error : errors) throwIfFailed(error);
    return file;
}

} // namespace assetc
