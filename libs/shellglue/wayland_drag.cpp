/*
 * Listens to Wayland's drags beside SDL and turns a dropped list of addresses into SDL's drop
 * events. The registry yields a seat and a manager, and these the data device, whose callbacks
 * keep the offer under the pointer in the shared Drags. At the drop, a thread reads the addresses
 * from a pipe, stores them in `dropped` and pushes an SDL_USEREVENT. At that event the main loop
 * has to call bring_dropped(), which takes the text and pushes the files, words and completion.
 */
#include "shellglue/wayland_drag.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>

#include <SDL.h>
#include <SDL_syswm.h>
#include <fcntl.h>
#include <poll.h>
#include <pthread.h>
#include <unistd.h>
#include <wayland-client.h>

#include "base/text/encodings.h"
#include "base/text/strings.h"
#include "shellglue/words_in_drop.h"

namespace shellglue::wayland {
namespace {

constexpr char ADDRESSES[] = "text/uri-list";

struct Drags {
  wl_display* display = nullptr;
  wl_seat* seat = nullptr;
  wl_data_device_manager* manager = nullptr;
  wl_data_device* device = nullptr;

  bool has_addresses = false;     // about the last offer
  // Owned from `enter` until `leave` or `drop`, which destroy it and set this to null again.
  wl_data_offer* over = nullptr;  // addresses that are dragged over the window
  bool sdl_brings_files = false;  // some desktops send them only to one of two listeners

