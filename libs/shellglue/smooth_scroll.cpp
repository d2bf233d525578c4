/*
 * Works out how far a wheel turned as X11's raw events enter SDL's queue, while their data still
 * exists. Each generic event leaves an entry in `waiting_` and a mark on the queued event;
 * translate() later finds the mark and takes the front entry. So every event must reach
 * translate() in order, or a turn would be matched with the wrong one.
 */
#include "shellglue/smooth_scroll.h"

#include <SDL.h>
#include <X11/Xlib.h>
#include <X11/extensions/XInput2.h>

#include "shellglue/x11_event.h"

namespace shellglue {

// The data of generic events is gone when SDL hands them out, so this reads them as they arrive.
SmoothScroll::SmoothScroll() {
  SDL_AddEventWatch(watch, this);
}

SmoothScroll::~SmoothScroll() {
  SDL_DelEventWatch(watch, this);
}

int SmoothScroll::watch(void* self, SDL_Event* event) {
  if (!x11_event(*event) || x11_event(*event)->type != GenericEvent) return 0;
  auto& scroll = *static_cast<SmoothScroll*>(self);
  Told& told = scroll.waiting_.emplace_back();
  XGenericEventCookie& cookie = event->syswm.msg->msg.x11.event.xcookie;
  if (cookie.data && cookie.evtype == XI_RawMotion) told.notches = scroll.turned(cookie.data, cookie.display);
  if (cookie.data && cookie.evtype == XI_RawButtonPress)
    told.made_up_press = static_cast<const XIRawEvent*>(cookie.data)->flags & XIPointerEmulated;
  cookie.data = self;  // marks the event in SDL's queue: `waiting_` has an entry for it
  return 0;
}

std::optional<toolkit::Vec2> SmoothScroll::turned(const void* raw_event, void* display) {
  const auto& motion = *static_cast<const XIRawEvent*>(raw_event);
  toolkit::Vec2 sum;
  // X11 packs the values: a valuator has one only if its bit in the mask is set. With bits 0 and 3
  // set, values[1] belongs to valuator 3, so `value` moves on just for set bits.
  const double* value = motion.valuators.values;
  for (int valuator = 0; valuator < motion.valuators.mask_len * 8; ++valuator) {
    if (!XIMaskIsSet(motion.valuators.mask, valuator)) continue;
    for (const Axis& axis : axes_of(motion.sourceid, display)) {
      if (axis.valuator != valuator) continue;
      const auto notches = float(*value / axis.notch);
      sum += axis.horizontal ? toolkit::Vec2{notches, 0} : toolkit::Vec2{0, -notches};
    }
    ++value;
  }
  return sum == toolkit::Vec2{} ? std::nullopt : std::optional(sum);
}

const std::vector<SmoothScroll::Axis>& SmoothScroll::axes_of(int device, void* display) {
  // An empty list is kept too, so a device without wheels, or one that can't be queried, costs one
  // request and not one per motion.
  const auto [known, fresh] = axes_.try_emplace(device);
  if (!fresh) return known->second;
  int count = 0;
  XIDeviceInfo* info = XIQueryDevice(static_cast<Display*>(display), device, &count);
  for (int i = 0; info && i < info->num_classes; ++i) {
    if (info->classes[i]->type != XIScrollClass) continue;
    const auto* scroll = reinterpret_cast<const XIScrollClassInfo*>(info->classes[i]);
    // turned() divides by the increment.
    if (scroll->increment != 0)
      known->second.push_back({scroll->number, scroll->scroll_type == XIScrollTypeHorizontal, scroll->increment});
  }
  if (info) XIFreeDeviceInfo(info);
  return known->second;
}

std::optional<toolkit::Vec2> SmoothScroll::translate(const SDL_Event& event) {
  const XEvent* native = x11_event(event);
  if (!native || native->type != GenericEvent || native->xcookie.data != this || waiting_.empty()) return {};
  const Told told = waiting_.front();
  waiting_.pop_front();
  // Motions leave the last press's answer as it is, until repeats_last() is asked.
  if (told.made_up_press) is_made_up_ = *told.made_up_press;
  return told.notches;
}

}
