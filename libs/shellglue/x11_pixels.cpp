#include "shellglue/x11_pixels.h"

#include <bit>
#include <utility>

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XShm.h>
#include <sys/ipc.h>
#include <sys/shm.h>

namespace shellglue::x11 {
namespace {

constexpr int STRIPS = 8;  // of shared memory: the server reads one while the next is written
constexpr size_t BYTES = STRIPS * WindowPixels::MOST * sizeof(uint32_t);

// A server on another machine, or in another container, can't attach the memory, and reports an error.
bool can_attach(Display* display, XShmSegmentInfo& memory) {
  static bool is_refused;
  is_refused = false;
  XSync(display, False);
  const auto usual = XSetErrorHandler([](Display*, XErrorEvent*) {
    is_refused = true;
    return 0;
  });
  const bool is_asked = XShmAttach(display, &memory);
  XSync(display, False);
  XSetErrorHandler(usual);
  return is_asked && !is_refused;
}

XShmSegmentInfo share_memory(Display* display) {
  XShmSegmentInfo memory{};
  if (!XShmQueryExtension(display)) return memory;
  memory.shmid = shmget(IPC_PRIVATE, BYTES, IPC_CREAT | 0600);
  if (memory.shmid < 0) return memory;
  void* const start = shmat(memory.shmid, nullptr, 0);
  if (start != reinterpret_cast<void*>(-1)) memory.shmaddr = static_cast<char*>(start);
  if (memory.shmaddr && !can_attach(display, memory)) shmdt(std::exchange(memory.shmaddr, nullptr));
  shmctl(memory.shmid, IPC_RMID, nullptr);  // freed once nobody has it attached
  return memory;
}

}

struct WindowPixels::Target {
  Display* display;
  Window window;
  GC pen;
  XImage* image;           // describes the format
  XShmSegmentInfo memory;  // without an address: every pixel goes through the connection
  std::unique_ptr<uint32_t[]> own_memory = nullptr;
  int strip = 0;  // the next strip of the shared memory to be written

  uint32_t* room() {
    if (!memory.shmaddr) return own_memory.get();
    return reinterpret_cast<uint32_t*>(memory.shmaddr) + size_t(strip) * MOST;
  }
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
  auto target = std::make_unique<Target>(Target{display, info.info.x11.window,
                                                XCreateGC(display, info.info.x11.window, 0, nullptr), image,
                                                share_memory(display)});
  if (!target->memory.shmaddr) target->own_memory = std::make_unique_for_overwrite<uint32_t[]>(MOST);
  const bool is_bgra = image->bits_per_pixel == 32 && image->red_mask == 0xFF0000 && image->blue_mask == 0xFF;
  auto pixels = std::make_unique<WindowPixels>(std::move(target));
  return is_bgra ? std::move(pixels) : nullptr;
}

WindowPixels::WindowPixels(std::unique_ptr<Target> target) : target_(std::move(target)) {}

WindowPixels::~WindowPixels() {
  auto& [display, window, pen, image, memory, own_memory, strip] = *target_;
  if (memory.shmaddr) {
    XShmDetach(display, &memory);
    shmdt(memory.shmaddr);
  }
  image->data = image->obdata = nullptr;  // so that XDestroyImage doesn't free them
  XDestroyImage(image);
  XFreeGC(display, pen);
}

uint32_t* WindowPixels::room() {
  const bool is_used_again = target_->memory.shmaddr && target_->strip == 0;
  if (is_used_again) XSync(target_->display, False);  // the server has read all of it
  return target_->room();
}

void WindowPixels::put(int left, int top, int width, int height) {
  Target& target = *target_;
  XImage& image = *target.image;
  image.data = reinterpret_cast<char*>(target.room());
  image.width = width;
  image.height = height;
  image.bytes_per_line = width * 4;
  if (!target.memory.shmaddr) {
    XPutImage(target.display, target.window, target.pen, &image, 0, 0, left, top, unsigned(width), unsigned(height));
    return;
  }
  image.obdata = reinterpret_cast<char*>(&target.memory);
  XShmPutImage(target.display, target.window, target.pen, &image, 0, 0, left, top, unsigned(width), unsigned(height),
               False);
  target.strip = (target.strip + 1) % STRIPS;
}

bool WindowPixels::move(int left, int top, int width, int height, int dx, int dy) {
  XCopyArea(target_->display, target_->window, target_->window, target_->pen, left - dx, top - dy, unsigned(width),
            unsigned(height), left, top);
  XSync(target_->display, False);
  // By now the server has answered: with NoExpose, or with a GraphicsExpose for each part that was covered.
  XEvent answer;
  while (XCheckTypedWindowEvent(target_->display, target_->window, GraphicsExpose, &answer)) {
  }
  return XCheckTypedWindowEvent(target_->display, target_->window, NoExpose, &answer);
}

void WindowPixels::flush() {
  XFlush(target_->display);
}

}
