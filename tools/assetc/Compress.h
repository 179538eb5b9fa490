#pragma once

#include "runtime/gpu/Bitmap.h"

#include <string>

namespace assetc {

std::string compress(const rt::Bitmap& picture); // an ASTC file, made on all cores; the same pixels give the same bytes

} // namespace assetc
