#include "platform/capture/testing/x11_desktop.h"

#include <fmt/format.h>

namespace capture::testing {
namespace {

void await(const x11::Connection& x) {
  x.ask(xcb_get_input_focus, xcb_get_input_focus_reply);
}

}

X11Desktop::X11Desktop(Size size)
    : server_(fmt::format("-screen 0 {}x{}x24 -br", size.width, size.height)), x_(x11::Connection::open().value()) {
  move_pointer(size.width - 1, size.height - 1);
}

uint32_t X11Desktop::open_window(const std::string& title, const x11::Area& area, uint32_t rgb) {
  const xcb_window_t window = xcb_generate_id(x_);
  xcb_create_window(x_, XCB_COPY_FROM_PARENT, window, x_.root(), area.x, area.y, area.size.width, area.size.height,
                    /* border */ 2, XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, XCB_CW_BACK_PIXEL, &rgb);
  xcb_change_property(x_, XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, title.size(),
                      title.data());
  set_mapped(window, true);
  return window;
}

void X11Desktop::paint(uint32_t window, uint32_t rgb) {
  xcb_change_window_attributes(x_, window, XCB_CW_BACK_PIXEL, &rgb);
  xcb_clear_area(x_, false, window, 0, 0, 0, 0);
  await(x_);
}

void X11Desktop::stop_painting(uint32_t window) {
  const uint32_t none = XCB_BACK_PIXMAP_NONE;
  xcb_change_window_attributes(x_, window, XCB_CW_BACK_PIXMAP, &none);
  await(x_);
}

void X11Desktop::write(uint32_t window, int x, int y, const std::string& line) {
  const xcb_gcontext_t pen = xcb_generate_id(x_);
  const uint32_t colours[]{0, 0xFFFFFF};
  xcb_create_gc(x_, pen, window, XCB_GC_FOREGROUND | XCB_GC_BACKGROUND, colours);
  xcb_image_text_8(x_, line.size(), window, pen, x, y, line.data());
  xcb_free_gc(x_, pen);
  await(x_);
}

void X11Desktop::resize(uint32_t window, Size size) {
  const uint32_t values[]{size.width, size.height};
  xcb_configure_window(x_, window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, values);
  await(x_);
}

void X11Desktop::set_mapped(uint32_t window, bool is_mapped) {
  (is_mapped ? xcb_map_window : xcb_unmap_window)(x_, window);
  await(x_);
}

void X11Desktop::destroy(uint32_t window) {
  xcb_destroy_window(x_, window);
  await(x_);
}

void X11Desktop::move_pointer(int x, int y) {
  xcb_warp_pointer(x_, XCB_NONE, x_.root(), 0, 0, 0, 0, x, y);
  await(x_);
}

void X11Desktop::switch_to(uint32_t window) {
  x_.ask(xcb_grab_keyboard, xcb_grab_keyboard_reply, false, x_.root(), XCB_CURRENT_TIME, XCB_GRAB_MODE_ASYNC,
         XCB_GRAB_MODE_ASYNC);
  xcb_ungrab_keyboard(x_, XCB_CURRENT_TIME);
  xcb_set_input_focus(x_, XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
  await(x_);
}

}
