#pragma once

#include <initializer_list>
#include <memory>
#include <span>

#include "app/app.h"
#include "base/text/search_text.h"
#include "base/type_key.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

// What a page of a settings window is, and what it can ask of the window around it.
namespace ui::settings_frame {

// A part of a long page. The window draws its heading, lists it in the sidebar and scrolls to it.
struct Section {
  const char* heading;
  void (*draw)(App&, Ui&);
  std::initializer_list<const char*> keywords{};  // the captions of its rows, for the search
};

struct Page {
  const char* key = "";  // the name that wishes use for it: "BANS"
  const char* title = "";
  const char* icon = "";
  bool (*is_allowed)(const store::Store&, Snowflake target) = nullptr;            // null: always
  const char* (*sidebar_title)(const store::Store&, Snowflake target) = nullptr;  // if it isn't always `title`

  void (*draw)(App&, Ui&) = nullptr;
  std::span<const Section> sections{};  // below what `draw` draws
  void (*run)(App&) = nullptr;          // instead of both: a red entry that does something at once, such as "Log Out"

  // Whether a form with buttons of its own contains something unsaved. If so, the user is asked before they leave. Read
  // only the page's state here: the page can't be drawn if its data is missing or its user lacks the right.
  bool (*is_unsaved)(App&) = nullptr;

  void (*reselected)(App&) = nullptr;  // its entry was clicked again: go back from an editor to the list
  void (*left)(App&) = nullptr;        // the user went to another page or closed the window

  bool (*holds)(const text::SearchText&) = nullptr;  // whether the search finds it, if its rows aren't in sections
};

// A line of a window's table: a page, or the title of the group of pages that follows it.
struct Entry {
  constexpr Entry(const Page& page) : page(&page) {}
  constexpr Entry(const char* group) : group(group) {}

  const Page* page = nullptr;
  const char* group = "";
};

Snowflake target(App&);  // the guild or channel whose settings are shown

// What a page remembers: one value of each type. It is created when it is first asked for, and dropped when the window
// closes.
template <class State> State& state(App&);

// Call `leave` before something else replaces what is being edited: another page, another role, a reload. `then` runs
// at the end of this pass, but not while there are unsaved changes: their bar shakes instead. A save on its way doesn't
// hold the user up, however long its answer takes.
void leave(App&, app::Action then);

void go_to(App&, std::string_view page_key);
void ask_to_close(App&);

void scroll_to_top(App&);

void forbidden_notice(Ui&);  // shown if the user lacks the right to see a page

std::shared_ptr<void>& state_slot(App&, const char* type);

template <class State> State& state(App& app) {
  std::shared_ptr<void>& slot = state_slot(app, &base::type_key<State>);
  if (!slot) slot = std::make_shared<State>();
  return *static_cast<State*>(slot.get());
}

}
