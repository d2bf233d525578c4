#include "ui/settings/connections/card.h"

#include <fmt/format.h>

#include "app/changes.h"
#include "app/pages.h"
#include "app/requests.h"
#include "base/text/strings.h"
#include "discord/routes/account.h"
#include "discord/routes/connections.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/connections/platforms.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/question.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::settings::connections {
namespace {

using json::Value;
using ui::connections::platform_name;

struct Linked {
  std::string type, id;

  bool is(const Value& connection) const { return connection["type"].text() == type && connection["id"].text() == id; }
};

// Changes the list that the page shows, but not the service's.
void edit_shown(App& app, const Linked& linked,
                FunctionRef<void(std::vector<Value>&, std::vector<Value>::iterator)> edit) {
  Value* shown = app::find_loaded(app, routes::connections());
  if (!shown) return;
  std::vector<Value> list(shown->items().begin(), shown->items().end());
  const auto found = std::ranges::find_if(list, [&](const Value& connection) { return linked.is(connection); });
  if (found != list.end()) edit(list, found);
  *shown = std::move(list);
}

struct Switch {
  Linked linked;
  std::string key;
  Value value;
};

Switch put_switch(App& app, Switch wanted, AsOf) {
  edit_shown(app, wanted.linked, [&](auto&, auto connection) {
    Value before = (*connection)[wanted.key];
    connection->set(wanted.key, std::exchange(wanted.value, std::move(before)));
  });
  return wanted;
}

void change_switch(App& app, const Linked& linked, const char* key, const Value& after) {
  app::change(app, routes::change_connection(linked.type, linked.id, key, after), Switch{linked, key, after},
              put_switch, "Couldn't change that connection: {e}");
}

// The whole list, or an account that should be removed from it.
using Connections = std::variant<Linked, Value>;

Connections put_list(App& app, Connections wanted, AsOf) {
  Value* shown = app::find_loaded(app, routes::connections());
  if (!shown) return wanted;
  Value before = *shown;
  if (const auto* linked = std::get_if<Linked>(&wanted))
    edit_shown(app, *linked, [](auto& list, auto connection) { list.erase(connection); });
  else
    *shown = std::get<Value>(std::move(wanted));
  return before;
}

void unlink(App& app, const Linked& linked) {
  app::change(app, routes::remove_connection(linked.type, linked.id), Connections(linked), put_list,
              "Couldn't unlink that account: {e}");
}

void ask_to_unlink(App& app, const Linked& linked) {
  const i18n::Gap platform{"platform", platform_name(linked.type)};
  const char* warning = "You will no longer be able to access features of the \"{platform}\" connection on your "
                        "Discord account. You will also be removed from servers that require it.";
  settings_frame::ask(app,
                      {.title = i18n::translate_format("Unlink {platform}", {platform}),
                       .text = i18n::translate_format(warning, {platform}),
                       .confirm = "Unlink",
                       .foot = modal::Foot::Row},
                      [linked](App& app) { unlink(app, linked); });
}

void draw_header(App& app, Ui& ui, const Linked& linked, std::string_view name) {
  const auto& colours = palette::current();
  const Rect row = ui.allocate({ui.available_width(), 36}).rect;
  paint_platform_icon(ui, Rect::from_size(row.min + Vec2{0, 2}, {32, 32}), linked.type);
  paint_line(ui, row.min + Vec2{48, 10}, name, fonts::bold(16), colours.header_primary, row.width() - 80);
  paint_line(ui, row.min + Vec2{48, 28}, platform_name(linked.type), fonts::plain(12), colours.text_normal,
             row.width() - 80);
  const Rect cross = Rect::around({row.max.x - 16, row.min.y + 17}, {24, 24});
  if (close_button_at(ui, cross, Id::of("disconnect", linked.type, linked.id),
                      {.glyph = 12, .tooltip = "Disconnect This Account"})
          .clicked())
    app.later([linked](App& app) { ask_to_unlink(app, linked); });
}

void draw_metadata_strip(App& app, Ui& ui, const Linked& linked, const std::vector<std::string>& lines) {
  const Rect strip = ui.allocate({ui.available_width(), 48}).rect;
  const float width = std::max(88.f, button_width(ui, "Refresh"));
  const Rect refresh{{strip.max.x - 8 - width, strip.min.y + 8}, strip.max - Vec2{8, 8}};
  ui.painter().rect(strip, CornerRadii::same(8), palette::faint(20));
  paint_line(ui, {strip.min.x + 12, strip.center().y}, fmt::to_string(fmt::join(lines.rbegin(), lines.rend(), "    ")),
             fonts::plain(12), palette::current().text_muted, refresh.min.x - strip.min.x - 20);
  if (button_at(ui, refresh, Id::of("refresh_connection", linked.type, linked.id), "Refresh",
                {.kind = ButtonKind::Neutral})
          .clicked())
    app::request(app, routes::refresh_connection(linked.type, linked.id), "Couldn't refresh that connection: {e}");
  ui.space(20);
}

// The service has some switches as 0 and 1, others as true and false.
struct SwitchRow {
  const char *title, *key;
  Value off, on;
};

void draw_switch_row(App& app, Ui& ui, const Linked& linked, const Value& connection, const SwitchRow& row) {
  if (bool is_on = connection[row.key] == row.on; toggle_row(ui, row.title, is_on))
    app.later([linked, key = row.key, after = is_on ? row.on : row.off](App& app) {
      change_switch(app, linked, key, after);
    });
}

}

void draw_connection_card(App& app, Ui& ui, const Value& connection) {
  const Linked linked{std::string(connection["type"].text()), std::string(connection["id"].text())};
  const Group card(ui, WidgetNode::Group, platform_name(linked.type), Id::of("connection", linked.type, linked.id));
  draw_header(app, ui, linked, connection["name"].text());
  ui.space(20);
  const auto lines =
      ui::connections::metadata_lines(connection["revoked"].boolean() ? Value() : connection["metadata"]);
  if (!lines.empty()) draw_metadata_strip(app, ui, linked, lines);
  draw_switch_row(app, ui, linked, connection, {"Display on profile", "visibility", 0, 1});
  if (linked.type == "spotify")
    draw_switch_row(app, ui, linked, connection, {"Display Spotify as your status", "show_activity", false, true});
  if (!lines.empty() || (!connection["metadata_visibility"].is_null() && !connection["metadata"].is_null()))
    draw_switch_row(app, ui, linked, connection, {"Display details on profile", "metadata_visibility", 0, 1});
}

void paint_platform_icon(Ui& ui, const Rect& place, std::string_view type) {
  using ui::connections::Ground;
  const auto& colours = palette::current();
  const std::string mark = ui::connections::platform_mark(ui.ctx(), type, colours.light ? Ground::White : Ground::Card);
  if (!mark.empty()) return void(Image{.uri = mark, .fit = Image::Inside}.paint(ui, place));
  if (type == "domain")
    return paint_icon(ui.painter(), place.center(), icons::LINK, place.height(), colours.header_primary);
  paint_initials(ui, place.center(), text::initials(platform_name(type), 1), fonts::bold(place.height() * 0.8f),
                 colours.header_primary);
}

}
