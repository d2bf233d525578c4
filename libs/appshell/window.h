#pragma once

#include <memory>

#include "appshell/shell.h"
#include "base/result.h"

struct SDL_Window;

namespace appshell {

// A window that is not shown yet, and its OpenGL context, which is current on the thread that opened it.
class Window {
 public:
  static void prepare(const WindowOptions&);  // writes to the environment, so call it before other threads run
  static base::Result<std::unique_ptr<Window>> open(const WindowOptions&, float scale);
  ~Window();
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;

  // These two hand the OpenGL context over to another thread.
  void leave_thread() const;
  base::Result<void> enter_thread() const;

  SDL_Window* handle() const { return window_; }
  drawcore::PixelSize pixels() const;
  std::chrono::nanoseconds frame_interval() const;  // of the screen that shows the window
  void swap() const;

 private:
  Window() = default;
  static base::Result<std::unique_ptr<Window>> try_open(const WindowOptions&, float scale);
  bool create_context();

  bool paced_ = true;
  SDL_Window* window_ = nullptr;
  void* context_ = nullptr;
};

}
