#include "runtime/gpu/Astc.h"

#include "runtime/data/Log.h"

#include <algorithm>
#include <astcenc.h>
#include <map>
#include <memory>
#include <thread>

namespace rt::astc {

namespace {

constexpr int largestSide = 16384;
constexpr std::size_t headerSize = 16, blockSize = 16;

struct FreeDecoder {
    void operator()(astcenc_context* context) const { astcenc_context_free(context); }
};

// Keeps one decoder for each block size, because creating a decoder takes longer than decoding a full-screen picture.
astcenc_context* decoderFor(const Header& file, unsigned threads) {
    static std::map<std::pair<int, int>, std::unique_ptr<astcenc_context, FreeDecoder>> decoders;
    auto& decoder = decoders[{file.blockWidth, file.blockHeight}];
    if (decoder) return decoder.get();
    astcenc_config config{};
    astcenc_context* made = nullptr;
    astcenc_error error = astcenc_config_init(ASTCENC_PRF_LDR, unsigned(file.blockWidth), unsigned(file.blockHeight), 1,
                                              ASTCENC_PRE_FAST, ASTCENC_FLG_DECOMPRESS_ONLY, &config);
    if (error == ASTCENC_SUCCESS) error = astcenc_context_alloc(&config, threads, &made);
    if (error != ASTCENC_SUCCESS) log::error("Compressed texture: {}", astcenc_get_error_string(error));
    decoder.reset(made);
    return made;
}

} // namespace

std::optional<Header> readHeader(std::string_view file) {
    if (file.size() < headerSize) return {};
    const auto byte = [&](std::size_t i) { return int(static_cast<unsigned char>(file[i])); };
    const auto number = [&](std::size_t i) { return byte(i) | byte(i + 1) << 8 | byte(i + 2) << 16; };
    if (!file.starts_with("\x13\xab\xa1\x5c")) return {};
    Header header{byte(4), byte(5), number(7), number(10), {}};
    const auto side = [](int size) { return size >= 4 && size <= 12; };
    if (!side(header.blockWidth) || !side(header.blockHeight) || byte(6) != 1 || number(13) != 1) return {};
    if (header.width < 1 || header.height < 1 || header.width > largestSide || header.height > largestSide) return {};
    const std::size_t columns = std::size_t((header.width + header.blockWidth - 1) / header.blockWidth);
    const std::size_t rows = std::size_t((header.height + header.blockHeight - 1) / header.blockHeight);
    if (file.size() < headerSize + columns * rows * blockSize) return {};
    header.blocks = file.substr(headerSize, columns * rows * blockSize);
    return header;
}

std::unique_ptr<std::uint32_t[]> decode(const Header& file) {
    const unsigned threads = std::clamp(std::thread::hardware_concurrency(), 1u, 8u);
    astcenc_context* const context = decoderFor(file, threads);
    if (!context) return {};

    // Leave the memory uninitialised. The first access to new memory is slow, so let the decoding threads share this work.
    auto pixels = std::make_unique_for_overwrite<std::uint32_t[]>(std::size_t(file.width) * std::size_t(file.height));
    void* slice = pixels.get();
    astcenc_image image{unsigned(file.width), unsigned(file.height), 1, ASTCENC_TYPE_U8, &slice};
    const astcenc_swizzle blueFirst{ASTCENC_SWZ_B, ASTCENC_SWZ_G, ASTCENC_SWZ_R, ASTCENC_SWZ_A};
    const auto work = [&](unsigned index) {
        return astcenc_decompress_image(context, reinterpret_cast<const std::uint8_t*>(file.blocks.data()), file.blocks.size(),
                                        &image, &blueFirst, index);
    };
    astcenc_error error{};
    {
        std::vector<std::jthread> helpers;
        for (unsigned i = 1; i < threads; ++i) helpers.emplace_back(work, i);
        error = work(0);
    }
    astcenc_decompress_reset(context);
    if (error != ASTCENC_SUCCESS) {
        log::error("Compressed texture: {}", astcenc_get_error_string(error));
        return {};
    }
    return pixels;
}

} // namespace rt::astc
