#pragma once

#include "runtime/gpu/Bitmap.h"

#include <string>

namespace assetc {

std::string compress(const rt::Bitmap& picture); // returns an ASTC file; uses all cores; deterministic

} // namespace assetc
