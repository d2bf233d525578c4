#include "platform/window_picture.h"

#include <cstdlib>
#include <cstring>
#include <memory>

#include <xcb/xcb.h>

namespace platform {

std::optional<std::vector<uint32_t>> read_window_corner(void* native_window, uint16_t width, uint16_t height) {
  const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> server(xcb_connect(nullptr, nullptr),
                                                                            xcb_disconnect);
  const auto window = xcb_window_t(reinterpret_cast<uintptr_t>(native_window));
  const auto asked = xcb_get_image(server.get(), XCB_IMAGE_FORMAT_Z_PIXMAP, window, 0, 0, width, height, ~0u);
  const std::unique_ptr<xcb_get_image_reply_t, decltype(&std::free)> image(
      xcb_get_image_reply(server.get(), asked, nullptr), std::free);

  std::vector<uint32_t> pixels(size_t(width) * height);
  const size_t size = pixels.size() * sizeof(uint32_t);
  if (!image || size_t(xcb_get_image_data_length(image.get())) != size) return {};
  std::memcpy(pixels.data(), xcb_get_image_data(image.get()), size);
  for (uint32_t& pixel : pixels) pixel &= 0xFFFFFF;
  return pixels;
}

}
