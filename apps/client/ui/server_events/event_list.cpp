#include "ui/server_events/event_list.h"

#include <algorithm>

#include "app/pages.h"
#include "discord/routes/scheduled_events.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "ui/server_events/event_card.h"
#include "ui/server_events/event_form.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/link_sentence.h"

namespace ui::server_events {
namespace {

ListAnswer draw_header(Ui& ui, bool can_create) {
  const palette::Palette& colours = palette::current();
  const Rect bar = ui.allocate({ui.available_width(), 60}).rect;
  const float middle = bar.center().y;
  paint_icon(ui.painter(), {bar.min.x + 28, middle}, icons::CALENDAR, 18, colours.header_primary);
  const Rect title = ui.painter().text({bar.min.x + 44, middle}, LEFT_CENTER, i18n::translate("Events"),
                                       fonts::bold(16), colours.header_primary);
  ui.painter().rect({{bar.min.x, bar.max.y - 1}, bar.max}, {}, colours.border);

  ListAnswer answer = ListAnswer::Open;
  if (can_create) {
    constexpr float TEXT_SIZE = 13.5f;
    const float line = title.max.x + 14;
    ui.painter().segment({line, middle - 10}, {line, middle + 10}, {1, colours.border});
    const float text = caption_size(ui.painter(), i18n::translate("Create Event"), fonts::bold(TEXT_SIZE)).x;
    const Rect rect = Rect::anchored({line + 14, middle}, {std::max(112.f, text + 24), 30}, LEFT_CENTER);
    if (button_at(ui, rect, Id::of("events_create"), "Create Event", {.text_size = TEXT_SIZE}).clicked())
      answer = ListAnswer::CreateEvent;
  }
  const Rect cross = Rect::around({bar.max.x - 26, middle}, {28, 28});
  return close_button_at(ui, cross, Id::of("events_close"), {.radius = 14}).clicked() ? ListAnswer::Closed : answer;
}

// A notice is at least `height` high, and its body starts `above` below the top.
void draw_notice(Ui& ui, float height, float above, Body body) {
  Frame{.inner = Margin::xy(16, 0)}.show(ui, [&](Ui& ui) {
    ui.sized({ui.available_width(), height}, Layout::column(Align::Center), [&](Ui& ui) {
      ui.space(above);
      body(ui);
      ui.space(16);
    });
  });
}

void draw_failure(Ui& ui, const base::Error& error, bool& again) {
  const palette::Palette& colours = palette::current();
  draw_notice(ui, 160, 36, [&](Ui& ui) {
    label(ui, "Couldn't load the events.", fonts::bold(16), colours.header_primary);
    ui.space(6);
    label(ui, error.text, fonts::plain(13), colours.text_muted);
    ui.space(12);
    if (button(ui, "Try Again", {.kind = ButtonKind::Neutral}).clicked()) again = true;
  });
}

bool draw_empty(Ui& ui, bool can_manage_roles) {
  const palette::Palette& colours = palette::current();
  bool wants_roles = false;
  draw_notice(ui, 230, 76, [&](Ui& ui) {
    label(ui, "There are no upcoming events.", fonts::bold(20), colours.header_primary);
    ui.space(10);
    label(ui, "Schedule an event for any planned activity in your server.", fonts::plain(14), colours.text_normal);
    ui.space(4);
    wants_roles =
        can_manage_roles && centred_link_sentence(ui, "You can give other people permission to create events in {link}",
                                                  "Server Settings > Roles");
  });
  return wants_roles;
}

void draw_cards(App& app, Ui& ui, Snowflake guild, const std::vector<EventRow>& rows) {
  Frame{.inner = {16, 16, 16, 4}}.show(ui, [&](Ui& ui) {
    for (const EventRow& row : rows) {
      draw_event_card(app, ui, guild, row);
      ui.space(12);
    }
  });
}

}

ListAnswer draw_event_list(App& app, Ui& ui, Snowflake guild) {
  constexpr float BESIDE_LIST = 140;  // the header and some space
  const store::Store& store = app.store();
  ListAnswer answer = draw_header(ui, can_create_events(store, guild));
  const auto upcoming = app::load(app, routes::scheduled_events(guild));
  const ScrollArea room{.id = Id::of("events_list", guild),
                        .max_size = {1e9f, ui.ctx().screen_rect().height() - BESIDE_LIST}};
  room.show(ui, [&](Ui& ui) {
    if (upcoming.error)
      draw_failure(ui, *upcoming.error, *upcoming.again);
    else if (!upcoming)
      draw_notice(ui, 220, 98, [](Ui& ui) { ui.spinner(24); });
    else if (!upcoming->events.empty())
      draw_cards(app, ui, guild, collect_server_events(store, *upcoming, format::now_ms()));
    else if (draw_empty(ui, store::guild_permissions(store, guild).has(MANAGE_ROLES)))
      answer = ListAnswer::OpenRoles;
  });
  return answer;
}

}
