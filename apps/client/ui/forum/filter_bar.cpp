#include "ui/forum/filter_bar.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/forum/feed.h"
#include "ui/forum/tags.h"
#include "ui/forum/view_choice.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/label.h"
#include "ui/widgets/menu.h"
#include "ui/widgets/tooltips.h"

namespace ui::forum {
namespace {

constexpr float HEIGHT = 32, GAP = 8;

struct OpenPopout {
  enum Which { None, Sort, Tags } which = None;
  static constexpr auto lives = app::Lives::Channel;

  void toggle(Which clicked) { which = which == clicked ? None : clicked; }
};

struct ViewSection {
  const char *title, *when_off, *when_on;
  bool View::* shown;
  std::optional<bool> prefs::ForumView::* kept;
  bool (*is_offered)(const Channel&);
};
constexpr ViewSection VIEW_SECTIONS[] = {
    {"Sort by", "Recently Active", "Date Posted", &View::by_creation, &prefs::ForumView::by_creation,
     [](const Channel&) { return true; }},
    {"View as", "List", "Gallery", &View::gallery, &prefs::ForumView::gallery,
     [](const Channel& forum) { return forum.type == ChannelType::Forum; }},
    {"Tag Matching", "Match Some", "Match All", &View::match_all, &prefs::ForumView::match_all,
     [](const Channel& forum) { return !forum.available_tags.empty(); }},
};

using MenuItems = std::vector<menu::Item<app::Action>>;

MenuItems section_items(const ViewSection& section, Snowflake forum, bool is_on) {
  const auto draw_title = [&section](Ui& ui) {
    const Rect row = ui.allocate({ui.available_width(), 32}).rect;
    ui.painter().text({row.min.x + 8, row.center().y}, LEFT_CENTER, i18n::translate(section.title), fonts::medium(14),
                      palette::current().text_muted);
  };
  MenuItems items{{.draw = draw_title}};
  for (const bool value : {false, true}) {
    const auto choose = [=, &section](App& app) {
      if (value != is_on) choose_view(app, forum, section.kept, value);
    };
    items.push_back({.label = value ? section.when_on : section.when_off,
                     .action = choose,
                     .mark = menu::Mark::Radio,
                     .on = value == is_on});
  }
  return items;
}

// False: it was closed.
bool show_sort_menu(App& app, Context& ctx, const Channel& forum, const Rect& opener) {
  const View view = view_of(app, forum);
  std::vector<MenuItems> groups;
  for (const ViewSection& section : VIEW_SECTIONS)
    if (section.is_offered(forum)) groups.push_back(section_items(section, forum.id, view.*section.shown));
  groups.push_back({{.label = "Reset to default", .action = [id = forum.id](App& app) { reset_view(app, id); }}});
  const auto outcome = menu::show(ctx, {.id = "forum_sort", .side = popout::Side::Below, .opener = opener},
                                  menu::grouped(std::move(groups)));
  if (outcome.chosen) app.later(*outcome.chosen);
  return outcome.open;
}

void paint_count(Painter& painter, Vec2 center, size_t count) {
  const std::string digits = std::to_string(count);
  const Rect badge = Rect::around(center, {std::max(7 * float(digits.size()) + 8, 20.f), 20});
  painter.rect(badge, CornerRadii::same(10), palette::current().accent);
  painter.text(center, CENTER, digits, fonts::medium(12), palette::WHITE);
}

void draw_filter_tag(App& app, Ui& ui, const ForumTag& tag, bool large) {
  const bool is_chosen = std::ranges::count(app.state<Feed>().chosen_tags, tag.id);
  if (tag_pill(ui, tag, {.selected = is_chosen, .large = large}).clicked())
    app.later([id = tag.id](App& app) { toggle_tag(app.state<Feed>().chosen_tags, id); });
}

void draw_all_tags(App& app, Ui& ui, const Channel& forum) {
  const palette::Palette& colours = palette::current();
  ui.spacing() = {};
  const Rect head = ui.allocate({ui.available_width(), 28}).rect;
  const Rect title = ui.painter().text({head.min.x + 8, head.center().y}, LEFT_CENTER, i18n::translate("Select Tags"),
                                       fonts::bold(16), colours.interactive_normal);
  paint_count(ui.painter(), {title.max.x + 18, head.center().y}, app.state<Feed>().chosen_tags.size());
  ui.space(8);
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {GAP, GAP};
    for (const ForumTag& tag : forum.available_tags) draw_filter_tag(app, ui, tag, true);
  });
  separator(ui, 12);
  if (inline_link(ui, "Clear all", fonts::medium(16), colours.text_link).clicked())
    app.later([](App& app) { app.state<Feed>().chosen_tags.clear(); });
}

