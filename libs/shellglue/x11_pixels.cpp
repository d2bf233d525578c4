#include "shellglue/x11_pixels.h"

#include <bit>

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace shellglue::x11 {

struct WindowPixels::Target {
  Display* display;
  Window window;
  GC pen;
  XImage* image;  // tells the format; its pixels are the caller's
};

std::unique_ptr<WindowPixels> WindowPixels::of(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return {};
  Display* const display = info.info.x11.display;
  XWindowAttributes look;
  if (!XGetWindowAttributes(display, info.info.x11.window, &look)) return {};
  XImage* const image = XCreateImage(display, look.visual, unsigned(look.depth), ZPixmap, 0, nullptr, 1, 1, 32, 0);
  if (!image) return {};
  image->byte_order = std::endian::native == std::endian::little ? LSBFirst : MSBFirst;
  auto pixels = std::make_unique<WindowPixels>(std::make_unique<Target>(
      Target{display, info.info.x11.window, XCreateGC(display, info.info.x11.window, 0, nullptr), image}));
  const bool is_bgra = image->bits_per_pixel == 32 && image->red_mask == 0xFF0000 && image->blue_mask == 0xFF;
  return is_bgra ? std::move(pixels) : nullptr;
}

WindowPixels::WindowPixels(std::unique_ptr<Target> target) : target_(std::move(target)) {}

WindowPixels::~WindowPixels() {
  target_->image->data = nullptr;
  XDestroyImage(target_->image);
  XFreeGC(target_->display, target_->pen);
}

void WindowPixels::put(int left, int top, int width, std::span<const uint32_t> bgra) {
  XImage& image = *target_->image;
  image.data = const_cast<char*>(reinterpret_cast<const char*>(bgra.data()));
  image.width = width;
  image.height = int(bgra.size()) / width;
  image.bytes_per_line = width * 4;
  XPutImage(target_->display, target_->window, target_->pen, &image, 0, 0, left, top, unsigned(width),
            unsigned(image.height));
}

bool WindowPixels::move(int left, int top, int width, int height, int dx, int dy) {
  XCopyArea(target_->display, target_->window, target_->window, target_->pen, left - dx, top - dy, unsigned(width),
            unsigned(height), left, top);
  XSync(target_->display, False);
  // The server has answered with NoExpose, or with a GraphicsExpose for each part that it lacked.
  XEvent answer;
  while (XCheckTypedWindowEvent(target_->display, target_->window, GraphicsExpose, &answer)) {
  }
  return XCheckTypedWindowEvent(target_->display, target_->window, NoExpose, &answer);
}

void WindowPixels::flush() {
  XFlush(target_->display);
}

}
