#pragma once

#include <span>

#include "app/app.h"
#include "base/parcel.h"

namespace client {

// A handler takes its event (Event&&). Where several handle the same event, they only look at it (const Event&).
struct EventHandler {
  const void* event;  // base::type_key of its type
  bool takes;
  void (*run)(app::App&, const base::Parcel&);
};

std::span<const EventHandler> event_handlers();

void handle_event(app::App&, const base::Parcel& event);

void handle_events(app::App&, toolkit::Context&);  // all that the network thread has sent since the last frame

}
