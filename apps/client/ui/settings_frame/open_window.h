#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/opening.h"
#include "base/result.h"
#include "discord/api/method.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/window.h"

// The state that the files of this room share. Pages don't include it.
namespace ui::settings_frame {

struct Sending {
  discord::http::Method method;
  std::string path, record;
  bool operator==(const Sending&) const = default;
};

// What a login has on its way, also from windows that have closed since.
struct Sendings {
  std::vector<Sending> all;
};

using States = std::map<const char*, std::shared_ptr<void>>;  // by type

struct OpenWindow {
  const Window* window = nullptr;  // null: closed
  base::Opening opening{};         // closing renews it, too
  Snowflake target{};
  const Page* page = nullptr;  // null: the user may open none
  uint64_t page_visit = 0;     // differs for every opening of a page
  States states{};
  std::set<std::string> loaded{};  // the paths that the page has asked for

  std::string search{};
  bool had_keyboard = false;  // in the last pass; Escape has dropped the focus before anything is drawn
  bool scrolls_to_top = true;
  const Page* page_in_sight = nullptr;  // the last one whose row the sidebar has scrolled to
  Id page_row{};                        // of the open page
  size_t section = 0;                   // the one that the sidebar marks
  std::optional<size_t> wanted_section{};
  bool mark_rests = false;  // on a section that was asked for, since the last ones can't reach the top

  std::shared_ptr<AnyDraft> draft{};    // shared, since the answer to its save may come after its page was left
  std::optional<double> refused_at{};   // when leaving was last refused
  std::optional<uint64_t> warned_in{};  // the pass of the user's wish to see the chat that was refused last
  std::array<Id, 2> bar_buttons{};
  std::array<Id, 2> used{};                      // what had the keyboard last, and what was clicked last
  Id in_use{};                                   // the later of the two that is on the page
  Id kept_above_bar{};                           // the last control that was kept clear of the unsaved-changes bar
  std::shared_ptr<AnyDraft> draft_being_sent{};  // null: what is sent now saves none
};

inline constexpr Id UNSAVED_BAR = Id::of("unsaved_bar");

Id window_id(Shape);
bool is_allowed(App&, const Page&, Snowflake target);
bool may_use_page(App&);                                                  // the open one: rights may go while it shows
void select_page(App&, const Page&, std::optional<size_t> section = {});  // not while drawing
void leave_now(App&, const app::Action& then);                            // the same; see leave()
bool has_unsaved(App&);

// Drafts and states that wait for their page to be opened again: it was left while a draft was being saved, or went
// with its server, its channel or the account. All that the pages of a server or channel remember waits, and so does
// each of their forms. Passwords are typed in the user's own settings alone, of which only a draft waits.
struct WaitingPages {
  struct Waiting {
    const Window* window;
    Snowflake target;
    const Page* page;
    std::shared_ptr<AnyDraft> draft;  // null: none
    States states{};
    bool is_of(const OpenWindow& open) const {
      return window == open.window && target == open.target && page == open.page;
    }
  };
  std::vector<Waiting> all{};
};

void put_draft_away(App&);  // its page is left; what is unsaved or on its way waits
void note_save_answered(App&, const std::shared_ptr<AnyDraft>&, const base::Error*);

void draw_sidebar(App&, Ui&);
void draw_unsaved_bar(App&, Ui&, const Rect&);
void keep_above_bar(App&, Ui& page, const Rect& bar);  // after the page's controls

}
