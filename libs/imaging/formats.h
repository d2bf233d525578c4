#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "base/result.h"
#include "imaging/decode.h"

// One file for each format. Private to this library.
namespace imaging {

inline constexpr uint32_t LONGEST_SIDE = 16384;
inline constexpr uint64_t MOST_PIXELS = 64 << 20;  // 256 MB

Result<Size> checked_size(uint64_t width, uint64_t height);
Result<void> first_frame(Result<std::unique_ptr<Animation>>, std::span<uint8_t> rgba);

// The size that the file names.
Result<Size> png_size(std::string_view file);
Result<Size> jpeg_size(std::string_view file);
Result<Size> gif_size(std::string_view file);
Result<Size> webp_size(std::string_view file);
Result<Size> bmp_size(std::string_view file);

// `rgba` has four bytes for each pixel of the size above.
Result<void> decode_png(std::string_view file, std::span<uint8_t> rgba);
Result<void> decode_jpeg(std::string_view file, std::span<uint8_t> rgba);
Result<void> decode_gif(std::string_view file, std::span<uint8_t> rgba);
Result<void> decode_webp(std::string_view file, std::span<uint8_t> rgba);
Result<void> decode_bmp(std::string_view file, std::span<uint8_t> rgba);

Result<std::unique_ptr<Animation>> open_gif(std::string_view file);
Result<std::unique_ptr<Animation>> open_apng(std::string_view file);
Result<std::unique_ptr<Animation>> open_webp(std::string_view file);

}
