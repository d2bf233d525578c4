#include "app/keyboard.h"

#include "app/messages/chat_sight.h"
#include "toolkit/context.h"
#include "toolkit/keyboard.h"

namespace app {
namespace {

namespace event = toolkit::event;

struct Keyboard {
  bool leads = false;    // the last press was a key's, not the pointer's
  uint64_t actions = 0;  // counts what was typed, and other views that were opened
  static constexpr auto lives = Lives::Program;
};

struct Follow {
  Keyboard& keyboard;

  void operator()(const event::PointerPress&) const { keyboard.leads = false; }
  void operator()(const event::Activate&) const { keyboard.leads = true; }
  void operator()(const event::KeyPress& key) const { keyboard.leads |= key.pressed; }
  void operator()(const event::Text&) const { ++keyboard.actions; }
  void operator()(const event::ImePreedit&) const { ++keyboard.actions; }
  void operator()(const event::Paste&) const { ++keyboard.actions; }
  void operator()(const auto&) const {}
};

}

void turn_to_view(App& app) {
  ++app.state<Keyboard>().actions;
  keep_focus_from_returning(app.ctx());
}

bool leads_by_keys(App& app) {
  return app.state<Keyboard>().leads;
}

Moment now(App& app) {
  return {app.state<Keyboard>().actions, chat_in_sight(app)};
}

bool has_waited_since(App& app, Moment moment) {
  return app.state<Keyboard>().actions == moment.actions && chat_in_sight(app) == moment.chat && !is_view_covered(app);
}

void follow_user(App& app, toolkit::Context& ctx) {
  for (const toolkit::Event& each : ctx.input().events) std::visit(Follow{app.state<Keyboard>()}, each);
}

}
