#pragma once

#include <cstdint>
#include <memory>
#include <span>

struct SDL_Window;

namespace shellglue::x11 {

// Writes pixels straight into a window.
class WindowPixels {
 public:
  static std::unique_ptr<WindowPixels> of(SDL_Window*);  // null: no X11 window, or not of 32-bit pixels in BGRA order
  ~WindowPixels();

  void put(int left, int top, int width, std::span<const uint32_t> bgra);  // whole rows
  // Fills a rectangle with what stood dx, dy before it. False: some of that was covered, so it has to be put.
  bool move(int left, int top, int width, int height, int dx, int dy);
  void flush();

  struct Target;
  explicit WindowPixels(std::unique_ptr<Target>);

 private:
  std::unique_ptr<Target> target_;
};

}
