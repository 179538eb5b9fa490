#include "gpu/Storage.h"

namespace rt {

std::shared_ptr<Texture::Storage> Texture::Storage::make(int width, int height, double scale) {
    auto storage = std::make_shared<Storage>();
    storage->width = width;
    storage->height = height;
    storage->scale = scale > 0 ? scale : 1;
    return storage;
}

Texture::Storage::~Storage() = default;

void Texture::Storage::write(int, int, int, int, const std::uint32_t*) {}
void Texture::Storage::writeAstc(std::string_view) {}

} // namespace rt
