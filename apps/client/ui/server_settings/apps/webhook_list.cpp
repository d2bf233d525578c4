/*
 * Draws the list of webhooks or that of followed channels, and creates new webhooks. Both lists
 * come from one loaded list, which is filtered by type in each frame. Which row is unfolded is
 * known to the editor alone, so the rows are split around the webhook it has open. A new webhook
 * is put into the loaded list and opened in the editor, and a flag in the state then makes the
 * next drawing scroll to it.
 */
#include "ui/server_settings/apps/webhook_list.h"

#include <algorithm>
#include <span>

#include "app/toasts.h"
#include "discord/routes/integrations.h"
#include "store/channels.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/server_settings/apps/webhook_editor.h"
#include "ui/server_settings/channel_choices.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::server_settings {
namespace {

using i18n::translate_format, settings_frame::state, settings_frame::target;
using Webhooks = std::span<const Webhook* const>;

constexpr float ROW = 68, GAP = 8, RADIUS = 8;

constexpr const char* DEFAULT_NAMES[] = {"Carrier Pigeon", "Town Crier"};

struct ListTexts {
  const char *title, *about, *empty_title, *empty_text;
};
constexpr ListTexts WEBHOOK_TEXTS{
    "Webhooks",
    "Webhooks are a simple way to post messages from other apps and websites into Discord using internet magic.",
    "No Webhooks", "Create a webhook to let apps and websites post messages to this server."};
constexpr ListTexts FOLLOWER_TEXTS{
    "Channels Followed",
    "Announcement channels this server follows post their updates to the channel you pick for each.",
    "No Followed Channels", "Follow an announcement channel from another server to have its updates posted here."};

struct Creations {
  // Counts the attempts, and so picks the default name for the next one.
  size_t count = 0;
  std::optional<Snowflake> channel;  // of the last webhook that was created
  bool wants_sight = false;          // the new one has to be scrolled to
};

std::string title_of(const Webhook& webhook) {
  // A followed channel is titled by its source, such as "Garden Club #news", or by its own name if
  // the source guild's name is missing.
  if (webhook.type != webhook_type::FOLLOWER || webhook.source_guild.name.empty()) return webhook.name;
  return webhook.source_guild.name + " #" + webhook.source_channel.name;
}

std::string subtitle_of(const store::Store& store, const Webhook& webhook) {
  if (webhook.type == webhook_type::FOLLOWER) {
    const Channel* channel = store::channel(store, webhook.channel_id.value_or(Snowflake{}));
    // A channel that isn't in the store leaves the gap blank.
    return translate_format("Posts to #{channel}", {{"channel", channel ? channel->name : ""}});
  }
  // The id of a webhook contains the time of its creation, so no separate date is needed.
  const std::string date = format::date(created_ms(webhook.id));
  if (!webhook.creator) return translate_format("Created on {date}", {{"date", date}});
  return translate_format("Created on {date} by {name}", {{"date", date}, {"name", display_name(*webhook.creator)}});
}

void draw_row(App& app, Ui& ui, const Webhook& webhook, bool is_open) {
  const palette::Palette& colours = palette::current();
  const std::string title = title_of(webhook);
  // The row has no fill of its own, because the background is painted below with corners that
  // depend on whether it is open.
  const Response row =
      list_row(ui, {.name = title, .id = Id::of("webhook", webhook.id.value), .height = ROW, .fill = NO_FILL});
  row.describe(WidgetNode::Button, title, is_open ? "open" : "folded");
  // An open row is round only at the top; the frame with the details continues it and has the
  // round corners at the bottom.
  const CornerRadii corners = is_open ? CornerRadii{.nw = RADIUS, .ne = RADIUS} : CornerRadii::same(RADIUS);
  ui.painter().rect(row.rect, corners, palette::faint(is_lit(row) ? 26 : 15));

  const Vec2 left{row.rect.min.x, row.rect.center().y};
  // The text starts at 68, after the avatar, and 44 at the right are kept for the arrow: a row 600
  // wide leaves 488 for the text.
  const float room = row.rect.width() - 68 - 44;
  paint_avatar(ui, Rect::around(left + Vec2{36, 0}, {40, 40}), avatar_url(webhook), title);
  paint_line(ui, left + Vec2{68, -10}, title, fonts::plain(16), colours.header_primary, room);
  paint_line(ui, left + Vec2{68, 11}, subtitle_of(app.store(), webhook), fonts::plain(13), colours.text_muted, room);
  paint_icon(ui.painter(), {row.rect.max.x - 22, left.y}, is_open ? icons::CHEVRON_DOWN : icons::CHEVRON_RIGHT, 12,
             colours.interactive_normal);
  // Opening and closing both go through the frame's `leave`, since either would throw away unsaved
  // edits. The webhook is copied because the callback may run after this frame's list is gone.
  if (row.clicked())
    settings_frame::leave(app, [webhook, is_open](App& app) {
      is_open ? webhook_editor::close(app) : webhook_editor::open(app, webhook);
    });
}

void draw_folded(App& app, Ui& ui, Id id, Webhooks webhooks) {
  // The rows above and below the open one are two separate lists on the same page, so each gets
  // its own scope of ids.
  ui.scope(id, [&](Ui& ui) {
    // Rows are laid out by one common height, 68 + 8 = 76. The unfolded webhook is taller and is
    // therefore drawn outside of these lists.
    settings_frame::visible_rows(ui, webhooks.size(), ROW + GAP,
                                 [&](Ui& ui, size_t row) { draw_row(app, ui, *webhooks[row], false); });
  });
}

void draw_unfolded(App& app, Ui& ui, const Webhook& webhook) {
  const Frame details{.inner = Margin::xy(16, 16), .corners = {.sw = RADIUS, .se = RADIUS}, .fill = palette::faint(8)};
  draw_row(app, ui, webhook, true);
  const Response shown = details.show(ui, [&](Ui& ui) {
    ui.set_min_width(ui.available_width());
    webhook_editor::draw(app, ui, webhook);
  });
  // Reading the flag also clears it, so the page scrolls once and the user can scroll away
  // afterwards.
  if (std::exchange(state<Creations>(app).wants_sight, false)) shown.scroll_to_me();
  ui.space(GAP);
}

void draw_rows(App& app, Ui& ui, Webhooks webhooks) {
  // Finds nothing if no editor is open or if the open one belongs to the other list; all rows then
  // go into the first part. With the third of five open, two rows are drawn above it and two
  // below.
  const auto open = std::ranges::find(webhooks, webhook_editor::edited(app), &Webhook::id);
  draw_folded(app, ui, Id::of("webhooks_above"), {webhooks.begin(), open});
  if (open == webhooks.end()) return;
  draw_unfolded(app, ui, **open);
  draw_folded(app, ui, Id::of("webhooks_below"), {open + 1, webhooks.end()});
}

}

