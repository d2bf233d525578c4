// The loops over the tables of events, dispatches and frame steps. The tables' own files merge by union and hold
// nothing else.
#include <algorithm>

#include "app/account/session.h"
#include "app/events/session_events.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "main/changed_pages.h"
#include "main/dispatch_handlers.h"
#include "main/event_handlers.h"
#include "main/frame_steps.h"

namespace client {
namespace {

using store::AsOf;

struct Run {
  app::App& app;
  std::string_view name;
  json::Reader data;
  AsOf as_of;

  void operator()(void (*handler)(app::App&, json::Reader&)) { handler(app, data); }
  void operator()(void (*handler)(app::App&, json::Reader&, AsOf)) { handler(app, data, as_of); }
  void operator()(void (*change)(store::Store&, json::Reader&, AsOf)) { change(app.store(), data, as_of); }
  void operator()(void (*change)(store::Store&, std::string_view, json::Reader&, AsOf)) {
    change(app.store(), name, data, as_of);
  }
};

}

void handle_event(app::App& app, const base::Parcel& event) {
  for (const EventHandler& handler : event_handlers()) {
    if (handler.event == event.key()) handler.run(app, event);
  }
}

void handle_events(app::App& app, toolkit::Context&) {
  // The session is looked up each time, since an event may have started another one.
  while (const auto event = app.link().take(app.state<app::Session>().number)) handle_event(app, *event);
}

void handle_gateway(app::App& app, backend::events::Gateway&& event) {
  auto* dispatch = std::get_if<discord::gateway::Dispatch>(&event.report);
  if (!dispatch) return app::connection_changed(app, event.report);
  reload_changed_pages(app, *dispatch);
  const auto handlers = dispatch_handlers();
  const auto handler = std::ranges::find(handlers, dispatch->name, &DispatchHandler::name);
  if (handler == handlers.end()) return;  // the service sends many dispatches that this client doesn't need
  const auto run = [&app, handler, data = std::move(dispatch->data)](AsOf as_of) {
    std::visit(Run{app, handler->name, json::lenient(data), as_of}, handler->run);
  };
  if (handler->tells_state)
    store::hear(app.store(), run);
  else
    run(AsOf::now());
}

void run_frame(app::App& app, toolkit::Context& ctx) {
  for (const FrameStep step : frame_steps()) step(app, ctx);
}

}
