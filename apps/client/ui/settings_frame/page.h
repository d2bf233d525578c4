#pragma once

#include <initializer_list>
#include <memory>
#include <span>

#include "app/app.h"
#include "base/text/sought.h"
#include "base/type_key.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

// What a page of a settings window is, and what it may ask of the window around it.
namespace ui::settings_frame {

// A part of a long page. The window draws its heading, lists it in the sidebar and scrolls to it.
struct Section {
  const char* heading;
  void (*draw)(App&, Ui&);
  std::initializer_list<const char*> keywords{};  // the captions of its rows, for the search
};

struct Page {
  const char* key = "";  // by which wishes name it: "BANS"
  const char* title = "";
  const char* icon = "";
  bool (*is_allowed)(const store::Store&, Snowflake target) = nullptr;            // null: always
  const char* (*sidebar_title)(const store::Store&, Snowflake target) = nullptr;  // where it varies

  void (*draw)(App&, Ui&) = nullptr;
  std::span<const Section> sections{};  // below what `draw` draws
  void (*run)(App&) = nullptr;          // in place of both: a red entry that acts, such as "Log Out"

  // Whether a form with buttons of its own holds something that isn't saved: whoever leaves is then asked first. It
  // reads the page's state alone, since the page can't be drawn while its user lacks the right, or its data.
  bool (*is_unsaved)(App&) = nullptr;

  void (*reselected)(App&) = nullptr;  // its entry was clicked again: back from an editor to its list
  void (*left)(App&) = nullptr;        // for another page, or by closing

  bool (*holds)(const text::Sought&) = nullptr;  // for the search, where rows have no section
};

// A line of a window's table: a page, or the title of the group of pages that follows it.
struct Entry {
  constexpr Entry(const Page& page) : page(&page) {}
  constexpr Entry(const char* group) : group(group) {}

  const Page* page = nullptr;
  const char* group = "";
};

Snowflake target(App&);  // the guild or channel whose settings show

// What a page remembers: the one value of that type, made when first asked for and dropped when the window closes.
template <class State> State& state(App&);

// Whatever shows something else in the place of what is edited calls `leave`: another page, another role, a reload.
// `then` runs at the end of this pass, or never while there are unsaved changes, whose bar shakes. A save on its way
// keeps nobody, however long its answer takes.
void leave(App&, app::Action then);

void go_to(App&, std::string_view page_key);
void ask_to_close(App&);

void scroll_to_top(App&);

void forbidden_notice(Ui&);  // in place of what the user lacks the right for

std::shared_ptr<void>& state_slot(App&, const char* type);

template <class State> State& state(App& app) {
  std::shared_ptr<void>& slot = state_slot(app, &base::type_key<State>);
  if (!slot) slot = std::make_shared<State>();
  return *static_cast<State*>(slot.get());
}

}