void draw_webhook_list(App& app, Ui& ui, uint8_t type) {
  const ListTexts& texts = type == webhook_type::FOLLOWER ? FOLLOWER_TEXTS : WEBHOOK_TEXTS;
  page_title(ui, texts.title);
  description(ui, texts.about);
  if (type == webhook_type::INCOMING) {
    const bool is_creating = is_creating_webhook(app);
    ui.space(16);
    if (button(ui, is_creating ? "Creating…" : "New Webhook", {.enabled = !is_creating}).clicked())
      settings_frame::leave(app, create_webhook);
  }
  ui.space(20);

  const auto all = settings_frame::load(app, routes::webhooks(target(app)));
  if (not_loaded(ui, all)) return;
  // Searches the unfiltered list, since the open editor may belong to the other type. If its
  // webhook was deleted elsewhere, the editor closes, with a toast only if edits are lost.
  if (const auto open = webhook_editor::edited(app); open && !std::ranges::count(*all, *open, &Webhook::id)) {
    if (webhook_editor::is_unsaved(app)) app::toast(app, EDITED_IS_DELETED);
    webhook_editor::close(app);
  }
  // These point into the loaded list, so they are good for this frame only and are gathered anew
  // in the next.
  std::vector<const Webhook*> webhooks;
  for (const Webhook& webhook : *all)
    if (webhook.type == type) webhooks.push_back(&webhook);
  if (webhooks.empty()) return empty_notice(ui, texts.empty_title, texts.empty_text);
  draw_rows(app, ui, webhooks);
}

bool create_webhook(App& app) {
  const auto channels = sorted_channels(app.store(), target(app), {ChannelType::Text, ChannelType::Announcement});
  if (channels.empty()) {
    app::toast(app, "Webhooks post to a text channel: create one first.");
    return false;
  }
  Creations& creations = state<Creations>(app);
  // Remembered before sending, because the running request is looked up by its channel.
  creations.channel = channels.front()->id;
  // The names take turns: the count 0 gives "Carrier Pigeon", 1 "Town Crier" and 2 the first
  // again. A failed request uses up its turn too.
  const char* const name = DEFAULT_NAMES[creations.count++ % std::size(DEFAULT_NAMES)];
  const auto created = [](App& app, const Webhook& webhook) {
    put_loaded(app, routes::webhooks(target(app)), webhook);
    // The new webhook is in the list by now, but opening it would replace the edits that are under
    // way.
    if (webhook_editor::is_unsaved(app)) return;  // the user is editing another one
    webhook_editor::open(app, webhook);
    state<Creations>(app).wants_sight = true;
  };
  settings_frame::send(app, routes::create_webhook(*creations.channel, name), "Couldn't create the webhook: {e}",
                       created);
  // True means that the request was sent, not that the webhook exists; a failure is reported by
  // the request's own text.
  return true;
}

bool is_creating_webhook(App& app) {
  const std::optional<Snowflake> channel = state<Creations>(app).channel;
  // No channel is remembered before the first creation, so nothing can be running. The name is
  // left empty, as only the channel is at hand here.
  return channel && settings_frame::is_sending(app, routes::create_webhook(*channel, {}));
}

}