// The popout with all tags ends at the right where its opener ends. False: it was closed.
bool show_tag_popout(App& app, Context& ctx, const Channel& forum, const Rect& opener) {
  constexpr float WIDTH = 370;
  Frame frame = frames::popout(16);
  frame.corners = CornerRadii::same(12);
  const popout::Popout place{
      .id = "forum_tags", .at = opener.max + Vec2{-WIDTH, GAP}, .opener = opener, .width = WIDTH, .frame = frame};
  return popout::show(ctx, place, [&](Ui& ui) {
    draw_all_tags(app, ui, forum);
    walk_with_arrows(ctx, ui.layer());
  });
}

// A button with a chevron at its end; the caller paints what comes before that.
Response pill_button(Ui& ui, float width, const char* name, bool is_open) {
  const palette::Palette& colours = palette::current();
  const Response pill = ui.allocate({width, HEIGHT}, Sense::clicks());
  const uint8_t strength = pill.down() ? 61 : is_open || is_lit(pill) ? 51 : 31;
  ui.painter().rect(pill.rect.grown(-1), CornerRadii::same(HEIGHT / 2 - 1), palette::faint(strength),
                    {1, colours.border});
  paint_icon(ui.painter(), {pill.rect.max.x - 18, pill.rect.center().y}, icons::CHEVRON_DOWN, 10,
             colours.interactive_normal);
  return pill.hand().describe(WidgetNode::Button, i18n::translate(name));
}

// An arrow up beside an arrow down.
void paint_sort_icon(Painter& painter, Vec2 center, Colour colour) {
  constexpr float SHAFT = 10.f / 3, BARB = 8.f / 3;
  const LineStyle line{4.f / 3, colour};
  for (const float way : {-1.f, 1.f}) {
    const Vec2 tip = center + Vec2{SHAFT, 6} * way;
    painter.segment(tip - Vec2{0, 12} * way, tip, line);
    painter.polyline({tip - Vec2{BARB, BARB} * way, tip, tip - Vec2{-BARB, BARB} * way}, line);
  }
}

Response draw_sort_button(Ui& ui, bool is_open) {
  const palette::Palette& colours = palette::current();
  const std::string_view caption = i18n::translate("Sort & View");
  const Response pill =
      pill_button(ui, caption_size(ui.painter(), caption, fonts::medium(14)).x + 68, "Sort & View", is_open);
  const Colour ink = is_open || is_lit(pill) ? colours.interactive_hover : colours.interactive_normal;
  const Vec2 left{pill.rect.min.x, pill.rect.center().y};
  paint_sort_icon(ui.painter(), left + Vec2{20, 0}, ink);
  ui.painter().text(left + Vec2{34, 0}, LEFT_CENTER, caption, fonts::medium(14), ink);
  return pill;
}

// The tags that fit, then the button that opens all of them.
Response draw_tags(App& app, Ui& ui, const Channel& forum, bool is_open) {
  const std::string_view all = i18n::translate("All Tags");
  const float button_width = std::max(caption_size(ui.painter(), all, fonts::medium(14)).x, 20.f) + 44;
  for (const ForumTag& tag : forum.available_tags) {
    if (tag_pill_width(ui, tag) + GAP + button_width > ui.available_width()) break;
    draw_filter_tag(app, ui, tag, false);
  }
  const Response pill = pill_button(ui, button_width, "See all tags", is_open);
  const Vec2 center = pill.rect.center() - Vec2{10, 0};
  if (const size_t chosen = app.state<Feed>().chosen_tags.size())
    paint_count(ui.painter(), center, chosen);
  else
    ui.painter().text(center, CENTER, all, fonts::medium(14), palette::current().interactive_normal);
  return tooltip(pill, "See all tags");
}

}

void draw_filter_bar(App& app, Ui& ui, const Channel& forum) {
  auto& open = app.state<OpenPopout>();
  Rect sort_button, tags_button;
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {GAP, GAP};
    const Response sort = draw_sort_button(ui, open.which == OpenPopout::Sort);
    if (sort.clicked()) open.toggle(OpenPopout::Sort);
    sort_button = sort.rect;
    if (forum.available_tags.empty()) return;
    ui.space(GAP);
    const Response tags = draw_tags(app, ui, forum, open.which == OpenPopout::Tags);
    if (tags.clicked()) open.toggle(OpenPopout::Tags);
    tags_button = tags.rect;
  });
  if (open.which == OpenPopout::Sort && !show_sort_menu(app, ui.ctx(), forum, sort_button)) open = {};
  if (open.which == OpenPopout::Tags && !show_tag_popout(app, ui.ctx(), forum, tags_button)) open = {};
}

}
