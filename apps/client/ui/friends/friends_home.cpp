#include "ui/friends/friends_home.h"

#include <algorithm>
#include <string>
#include <vector>

#include "app/account/session.h"
#include "base/files.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "local/data_folders.h"
#include "store/presences.h"
#include "store/relationships.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/alphabet.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "toolkit/rows.h"
#include "ui/friends/active_now.h"
#include "ui/friends/add_friend.h"
#include "ui/friends/friend_row.h"
#include "ui/friends/names.h"
#include "ui/friends/page_header.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/focus_at_end.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::friends {
namespace {

enum class List : uint8_t { Online, All, Pending, Blocked, AddFriend };

struct Page {
  List list = List::Online;
  std::vector<Person> people;
  std::optional<std::tuple<List, std::string, uint32_t, uint32_t, uint32_t>> listed_for;  // with the store's revisions
  std::optional<bool> shows_notice;                                                       // none: not looked up yet
};

// The search is forgotten when the page is left, so that it hides nobody on the next visit.
struct Search {
  std::string words;
  static constexpr auto lives = app::Lives::Channel;
};

struct ListTexts {
  const char *header, *empty;
};
constexpr ListTexts TEXTS[] = {
    {"Online — {n}", "No one's around right now."},
    {"All friends — {n}", "No friends here yet. Invite someone to your server!"},
    {"Received — {n}", "There are no pending friend requests."},
    {"Blocked — {n}", "You haven't blocked anyone."},
};

bool belongs(const store::Store& store, List list, const Relationship& relationship) {
  switch (list) {
  case List::Online:
    return relationship.type == RelationshipType::Friend && store::user_status(store, relationship.id) != "offline";
  case List::All:
    return relationship.type == RelationshipType::Friend;
  case List::Pending:
    return relationship.type == RelationshipType::Incoming || relationship.type == RelationshipType::Outgoing;
  case List::Blocked:
    return relationship.type == RelationshipType::Blocked;
  case List::AddFriend:
    break;
  }
  return false;
}

// Lists people by name, and the user's own requests after those of others.
void list_people(const store::Store& store, Page& page, const std::string& search) {
  const store::Revisions& revisions = store->revisions;
  const std::tuple sources{page.list, search, revisions.relationships, revisions.people, revisions.presences};
  if (std::exchange(page.listed_for, sources) == sources) return;
  const text::SearchText query(text::trim(search));
  std::vector<std::tuple<bool, std::string, Person>> found;
  for (const auto& [id, relationship] : store->relationships) {
    if (!belongs(store, page.list, relationship)) continue;
    const std::string name = display_name(store, id);
    if (query.is_in(name) || query.is_in(user_of(store, id).username))
      found.emplace_back(relationship.type == RelationshipType::Outgoing, i18n::place_in_alphabet(name),
                         Person{id, relationship.type});
  }
  std::ranges::sort(found);
  page.people.clear();
  for (const auto& [is_sent, name, person] : found) page.people.push_back(person);
}

void draw_section(Ui& ui, const char* text, size_t count) {
  const Rect rect = ui.allocate({ui.available_width(), 50}).rect;
  ui.painter().text({rect.min.x + 10, rect.center().y}, LEFT_CENTER, i18n::translate_format(text, {{"n", count}}),
                    fonts::plain(14), palette::current().text_normal);
}

void draw_people(App& app, Ui& ui, const std::vector<Person>& rows, List list) {
  const auto received = size_t(std::ranges::count(rows, RelationshipType::Incoming, &Person::relation));
  const Rows one_stop(ui, {.id = Id::of("people", list), .name = i18n::translate("Friends")});
  bool with_line = false;
  for (size_t i = 0; i < rows.size(); ++i) {
    const bool begins_sent = list == List::Pending && i == received;
    if (begins_sent) {
      if (i > 0) ui.space(8);
      draw_section(ui, "Sent — {n}", rows.size() - received);
    } else if (i == 0) {
      draw_section(ui, TEXTS[size_t(list)].header, list == List::Pending ? received : rows.size());
    }
    with_line = !draw_friend_row(app, ui, rows[i], with_line && i > 0 && !begins_sent);
  }
  ui.space(12);
}

Id search_id() {
  return Id::of("friends_search");
}

void draw_search(Ui& ui, std::string& search) {
  const auto& colours = palette::current();
  frames::sunken(Margin::xy(12, 8)).show(ui, [&](Ui& ui) {
    ui.row([&](Ui& ui) {
      ui.spacing().x = 4;
      paint_icon(ui.painter(), ui.allocate({18, 22}).rect.center(), icons::SEARCH, 15, colours.text_muted);
      TextEdit{.text = search,
               .name = i18n::translate("Search"),
               .id = search_id(),
               .width = ui.available_width() - (search.empty() ? 0 : 24),
               .font = fonts::plain(16),
               .hint = std::string(i18n::translate("Search"))}
          .show(ui);
      if (search.empty()) return;
      const Rect cross = ui.allocate({18, 18}).rect;
      if (close_button_at(ui, Rect::around(cross.center(), {18, 18}), Id::of("friends_search_clear"),
                          {.glyph = 12, .name = "Clear"})
              .clicked())
        search.clear();
    });
  });
}

// This file exists if the user has dismissed the notice about blocked people.
std::filesystem::path marker() {
  return data_folders::config() / "blocked-notice-dismissed";
}

bool shows_notice(App& app, Page& page) {
  if (!page.shows_notice) page.shows_notice = app.state<app::Session>().demo || !std::filesystem::exists(marker());
  return *page.shows_notice && page.list != List::Blocked;
}

void dismiss_notice(App& app, Page& page) {
  page.shows_notice = false;
  // If the file can't be written, the notice comes back at the next start.
  if (!app.state<app::Session>().demo) (void)files::replace(marker(), "1");
}

void draw_notice(App& app, Ui& ui, Page& page) {
  const auto& colours = palette::current();
  const Frame box{.inner = Margin::same(14), .corners = CornerRadii::same(4), .fill = colours.bg_secondary};
  constexpr const char* QUESTION = "Looking for accounts you’ve blocked or ignored? ";
  const IconLook cross{.size = {24, 24}, .glyph = 13, .tooltip = "Dismiss", .fill = NO_FILL};
  constexpr Layout WRAPPING{Direction::LeftToRight, Align::Center, true};
  box.show(ui, [&](Ui& ui) {
    ui.row([&](Ui& ui) {
      ui.spacing() = {10, 4};
      const Vec2 sign = ui.allocate({24, 24}).rect.center();
      ui.painter().circle(sign, 9, colours.interactive_normal);
      ui.painter().text(sign, CENTER, "i", fonts::bold(13), colours.bg_secondary);
      ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
        name_next(ui, i18n::translate(QUESTION));
        if (icon_button(ui, icons::CLOSE, cross).clicked()) dismiss_notice(app, page);
        ui.with_layout(WRAPPING, [&](Ui& ui) {
          ui.spacing().x = 0;
          label(ui, QUESTION, fonts::bold(14), colours.header_primary);
          if (inline_link(ui, "Go to settings", fonts::bold(14), colours.text_link).clicked())
            page.list = List::Blocked;
        });
      });
    });
  });
  ui.space(20);
}

