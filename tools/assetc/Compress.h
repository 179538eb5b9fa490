#pragma once

#include "runtime/gpu/Bitmap.h"

#include <string>

namespace assetc {

// Returns the picture as an ASTC file. The same picture always gives the same file. Compresses large pictures on all cores.
std::string compress(const rt::Bitmap& picture);

} // namespace assetc