  std::mutex mutex;  // for `dropped`, which a thread reads
  std::optional<std::string> dropped;
};

Drags& drags() {
  static Drags& only = *new Drags;  // never destroyed, since threads may run to the very end
  return only;
}

void forget(wl_data_offer* offer) {
  if (offer) wl_data_offer_destroy(offer);
}

// Has limits, since the other program may be slow or never end.
std::string read_all(int pipe) {
  // Checked before each read, so the result can be up to 4095 bytes longer.
  constexpr size_t MOST = 1 << 20;
  // For each wait, not for the whole: a program that keeps sending a little is cut off only by
  // MOST.
  constexpr int PATIENCE = 10'000;  // milliseconds
  std::string all;
  char bytes[4096];
  pollfd ready{.fd = pipe, .events = POLLIN};
  while (all.size() < MOST && poll(&ready, 1, PATIENCE) > 0) {
    const ssize_t count = read(pipe, bytes, sizeof bytes);
    if (count <= 0) break;
    all.append(bytes, size_t(count));
  }
  close(pipe);
  return all;
}

void let_go() {
  int ends[2];
  if (!drags().over || pipe2(ends, O_CLOEXEC) != 0) return;
  wl_data_offer_receive(drags().over, ADDRESSES, ends[1]);
  wl_display_flush(drags().display);
  // Our own copy of the writing end has to go, otherwise read_all() would wait for more after the
  // other program has closed its end.
  close(ends[1]);
  std::thread([pipe = ends[0]] {
    pthread_setname_np(pthread_self(), "talverno-drop");
    std::string read = read_all(pipe);
    {
      const std::lock_guard lock(drags().mutex);
      drags().dropped = std::move(read);
    }
    SDL_Event event{.type = SDL_USEREVENT};
    SDL_PushEvent(&event);
  }).detach();
}

constexpr wl_data_offer_listener OFFER_LISTENER{
    .offer = [](void*, wl_data_offer*,
                const char* format) { drags().has_addresses |= format == std::string_view(ADDRESSES); },
    .source_actions = [](void*, wl_data_offer*, uint32_t) {},
    .action = [](void*, wl_data_offer*, uint32_t) {},
};

// Drags and the clipboard arrive in the same way. SDL handles the clipboard, so this only listens to drags.
constexpr wl_data_device_listener DEVICE_LISTENER{
    .data_offer =
        [](void*, wl_data_device*, wl_data_offer* offer) {
          // A new offer names its formats one by one before the drag enters, so the answer for the
          // one before must not linger.
          drags().has_addresses = false;
          wl_data_offer_add_listener(offer, &OFFER_LISTENER, nullptr);
        },
    .enter =
        [](void*, wl_data_device*, uint32_t serial, wl_surface*, wl_fixed_t, wl_fixed_t, wl_data_offer* offer) {
          drags().sdl_brings_files = false;
          if (!offer || !drags().has_addresses) return forget(offer);
          drags().over = offer;
          wl_data_offer_accept(offer, serial, ADDRESSES);
        },
    .leave = [](void*, wl_data_device*) { forget(std::exchange(drags().over, nullptr)); },
    .motion = [](void*, wl_data_device*, uint32_t, wl_fixed_t, wl_fixed_t) {},
    .drop =
        [](void*, wl_data_device*) {
          // Has to come first, as it asks the offer for its data.
          let_go();
          forget(std::exchange(drags().over, nullptr));
        },
    .selection = [](void*, wl_data_device*, wl_data_offer* offer) { forget(offer); },
};

constexpr wl_registry_listener REGISTRY_LISTENER{
    .global =
        [](void*, wl_registry* registry, uint32_t name, const char* interface, uint32_t) {
          Drags& all = drags();
          // Takes the first global of each kind, at version 1. Offers then have that version too,
          // which knows no request to finish a drop: destroying the offer is enough.
          const auto bind = [&](auto*& to, const wl_interface& wanted) {
            if (!to && interface == std::string_view(wanted.name))
              to = static_cast<std::remove_reference_t<decltype(to)>>(wl_registry_bind(registry, name, &wanted, 1));
          };
          bind(all.seat, wl_seat_interface);
          bind(all.manager, wl_data_device_manager_interface);
          // The globals come in no fixed order, so the device is made at whichever of the two
          // arrives last, and only once.
          if (all.device || !all.seat || !all.manager) return;
          all.device = wl_data_device_manager_get_data_device(all.manager, all.seat);
          wl_data_device_add_listener(all.device, &DEVICE_LISTENER, nullptr);
        },
    .global_remove = [](void*, wl_registry*, uint32_t) {},
};

int note_files(void*, SDL_Event* event) {
  if (event->type == SDL_DROPFILE) drags().sdl_brings_files = true;
  return 0;
}

void push(SDL_EventType type, const std::string& content = {}) {
  SDL_Event event{};
  // A copy from SDL's allocator, since whoever receives a drop event frees its text with SDL_free.
  event.drop = {.type = type, .file = content.empty() ? nullptr : SDL_strdup(content.c_str())};
  SDL_PushEvent(&event);
}

}

void follow_drags(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_WAYLAND) return;
  drags().display = info.info.wl.display;
  wl_registry_add_listener(wl_display_get_registry(info.info.wl.display), &REGISTRY_LISTENER, nullptr);
  SDL_AddEventWatch(note_files, nullptr);
}

void bring_dropped() {
  Drags& all = drags();
  // Held just long enough to take the text. Emptying `dropped` keeps later user events from
  // bringing the same drop again.
  std::unique_lock lock(all.mutex);
  const auto dropped = std::exchange(all.dropped, {});
  lock.unlock();
  if (!dropped) return;
  constexpr std::string_view SCHEME = "file://";
  const bool lacks_files = !all.sdl_brings_files;  // read it now, since the events pushed below look like SDL's
  for (const std::string_view line : text::split(*dropped, '\n')) {
    if (!lacks_files || !line.starts_with(SCHEME)) continue;
    const size_t path = std::min(line.find('/', SCHEME.size()), line.size());  // after the name of this machine
    push(SDL_DROPFILE, text::percent_decode(line.substr(path, line.find('\r') - path)));
  }
  if (const std::string words = words_in_drop(*dropped, true); !words.empty()) push(SDL_DROPTEXT, words);
  // Comes last, and also when the drop held nothing usable.
  push(SDL_DROPCOMPLETE);
}

}
