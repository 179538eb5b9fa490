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

} // namespace

std::string compress(const rt::Bitmap& picture) {
    const auto width = unsigned(picture.width()), height = unsigned(picture.height());
    const std::size_t blocks = std::size_t((width + blockSide - 1) / blockSide) * ((height + blockSide - 1) / blockSide);
    constexpr std::size_t minBlocksPerThread = 4096;
    const unsigned cores = std::max(1U, std::thread::hardware_concurrency());
    const unsigned threads = std::clamp(unsigned(blocks / minBlocksPerThread), 1U, cores);
    astcenc_config config{};
    astcenc_context* made = nullptr;
    throwIfFailed(astcenc_config_init(ASTCENC_PRF_LDR, blockSide, blockSide, 1, ASTCENC_PRE_FAST, 0, &config));
    throwIfFailed(astcenc_context_alloc(&config, threads, &made));
    const std::unique_ptr<astcenc_context, void (*)(astcenc_context*)> context(made, astcenc_context_free);

    // The header of an ASTC file: four fixed bytes, the size of a block, and the size of the picture with three bytes per side.
    std::string file{'\x13', '\xab', '\xa1', '\x5c', char(blockSide), char(blockSide), 1};
    for (const unsigned size : {width, height, 1U})
        for (const int shift : {0, 8, 16}) file += char(size >> shift & 255);
    const std::size_t headerSize = file.size();
    file.resize(headerSize + blocks * bytesPerBlock);

    void* slice = const_cast<std::uint32_t*>(picture.pixels()); // the compressor only reads the pixels
    astcenc_image image{width, height, 1, ASTCENC_TYPE_U8, &slice};
    const astcenc_swizzle blueFirst{ASTCENC_SWZ_B, ASTCENC_SWZ_G, ASTCENC_SWZ_R, ASTCENC_SWZ_A};
    std::vector<astcenc_error> errors(threads);
    {
        std::vector<std::jthread> workers;
        for (unsigned i = 0; i < threads; ++i)
            workers.emplace_back([&, i] {
                errors[i] =
                    astcenc_compress_image(context.get(), &image, &blueFirst,
                                           reinterpret_cast<std::uint8_t*>(file.data() + headerSize), blocks * bytesPerBlock, i);
            });
    }
    for (const astcenc_error error : errors) throwIfFailed(error);
    return file;
}

} // namespace assetc
