#include "ui/message_requests/message_requests.h"

#include <algorithm>
#include <optional>
#include <string>
#include <unordered_map>

#include "app/messages/message_requests.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "base/json/reader.h"
#include "discord/routes/channels.h"
#include "store/channels.h"
#include "store/names.h"
#include "style/accent.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "ui/chat/list/message_list.h"
#include "ui/friends/friend_row.h"
#include "ui/friends/page_header.h"
#include "ui/rich_text/preview_text.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::message_requests {
namespace {

struct Page {
  bool spam = false;
  std::optional<Snowflake> open;                        // whose messages show beside the list
  std::unordered_map<Snowflake, std::string> previews;  // first lines of the last messages
};

const User& requester(const Channel& channel) {
  static const User UNKNOWN;
  return channel.recipients.empty() ? UNKNOWN : channel.recipients.front();
}

// "5m ago"; empty: nobody knows since when.
std::string age_of(const Channel& channel) {
  auto since = format::unix_ms_of(channel.is_message_request_timestamp.value_or(""));
  if (!since && channel.last_message_id) since = created_ms(*channel.last_message_id);
  const int64_t now = format::now_ms();
  if (!since || *since > now) return {};
  const std::string time = format::short_relative_time(uint64_t(now - *since));
  return time == i18n::translate("just now") ? time : i18n::translate_format("{time} ago", {{"time", time}});
}

void answer(App& app, Snowflake channel, bool accept) {
  app.later([=](App& app) {
    app.state<Page>().open.reset();
    app::answer_message_request(app, channel, accept);
  });
}

Response draw_answer_button(Ui& ui, const Rect& rect, Id id, const char* text, bool accepts) {
  const auto& colours = palette::current();
  if (!accepts) return button_at(ui, rect, id, text, {.kind = ButtonKind::Neutral});
  return button_at(ui, rect, id, text, {.fill = Shades{colours.accent, palette::ACCENT_LIT}});
}

void draw_texts(Ui& ui, const Channel& channel, const Rect& room, std::string_view first_line) {
  const auto& colours = palette::current();
  const User& user = requester(channel);
  const float upper = room.center().y - 9;
  ui.child({.rect = room}, [&](Ui& ui) {
    ui.set_clip_rect(ui.clip_rect().intersect(room));
    float x =
        paint_line(ui, {room.min.x, upper}, display_name(user), fonts::bold(16), colours.header_primary, room.width())
            .max.x;
    const auto tag = discord::model::guild_tag(user);
    if (tag && x + 4 + server_tag_width(ui.painter(), *tag) <= room.max.x)
      x = paint_server_tag(ui, {x + 4, upper}, *tag);
    x = paint_line(ui, {x + 6, upper + 1}, user.username, fonts::plain(14), colours.text_muted, room.max.x - x - 6)
            .max.x;
    if (const std::string age = age_of(channel); x + 6 + text_width(ui, age, fonts::plain(12)) <= room.max.x)
      paint_line(ui, {x + 6, upper + 1}, age, fonts::plain(12), colours.text_muted);
    const std::string_view said = first_line.empty() ? i18n::translate("Sent you a message") : first_line;
    paint_line(ui, {room.min.x, room.center().y + 10}, said, fonts::plain(14), colours.text_muted, room.width());
  });
}

void draw_request(App& app, Ui& ui, Page& page, const Channel& channel) {
  const auto& colours = palette::current();
  const Snowflake id = channel.id;
  const Rect rect = ui.allocate({ui.available_width(), friends::PERSON_ROW}).rect;
  const Response row = ui.interact(rect, Id::of("request_row", id), Sense::clicks());
  const bool lit = row.contains_pointer() || row.has_focus(), open = page.open == id;
  if (open || lit) ui.painter().rect(rect, CornerRadii::same(8), open ? colours.bg_selected : colours.bg_hover);
  row.hand().describe(WidgetNode::Button, display_name(requester(channel)));

  const Rect avatar = friends::paint_person(ui, rect, requester(channel), lit);
  const float right = rect.max.x - 10, middle = rect.center().y;
  draw_texts(ui, channel, {{avatar.max.x + 12, rect.min.y}, {right - 192, rect.max.y}}, page.previews[id]);

  const Rect accept{{right - 100, middle - 16}, {right, middle + 16}},
      decline{{right - 184, middle - 16}, {right - 108, middle + 16}};
  const bool declined = draw_answer_button(ui, decline, Id::of("req_decline", id), "Decline", false).clicked();
  const bool accepted = draw_answer_button(ui, accept, Id::of("req_accept", id), "Accept DM", true).clicked();
  if (declined || accepted)
    answer(app, id, accepted);
  else if (row.clicked())
    page.open = id;
}

std::vector<const Channel*> requests(const store::Store& store, bool spam) {
  std::vector<const Channel*> found;
  for (const Snowflake id : store::message_requests(store))
    if (const Channel* channel = store::channel(store, id); channel && channel->is_spam == spam)
      found.push_back(channel);
  return found;
}

// A conversation that the answer leaves out has no messages any more.
void take_previews(App& app, const std::vector<Snowflake>& channels, const json::Value& answer) {
  auto& previews = app.state<Page>().previews;
  for (const Snowflake id : channels) previews.erase(id);
  for (const json::Value& preview : answer.items()) {
    const auto id = id_from(preview["channel_id"]);
    json::Reader reader = json::lenient(preview["message_preview"]);
    Message message;
    if (id && read_leniently(reader, message)) previews[*id] = rich_text::preview_line(app, message);
  }
}

void load_previews(App& app) {
  constexpr size_t AT_ONCE = 25;
  const auto requests = store::message_requests(app.store());
  std::vector<Snowflake> all(requests.begin(), requests.end());
  std::ranges::sort(all);  // so that a new message leaves the pages as they are
  for (size_t at = 0; at < all.size(); at += AT_ONCE) {
    const std::vector channels(all.begin() + at, all.begin() + std::min(at + AT_ONCE, all.size()));
    const auto take = [channels](App& app, json::Value&& answer, AsOf) -> ApiResult<bool> {
      take_previews(app, channels, answer);
      return true;
    };
    const auto page = app::load(app, routes::message_request_previews(channels), take);
    if (!page && !page.error) return;
  }
}

void draw_list(App& app, Ui& ui, Page& page) {
  ui.spacing() = {};
  const auto channels = requests(app.store(), page.spam);
  const Rect header = ui.allocate({ui.available_width(), 34}).rect;
  ui.painter().text(
      {header.min.x + 10, header.center().y}, LEFT_CENTER,
      i18n::translate_format(page.spam ? "Spam — {n}" : "Pending requests — {n}", {{"n", channels.size()}}),
      fonts::plain(14), palette::current().text_muted);
  if (channels.empty())
    return friends::draw_empty_page(ui, page.spam ? "No spam here. Nice." : "There are no pending message requests.");
  ScrollArea{.id = Id::of("message_requests"), .shrink_y = false}.show(ui, [&](Ui& ui) {
    ui.spacing() = {};
    for (const Channel* channel : channels) draw_request(app, ui, page, *channel);
  });
}

void draw_preview_title(App& app, Ui& ui, Page& page, const Channel& channel) {
  constexpr float HEIGHT = 48, AVATAR = 24;
  const auto& colours = palette::current();
  const Panel strip{.side = Panel::Top,
                    .id = Id::of("request_preview_title"),
                    .size = HEIGHT,
                    .frame = Frame{.inner = Margin::xy(16, 0), .fill = panel_fill(colours, colours.bg_primary)}};
  strip.show(ui, [&](Ui& ui) {
    const Rect bar = Rect::from_size(ui.max_rect().min, {ui.available_width(), HEIGHT});
    const float middle = bar.center().y;
    paint_avatar(ui, Rect::from_size({bar.min.x, middle - AVATAR / 2}, {AVATAR, AVATAR}), requester(channel));
    const float left = bar.min.x + AVATAR + 8;
    paint_line(ui, {left, middle}, store::channel_display_name(app.store(), channel), fonts::bold(16),
               colours.header_primary, bar.max.x - 40 - left);
    if (close_button_at(ui, Rect::around({bar.max.x - 12, middle}, {28, 28}), Id::of("request_preview_close"))
            .clicked())
      page.open.reset();
  });
}

void draw_preview_answer(App& app, Ui& ui, const Channel& channel) {
  const Panel strip{.side = Panel::Bottom,
                    .id = Id::of("request_preview_answer"),
                    .line = false,
                    .fit = true,
                    .frame = Frame{.inner = {16, 16, 4, 16}}};
  strip.show(ui, [&](Ui& ui) {
    frames::sunken(Margin::same(12)).show(ui, [&](Ui& ui) {
      ui.set_min_width(ui.available_width());
      label(ui, "Accept the request to send a message, view attachments and use links.", fonts::plain(15),
            palette::current().text_muted);
      ui.space(8);
      ui.row([&](Ui& ui) {
        ui.spacing().x = 8;
        if (button(ui, "Accept DM", {.min_size = {64, 32}}).clicked()) answer(app, channel.id, true);
        if (button(ui, "Decline", {.kind = ButtonKind::Neutral, .min_size = {64, 32}}).clicked())
          answer(app, channel.id, false);
      });
    });
  });
}

void draw_preview(App& app, Ui& ui, Page& page, const Channel& channel) {
  constexpr float WIDEST = 462;
  const float width = std::min(ui.available_width() * 0.55f, WIDEST);
  const Colour ground = panel_fill(palette::current(), palette::current().bg_primary);
  const Panel panel{
      .side = Panel::Right, .id = Id::of("request_preview"), .size = width, .frame = Frame{.fill = ground}};
  panel.show(ui, [&](Ui& ui) {
    draw_preview_title(app, ui, page, channel);
    draw_preview_answer(app, ui, channel);
    CentralPanel{.frame = Frame{.fill = ground}}.show(ui, [&](Ui& ui) { chat::draw_message_list(app, ui, channel); });
  });
}

void draw_header(App& app, Ui& ui, Page& page) {
  const size_t spam = requests(app.store(), true).size();
  const Caption spam_label = spam ? Caption(i18n::translate_format("Spam ({n})", {{"n", spam}})) : Caption("Spam");
  const friends::Tab tabs[] = {{.label = "Requests", .selected = !page.spam},
                               {.label = spam_label, .selected = page.spam}};
  if (const auto clicked = friends::draw_page_header(ui, icons::MARK_UNREAD, "Message Requests", tabs))
    page.spam = *clicked == 1;
}

}

void draw_message_requests(App& app, Ui& ui) {
  auto& page = app.state<Page>();
  load_previews(app);
  draw_header(app, ui, page);
  const Channel* open = page.open ? store::channel(app.store(), *page.open) : nullptr;
  if (open && open->is_message_request) draw_preview(app, ui, page, *open);
  const Frame frame{.inner = {.left = 20, .right = 20, .top = 16},
                    .fill = panel_fill(palette::current(), palette::current().bg_primary)};
  CentralPanel{.frame = frame}.show(ui, [&](Ui& ui) { draw_list(app, ui, page); });
}

uint32_t count_message_requests(const store::Store& store) {
  return uint32_t(requests(store, false).size());
}

void load_open_request(App& app, toolkit::Context&) {
  const app::Place& place = app::place(app);
  if (!place.home || place.page != app::HomePage::MessageRequests) return;
  const auto open = app.state<Page>().open;
  if (open && store::channel(app.store(), *open)) app::load_messages(app, *open);
}

}
