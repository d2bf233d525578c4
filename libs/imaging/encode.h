/*
 * Turns a picture into the bytes of a PNG or JPEG file.
 */
#pragma once

#include <string>

#include "base/result.h"
#include "imaging/picture.h"

namespace imaging {

Result<std::string> encode_png(const Picture&);
Result<std::string> encode_jpeg(const Picture&, int quality);  // 1 to 100; transparency is lost

}
