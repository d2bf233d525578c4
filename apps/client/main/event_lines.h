#pragma once

#include <utility>

#include "main/event_handlers.h"

// Templates for the lines of the event table.
namespace client {

// The event's type is read from the handler's signature.
template <auto handler> struct Line;

template <class Event, void (*handler)(app::App&, Event&&)> struct Line<handler> {
  static void run(app::App& app, const base::Parcel& event) { handler(app, std::move(event.look<Event>())); }
  static constexpr EventHandler value{&base::type_key<Event>, true, run};
};

template <class Event, void (*handler)(app::App&, const Event&)> struct Line<handler> {
  static void run(app::App& app, const base::Parcel& event) { handler(app, event.look<Event>()); }
  static constexpr EventHandler value{&base::type_key<Event>, false, run};
};

template <auto handler> constexpr EventHandler on = Line<handler>::value;

}