void draw_list(App& app, Ui& ui, Page& page) {
  ui.spacing() = {};
  if (shows_notice(app, page)) draw_notice(app, ui, page);
  take_words(app.ctx(), search_id());
  std::string& search = app.state<Search>().words;
  draw_search(ui, search);
  ui.space(8);
  list_people(app.store(), page, search);
  if (!app.store()->me) return void(ui.centered_column([](Ui& ui) { ui.spinner(); }));  // the account still loads
  if (page.people.empty())
    return draw_empty_page(ui, text::trim(search).empty() ? TEXTS[size_t(page.list)].empty
                                                          : "No one found with that name.");
  ScrollArea{.id = Id::of("friends_list"), .shrink_y = false}.show(ui, [&](Ui& ui) {
    ui.spacing() = {};
    draw_people(app, ui, page.people, page.list);
  });
}

void draw_header(App& app, Ui& ui, Page& page) {
  const uint32_t incoming = store::count_relationships(app.store(), RelationshipType::Incoming);
  constexpr List LISTS[] = {List::Online, List::All, List::Pending, List::AddFriend};
  const Tab tabs[] = {{.label = "Friends Online", .selected = page.list == List::Online},
                      {.label = "All Friends", .selected = page.list == List::All},
                      {.label = "Pending", .selected = page.list == List::Pending, .count = incoming},
                      {.label = "Add Friend", .selected = page.list == List::AddFriend, .stands_out = true}};
  if (const auto clicked = draw_page_header(ui, icons::PEOPLE, "Friends", tabs)) page.list = LISTS[*clicked];
}

}

void draw_friends_home(App& app, Ui& ui) {
  constexpr float ENOUGH_FOR_BOTH = 900, ACTIVE_NOW = 360;
  auto& page = app.state<Page>();
  const Colour ground = panel_fill(palette::current(), palette::current().bg_primary);
  const bool has_column = ui.available_width() >= ENOUGH_FOR_BOTH;
  draw_header(app, ui, page);
  if (has_column) {
    const Panel column{.side = Panel::Right,
                       .id = Id::of("active_now"),
                       .size = ACTIVE_NOW,
                       .line = false,
                       .frame = Frame{.inner = {16, 16, 20, 0}, .fill = ground}};
    column.show(ui, [&](Ui& ui) { draw_active_now(app, ui); });
  }
  const bool adds = page.list == List::AddFriend;
  const Margin margin = adds ? Margin::xy(30, 20) : Margin{.left = 20, .right = 20, .top = 16};
  CentralPanel{.frame = Frame{.inner = margin, .fill = ground}}.show(
      ui, [&](Ui& ui) { adds ? draw_add_friend(app, ui) : draw_list(app, ui, page); });
}

void focus_search(App& app) {
  if (app.state<Page>().list != List::AddFriend) focus_to_replace(app.ctx(), search_id(), app.state<Search>().words);
}

}
