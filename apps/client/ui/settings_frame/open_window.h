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

// The state that the files of this folder share. Pages don't include this file.
namespace ui::settings_frame {

struct Sending {
  discord::http::Method method;
  std::string path, record;
  bool operator==(const Sending&) const = default;
};

// The requests that a login has on their way, also those of windows that have closed since.
struct Sendings {
  std::vector<Sending> all;
};

using States = std::map<const char*, std::shared_ptr<void>>;  // by type

struct OpenWindow {
  const Window* window = nullptr;  // null: closed
  base::Opening opening{};         // closing renews it, too
  Snowflake target{};
  const Page* page = nullptr;  // null: the user isn't allowed to open any
  uint64_t page_visit = 0;     // differs for every opening of a page
  States states{};
  std::set<std::string> loaded{};  // the paths that the page has asked for

  std::string search{};
  bool had_keyboard = false;  // text was being typed in the last pass: Escape drops the focus before anything is drawn
  bool scrolls_to_top = true;
  const Page* page_in_sight = nullptr;  // the page whose row the sidebar has scrolled to
  Id page_row{};                        // of the open page
  size_t section = 0;                   // the section that the sidebar marks
  std::optional<size_t> wanted_section{};
  bool mark_rests = false;  // the mark stays on the section asked for, since the last ones can't reach the top

  std::shared_ptr<AnyDraft> draft{};   // shared, since the answer to its save may come after the user has left its page
  std::optional<double> refused_at{};  // when leaving was last refused
  std::optional<uint64_t> warned_in{};  // the pass in which the user wanted to see the chat, and was last warned
  std::array<Id, 2> bar_buttons{};
  std::array<Id, 2> used{};                      // what last had the keyboard, and what was last clicked
  Id in_use{};                                   // the one of these two that was used last and is on the page
  Id kept_above_bar{};                           // the last control that was moved clear of the unsaved-changes bar
  std::shared_ptr<AnyDraft> draft_being_sent{};  // null: the requests that are sent now save no draft
};

inline constexpr Id UNSAVED_BAR = Id::of("unsaved_bar");

Id window_id(Shape);
bool is_allowed(App&, const Page&, Snowflake target);
bool may_use_page(App&);  // the open one: the user may lose the right while it shows
void select_page(App&, const Page&, std::optional<size_t> section = {});  // not while drawing
void leave_now(App&, const app::Action& then);                            // not while drawing; see leave()
bool has_unsaved(App&);

// Drafts and states that wait until their page is opened again. The user left the page while a draft was being saved,
// or the page went with its server, its channel or the account. For a server or channel everything that the pages
// remember waits, including their forms. For the user's own settings only a draft waits, since passwords are typed
// there.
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

void put_draft_away(App&);  // called when its page is left; an unsaved draft, or one that is being saved, waits
void note_save_answered(App&, const std::shared_ptr<AnyDraft>&, const base::Error*);

void draw_sidebar(App&, Ui&);
void draw_unsaved_bar(App&, Ui&, const Rect&);
void keep_above_bar(App&, Ui& page, const Rect& bar);  // call it after the page's controls

}
