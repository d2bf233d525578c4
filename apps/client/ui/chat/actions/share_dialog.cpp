#include "ui/chat/actions/share_dialog.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include <fmt/format.h>

#include "app/messages/outbox.h"
#include "app/messages/send_message.h"
#include "app/settings/plugins.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "base/text/shorten.h"
#include "discord/addresses.h"
#include "discord/model/type_numbers.h"
#include "media/image_addresses.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/messages.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/rows.h"
#include "ui/rich_text/preview_text.h"
#include "ui/widgets/author_look.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/text_fields.h"

namespace ui::chat::share_dialog {
namespace {

struct ShareDialog {
  Snowflake channel;
  std::optional<Snowflake> message;  // the message to forward
  std::string link;                  // the link to share
  std::optional<Snowflake> target;
  std::string query, note;
  std::vector<Snowflake> found;                               // the channels to choose from
  std::optional<std::pair<std::string, uint32_t>> found_for;  // the query and server revision that `found` is for

  bool is_open() const { return message || !link.empty(); }
};

struct Target {
  std::string name, server, picture;
  Snowflake channel;
  bool is_conversation = false;
};

bool can_be_target(ChannelType type) {
  switch (type) {
  case ChannelType::Text:
  case ChannelType::Announcement:
  case ChannelType::AnnouncementThread:
  case ChannelType::PublicThread:
  case ChannelType::PrivateThread:
  case ChannelType::ReadOnlyThread:
    return true;
  default:
    return false;
  }
}

std::string title_of(const store::Store& store, const Channel& channel) {
  return channel.guild_id ? "#" + channel.name : std::string(store::channel_display_name(store, channel));
}

Target target_of(const store::Store& store, const Channel& channel) {
  Target target{.name = title_of(store, channel),
                .picture = media::group_icon_url(channel, 64),
                .channel = channel.id,
                .is_conversation = !channel.guild_id};
  if (const Guild* guild = channel.guild_id ? store::guild(store, *channel.guild_id) : nullptr)
    target.server = guild->name;
  if (channel.type == ChannelType::Dm && !channel.recipients.empty())
    target.picture = avatar_url(channel.recipients.front(), 64);
  return target;
}

std::vector<Snowflake> find_targets(const store::Store& store, std::string_view search) {
  const text::SearchText query(search);
  std::vector<Snowflake> found;
  for (const Snowflake id : store::private_channels_by_activity(store))
    if (const Channel* channel = store::channel(store, id); channel && query.is_in(title_of(store, *channel)))
      found.push_back(id);
  for (const Snowflake id : store->guild_order) {
    const Guild* guild = store::guild(store, id);
    if (!guild) continue;
    const bool all_match = query.is_in(guild->name);
    for (const store::ChannelTreeEntry& entry : store::guild_channel_tree(store, id)) {
      if (entry.kind == store::ChannelTreeEntry::Category || !can_be_target(entry.type)) continue;
      if (all_match || query.is_in("#" + entry.name)) found.push_back(entry.id);
    }
  }
  return found;
}

// Searches only when the query or the servers change, so that a new message doesn't move a conversation away from under
// the pointer. What isn't listed can't stay chosen.
void update_targets(const store::Store& store, ShareDialog& dialog) {
  const std::pair sources{dialog.query, store->revisions.guilds};
  if (std::exchange(dialog.found_for, sources) == sources) return;
  dialog.found = find_targets(store, dialog.query);
  if (dialog.target && !std::ranges::count(dialog.found, *dialog.target)) dialog.target.reset();
}

constexpr float ROW = 44;

Id row_id(Snowflake channel) {
  return Id::of("share_target", channel);
}

void draw_target(Ui& ui, const Target& target, std::optional<Snowflake>& chosen) {
  constexpr float PICTURE = 30, NAME_LEFT = 46, MARK = 20, GAP = 8;
  const auto& colours = palette::current();
  const bool is_chosen = chosen == target.channel;
  const Response row = list_row(ui, {.name = target.name,
                                     .id = row_id(target.channel),
                                     .height = ROW,
                                     .selected = is_chosen,
                                     .kind = WidgetNode::Radio,
                                     .selected_fill = colours.bg_hover});
  if (row.clicked()) chosen = target.channel;
  const Rect rect = row.rect;

  const float middle = rect.center().y;
  const Rect picture = Rect::around({rect.min.x + 8 + PICTURE / 2, middle}, {PICTURE, PICTURE});
  if (target.is_conversation)
    paint_avatar(ui, picture, target.picture, target.name);
  else
    paint_icon(ui.painter(), picture.center(), icons::TEXT_CHANNEL, 18, colours.text_muted);

  const float left = rect.min.x + NAME_LEFT, end = rect.max.x - 2 * MARK - GAP;
  const Rect name = paint_line(ui, {left, middle}, target.name, fonts::medium(15), colours.header_primary, end - left);
  if (const float at = name.max.x + GAP; !target.server.empty() && at < end)
    paint_line(ui, {at, middle}, target.server, fonts::plain(12), colours.text_muted, end - at);
  paint_radio(ui.painter(), {rect.max.x - MARK, middle}, is_chosen);
}

void draw_targets(Ui& ui, const store::Store& store, ShareDialog& dialog) {
  constexpr float HIGHEST = 300;
  update_targets(store, dialog);
  if (dialog.found.empty()) return void(no_match(ui, "No results found."));
  const ScrollArea list{.id = Id::of("share_targets"), .max_size = {1e9f, HIGHEST}};
  list.show(ui, [&](Ui& ui) {
    ui.spacing() = {};
    Rows rows(ui, {.id = Id::of("targets"),
                   .name = i18n::translate("Forward To"),
                   .current = dialog.target ? row_id(*dialog.target) : Id{}});
    for (const Snowflake id : dialog.found) {
      const Rect place = Rect::from_size(ui.cursor(), {ui.available_width(), ROW});
      const Channel* channel = rows.leaves_out(row_id(id), place) ? nullptr : store::channel(store, id);
      if (channel)
        draw_target(ui, target_of(store, *channel), dialog.target);
      else
        ui.space(ROW);
    }
  });
}

void draw_message(App& app, Ui& ui, const Message& message) {
  constexpr size_t LONGEST = 200;
  const auto& colours = palette::current();
  label(ui, author_name(app.store(), message), fonts::bold(13), colours.header_primary);
  if (const std::string said = rich_text::preview_text(app, message); !said.empty())
    return void(ui.label(Text(text::first_characters(said, LONGEST))
                             .font(fonts::plain(13))
                             .colour(colours.text_normal)
                             .own_direction()));
  const std::string files = i18n::translate_format("{n} attachment(s)", {{"n", message.attachments.size()}});
  ui.label(Text(files).font(fonts::plain(13)).colour(colours.text_muted).italics());
}

void draw_preview(App& app, Ui& ui, const ShareDialog& dialog) {
  const auto& colours = palette::current();
  const Message* message = dialog.message ? store::message(app.store(), dialog.channel, *dialog.message) : nullptr;
  if (dialog.message && !message) return;
  const Frame box{.inner = Margin::xy(12, 8), .corners = CornerRadii::same(8), .fill = colours.bg_secondary};
  box.show(ui, [&](Ui& ui) {
    ui.set_min_width(ui.available_width());
    ui.spacing().y = 2;
    if (message) return draw_message(app, ui, *message);
    label(ui, dialog.link, fonts::plain(13), colours.text_normal);
  });
}

void draw_body(App& app, Ui& ui, ShareDialog& dialog) {
  ui.spacing().y = 8;
  text_field(ui,
             {.text = dialog.query, .id = Id::of("share_search"), .label = in_field("Search"), .takes_focus = true});
  draw_targets(ui, app.store(), dialog);
  ui.space(8);
  draw_preview(app, ui, dialog);
  text_field(ui, {.text = dialog.note, .id = Id::of("share_note"), .label = in_field("Add an optional message…")});
}

void share(App& app, const ShareDialog& dialog) {
  const store::Store& store = app.store();
  const Channel* target = store::channel(store, *dialog.target);
  const std::string name = target ? title_of(store, *target) : std::string(i18n::translate("channel"));
  OutgoingMessage shared{.channel_id = *dialog.target, .content = dialog.link, .nonce = to_string(app::make_nonce())};
  if (dialog.message)
    shared.message_reference = {store::guild_of(store, dialog.channel), *dialog.message, dialog.channel,
                                reference_type::FORWARD};
  app::post(app, std::move(shared), i18n::translate_format("Forwarded to {name}", {{"name", name}}));

  OutgoingMessage note{.channel_id = *dialog.target,
                       .content = app::as_sent(app, *dialog.target, text::trim(dialog.note))};
  if (note.content.empty() || !run_before_send_hooks(app::plugin_host(app), note)) return;
  note.nonce = to_string(app::make_nonce());
  app::post(app, std::move(note));
}

}

void forward(App& app, Snowflake channel, Snowflake message) {
  app.state<ShareDialog>() = {.channel = channel, .message = message};
}

void share_profile(App& app, Snowflake user) {
  app.state<ShareDialog>() = {.link = fmt::format("{}/users/{}", discord::addresses::WEB, to_string(user))};
}

void draw(App& app, Context& ctx) {
  auto& dialog = app.state<ShareDialog>();
  if (!dialog.is_open()) return;
  const modal::Dialog look{.id = "share",
                           .title = dialog.message ? "Forward To" : "Share Profile",
                           .confirm = "Send",
                           .enabled = dialog.target.has_value(),
                           .subtitle = dialog.message ? "Select where you want to share this message."
                                                      : "Select where you want to share this profile.",
                           .closes_outside = dialog.note.empty(),
                           .button_height = 36};
  const auto answer = modal::show(ctx, look, [&](Ui& ui) { draw_body(app, ui, dialog); });
  const bool has_lost_target = answer == modal::Confirmed && !dialog.target;  // because of what was typed just before
  if (answer == modal::Open || has_lost_target) return;
  if (answer == modal::Confirmed) app.later([sent = dialog](App& app) { share(app, sent); });
  dialog = {};
}

}
