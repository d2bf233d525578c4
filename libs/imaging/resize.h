#pragma once

#include <cstdint>

#include "imaging/picture.h"

namespace imaging {

enum class Smoothing : uint8_t { Triangle, Lanczos };  // Triangle is faster, Lanczos sharper

Picture resized(const Picture&, uint32_t width, uint32_t height, Smoothing = Smoothing::Triangle);

}
