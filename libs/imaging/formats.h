#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "base/result.h"
#include "imaging/decode.h"

// One file for each format. Private to this library.
namespace imaging {

inline constexpr uint32_t LONGEST_SIDE = 16384;
inline constexpr uint64_t MOST_PIXELS = 64 << 20;  // 256 MB

Result<void> check_size(uint64_t width, uint64_t height);
Result<Picture> first_frame(Result<std::unique_ptr<Animation>>);

Result<Picture> decode_png(std::string_view file);
Result<Picture> decode_jpeg(std::string_view file);
Result<Picture> decode_webp(std::string_view file);
Result<Picture> decode_bmp(std::string_view file);

Result<std::unique_ptr<Animation>> open_gif(std::string_view file);
Result<std::unique_ptr<Animation>> open_apng(std::string_view file);
Result<std::unique_ptr<Animation>> open_webp(std::string_view file);

}
