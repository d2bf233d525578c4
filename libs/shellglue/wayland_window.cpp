#include "shellglue/wayland_window.h"

#include <cstdint>
#include <string_view>
#include <utility>

#include <SDL.h>
#include <SDL_syswm.h>
#include <wayland-client.h>

namespace shellglue::wayland {
namespace {

// The desktop moves a window only if it gets the serial number of a press. SDL doesn't provide that, so we also listen
// to the pointer ourselves.
struct Follower {
  wl_seat* seat = nullptr;
  wl_pointer* pointer = nullptr;
  uint32_t last_press = 0;
  // The window gets no release at the end of a drag. So SDL would take the next press for the old one and drop it.
  bool press_is_lost = false;
};

std::optional<SDL_SysWMinfo> native(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_WAYLAND) return {};
  return info;
}

void repeat_press() {
  SDL_Event event{};
  event.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_LEFT, .state = SDL_PRESSED, .clicks = 1};
  SDL_GetMouseState(&event.button.x, &event.button.y);
  SDL_PushEvent(&event);
}

void note_button(void* data, wl_pointer*, uint32_t serial, uint32_t, uint32_t button, uint32_t state) {
  constexpr uint32_t LEFT_BUTTON = 0x110;
  auto& follower = *static_cast<Follower*>(data);
  if (state != WL_POINTER_BUTTON_STATE_PRESSED) return;
  follower.last_press = serial;
  if (button == LEFT_BUTTON && std::exchange(follower.press_is_lost, false)) repeat_press();
}

constexpr wl_pointer_listener POINTER_LISTENER{
    .enter = [](void*, wl_pointer*, uint32_t, wl_surface*, wl_fixed_t, wl_fixed_t) {},
    .leave = [](void*, wl_pointer*, uint32_t, wl_surface*) {},
    .motion = [](void*, wl_pointer*, uint32_t, wl_fixed_t, wl_fixed_t) {},
    .button = note_button,
    .axis = [](void*, wl_pointer*, uint32_t, uint32_t, wl_fixed_t) {},
};

// A mouse may be plugged in later.
void take_capabilities(void* data, wl_seat* seat, uint32_t capabilities) {
  auto& follower = *static_cast<Follower*>(data);
  const bool has_pointer = capabilities & WL_SEAT_CAPABILITY_POINTER;
  if (has_pointer == (follower.pointer != nullptr)) return;
  if (!has_pointer) return wl_pointer_destroy(std::exchange(follower.pointer, nullptr));
  follower.pointer = wl_seat_get_pointer(seat);
  wl_pointer_add_listener(follower.pointer, &POINTER_LISTENER, &follower);
}

constexpr wl_seat_listener SEAT_LISTENER{.capabilities = take_capabilities};

constexpr wl_registry_listener REGISTRY_LISTENER{
    .global =
        [](void* data, wl_registry* registry, uint32_t name, const char* interface, uint32_t) {
          auto& follower = *static_cast<Follower*>(data);
          if (follower.seat || std::string_view(interface) != wl_seat_interface.name) return;
          follower.seat = static_cast<wl_seat*>(wl_registry_bind(registry, name, &wl_seat_interface, 1));
          wl_seat_add_listener(follower.seat, &SEAT_LISTENER, &follower);
        },
    .global_remove = [](void*, wl_registry*, uint32_t) {},
};

Follower& follower() {
  static Follower only;
  return only;
}

// Requests of the interface xdg_toplevel, which SDL has already set up.
enum Request : uint32_t { MOVE = 5, RESIZE = 6 };

template <class... Edge> bool hand_over_pointer(SDL_Window* window, Request request, Edge... edge) {
  const auto info = native(window);
  if (!info) return false;
  Follower& pointer = follower();
  auto* const toplevel = reinterpret_cast<wl_proxy*>(info->info.wl.xdg_toplevel);
  const bool is_held = SDL_GetMouseState(nullptr, nullptr) & SDL_BUTTON_LMASK;
  if (!toplevel || !pointer.seat || !is_held) return true;
  wl_proxy_marshal_flags(toplevel, request, nullptr, wl_proxy_get_version(toplevel), 0, pointer.seat,
                         pointer.last_press, edge...);
  pointer.press_is_lost = true;
  return true;
}

}

void follow_pointer(SDL_Window* window) {
  if (const auto info = native(window))
    wl_registry_add_listener(wl_display_get_registry(info->info.wl.display), &REGISTRY_LISTENER, &follower());
}

bool start_move(SDL_Window* window) {
  return hand_over_pointer(window, MOVE);
}

bool start_resize(SDL_Window* window, toolkit::ResizeEdge edge) {
  // In the order of ResizeEdge: north, south, east, west, the corners.
  constexpr uint32_t EDGES[]{1, 2, 8, 4, 9, 10, 5, 6};
  return hand_over_pointer(window, RESIZE, EDGES[size_t(edge)]);
}

}
