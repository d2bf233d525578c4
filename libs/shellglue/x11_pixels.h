#pragma once

#include <cstdint>
#include <memory>

struct SDL_Window;

namespace shellglue::x11 {

// Writes pixels straight into a window, through memory that it shares with a server on this machine.
class WindowPixels {
 public:
  static std::unique_ptr<WindowPixels> of(SDL_Window*);  // null: no X11 window, or no 32-bit pixels in BGRA order
  ~WindowPixels();

  static constexpr size_t MOST = 60'000;  // pixels at once: fits one X11 request and the processor's cache
  uint32_t* room();                       // memory for that many pixels, which the next put() shows
  void put(int left, int top, int width, int height);
  // Fills a rectangle with the pixels that were dx, dy before it. False: some of them were covered, so use put().
  bool move(int left, int top, int width, int height, int dx, int dy);
  void flush();

  struct Target;
  explicit WindowPixels(std::unique_ptr<Target>);

 private:
  std::unique_ptr<Target> target_;
};

}
