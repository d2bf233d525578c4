#include "app/keyboard.h"

#include "app/account/session.h"
#include "app/messages/chat_sight.h"
#include "app/navigation.h"
#include "toolkit/context.h"
#include "toolkit/keyboard.h"

namespace app {
namespace {

namespace event = toolkit::event;

struct Keyboard {
  bool waits = false;
  bool leads = false;  // no press of the pointer came since
  uint64_t deeds = 0;  // what was typed, and other views that were opened
  static constexpr auto lives = Lives::Program;
};

struct Follow {
  Keyboard& keyboard;

  void operator()(const event::PointerPress& press) const {
    turn_if(press.pressed);
    keyboard.leads = false;
  }
  void operator()(const event::Activate&) const {
    turn_if(true);
    keyboard.leads = true;
  }
  void operator()(const event::WindowFocus& focus) const { turn_if(focus.focused); }
  void operator()(const event::KeyPress& key) const {
    turn_if(key.pressed && key.key == toolkit::Key::Tab);
    keyboard.leads |= key.pressed;
  }
  void operator()(const event::Text&) const { ++keyboard.deeds; }
  void operator()(const event::ImePreedit&) const { ++keyboard.deeds; }
  void operator()(const event::Paste&) const { ++keyboard.deeds; }
  void operator()(const auto&) const {}

  // The user has turned to something that they see now.
  void turn_if(bool does) const {
    if (does) keyboard.waits = false;
  }
};

}

void hold_keys(App& app) {
  app.state<Keyboard>().waits = true;
  keep_focus_from_returning(app.ctx());
}

void turn_to_view(App& app) {
  auto& keyboard = app.state<Keyboard>();
  keyboard.waits = false;
  ++keyboard.deeds;
  keep_focus_from_returning(app.ctx());
}

bool keys_wait(App& app) {
  return app.state<Keyboard>().waits;
}

void take_words(App& app, toolkit::Id field, const toolkit::Rect& part) {
  if (!keys_wait(app)) toolkit::take_words(app.ctx(), field, part);
}

bool leads_by_keys(App& app) {
  return app.state<Keyboard>().leads;
}

Moment now(App& app) {
  return {app.state<Keyboard>().deeds, chat_in_sight(app)};
}

bool has_waited_since(App& app, Moment moment) {
  return app.state<Keyboard>().deeds == moment.deeds && chat_in_sight(app) == moment.chat && !is_view_covered(app);
}

void follow_user(App& app, toolkit::Context& ctx) {
  auto& keyboard = app.state<Keyboard>();
  const bool waited = keyboard.waits;
  for (const toolkit::Event& each : ctx.input().events) std::visit(Follow{keyboard}, each);
  // That Tab leads to the view's message box, or the first field of the login, not past it.
  const bool has_field = place(app).channel || !app.state<Session>().wanted;
  if (waited && !keyboard.waits && has_field && !ctx.focused()) ctx.input().consume(toolkit::Key::Tab);
}

}
