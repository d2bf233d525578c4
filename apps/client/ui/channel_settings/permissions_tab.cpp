#include <algorithm>
#include <tuple>

#include "base/json/value.h"
#include "discord/routes/channel_settings.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/permissions.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/channel_settings/overwrite_editor.h"
#include "ui/channel_settings/overwrite_picker.h"
#include "ui/channel_settings/permissions_changes.h"
#include "ui/channel_settings/tabs.h"
#include "ui/channel_settings/window.h"
#include "ui/server_settings/role_column.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/setting_rows.h"

namespace ui::channel_settings {
namespace {

using server_settings::ColumnEntry, settings_frame::state;

// A role or member in the column.
struct Holder {
  Snowflake id;
  bool is_member = false;
  std::string name;
  uint32_t colour = 0;
  int64_t position = 0;
};

struct Selection {
  std::optional<Snowflake> holder;  // none: @everyone
  std::optional<Snowflake> added;   // the last one, whose answer may still be on its way
};

bool is_synced(const Channel& channel, const Channel& category) {
  return std::ranges::is_permutation(channel.permission_overwrites, category.permission_overwrites);
}

Holder holder_of(const store::Store& store, Snowflake guild, const PermissionOverwrite& overwrite) {
  const Snowflake id = overwrite.id;
  if (overwrite.for_member) {
    const User* user = store::user(store, id);
    return {.id = id,
            .is_member = true,
            .name = user ? std::string(store::name_in(store, guild, {}, *user))
                         : i18n::translate_format("Member {id}", {{"id", id.value}})};
  }
  const Role* role = store::role(store, guild, id);
  if (!role) return {.id = id, .name = std::string(i18n::translate("Deleted Role"))};
  return {.id = id, .name = role->name, .colour = role->color, .position = role->position};
}

// The roles from the highest down, @everyone, then the members.
std::vector<Holder> holders_of(const store::Store& store, const Channel& channel) {
  const Snowflake guild = *channel.guild_id;
  std::vector<Holder> holders{{.id = guild, .name = "@everyone", .position = -1}};
  for (const PermissionOverwrite& overwrite : channel.permission_overwrites)
    if (overwrite.id != guild) holders.push_back(holder_of(store, guild, overwrite));
  std::ranges::sort(holders, {},
                    [](const Holder& each) { return std::tuple(each.is_member, -each.position, each.id); });
  return holders;
}

void select_holder(App& app, Snowflake holder) {
  settings_frame::leave(app, [=](App& app) { state<Selection>(app).holder = holder; });
}

void add_holder(App& app, const PermissionOverwrite& empty) {
  state<Selection>(app).added = empty.id;
  add_overwrite(app, empty, [id = empty.id](App& app) { select_holder(app, id); });
}

void draw_sync_card(App& app, Ui& ui, const Channel& channel, const Channel& category) {
  const palette::Palette& colours = palette::current();
  const bool synced = is_synced(channel, category);
  const std::string_view status =
      i18n::translate(synced ? "Permissions synced with category: " : "Permissions not synced with category: ");
  const std::string_view name = store::channel_display_name(app.store(), category);
  const float button_width = std::max(104.f, text_width(ui, i18n::translate("Sync Now"), fonts::bold(14)) + 24);
  const float room = ui.available_width() - 40 - (synced ? 16 : button_width + 24);
  const float status_width = text_width(ui, status, fonts::plain(14));
  const bool wraps = status_width + text_width(ui, name, fonts::bold(14)) > room;

  // As high with the button as without: others may end the sync just as the user clicks a permission below.
  const Rect card = ui.allocate({ui.available_width(), 60}).rect;
  const float middle = card.center().y;
  const Vec2 left{card.min.x + 40, wraps ? middle - 9 : middle};
  ui.painter().rect(card, CornerRadii::same(8), palette::faint(15));
  paint_icon(ui.painter(), {card.min.x + 23, middle}, icons::LINK, 14, synced ? colours.text_link : colours.text_muted);
  paint_line(ui, left, status, fonts::plain(14), colours.text_normal, room);
  paint_line(ui, left + (wraps ? Vec2{0, 18} : Vec2{status_width, 0}), name, fonts::bold(14), colours.header_primary,
             room);
  ui.space(20);
  if (synced) return;

  const bool busy = is_syncing(app);
  const Rect place = Rect::anchored({card.max.x - 16, middle}, {button_width, 36}, RIGHT_CENTER);
  if (button_at(ui, place, Id::of("sync_permissions"), busy ? "Syncing…" : "Sync Now", {.enabled = !busy}).clicked())
    app.later([id = channel.id](App& app) { sync_with_category(app, id); });
}

void draw_private_switch(App& app, Ui& ui, const Channel& channel, Permissions mine) {
  const bool is_category = channel.type == ChannelType::Category;
  const char* hint =
      is_category ? "By making a category private, only select members and roles will be able to view this "
                    "category. Linked channels in this category will automatically match to this setting."
                  : "By making a channel private, only select members and roles will be able to view this channel.";
  const bool is_changing =
      is_changing_overwrite(app, *channel.guild_id) || is_removing_overwrite(app, *channel.guild_id);
  bool is_private = store::is_hidden_from_everyone(app.store(), channel);
  const bool enabled = mine.has(VIEW_CHANNEL) && !is_changing;
  if (toggle_row(ui, is_category ? "Private Category" : "Private Channel", is_private, hint, enabled))
    app.later([is_private](App& app) { set_private(app, is_private); });
}

void draw_column_head(App& app, Ui& ui, const Channel& channel) {
  const Rect head = ui.allocate({ui.available_width(), 28}).rect;
  paint_fitted_caption(ui, {head.min.x, head.center().y}, LEFT_CENTER, i18n::translate("ROLES/MEMBERS"),
                       fonts::bold(12), palette::current().header_secondary, head.width() - 28);
  const auto& added = state<Selection>(app).added;
  const Rect button{{head.max.x - 28, head.min.y}, head.max};
  if (const auto picked =
          draw_overwrite_picker(app, ui, button, channel, !added || !is_changing_overwrite(app, *added)))
    app.later([picked = *picked](App& app) { add_holder(app, picked); });
  ui.space(8);
}

void draw_holder(App& app, Ui& ui, const Channel& channel, const Holder& holder, Permissions mine) {
  const palette::Palette& colours = palette::current();
  const Rect head = ui.allocate({ui.available_width(), 28}).rect;
  ui.child({.rect = head, .layout = Layout::row_from_right()}, [&](Ui& ui) {
    const Colour ink = is_removing_overwrite(app, holder.id) ? colours.text_muted : palette::legible(colours.danger);
    if (holder.id != channel.guild_id && text_link(ui, "Remove", ink).clicked())
      app.later([id = holder.id](App& app) { remove_overwrite(app, id); });
    paint_line(ui, {head.min.x, head.center().y}, holder.name, fonts::bold(16), colours.header_primary,
               ui.available_width());
  });
  ui.space(4);
  description(ui, "✗ denies a permission, / leaves it to the server's role settings, ✓ allows it.");
  PermissionOverwrite& edit = settings_frame::draft(app, overwrite_for(channel, holder.id), save_overwrite,
                                                    routes::merged_overwrite, holder.id);
  draw_overwrite_rows(ui, edit, channel.type, mine);
}

void draw_overwrites(App& app, Ui& ui, const Channel& channel, Permissions mine) {
  const std::vector<Holder> holders = holders_of(app.store(), channel);
  auto& selection = state<Selection>(app).holder;
  if (std::ranges::count(holders, selection, &Holder::id) == 0) selection = channel.guild_id;
  const Holder& selected = *std::ranges::find(holders, selection, &Holder::id);

  std::vector<ColumnEntry> entries;
  for (const Holder& holder : holders) entries.push_back({holder.id, holder.name, holder.colour});
  const auto clicked = server_settings::draw_beside_column(
      ui, {.width = 190, .gap = 20, .entries = entries, .selected = selected.id},
      [&](Ui& ui) { draw_column_head(app, ui, channel); },
      [&](Ui& ui) { draw_holder(app, ui, channel, selected, mine); });
  if (clicked) select_holder(app, *clicked);
}

void draw_permissions_tab(App& app, Ui& ui) {
  const Channel* channel = shown_channel(app);
  if (!channel) return;
  const bool is_category = channel->type == ChannelType::Category;
  // Users may give and take the permissions that they have in the whole server or in this channel.
  const Permissions here = store::my_channel_permissions(app.store(), channel->id).value_or(Permissions{});
  const Permissions mine{store::guild_permissions(app.store(), *channel->guild_id).bits | here.bits};
  page_title(ui, is_category ? "Category Settings" : "Channel Permissions");
  description(ui, is_category ? "Use permissions to customize who can do what in this category."
                              : "Use permissions to customize who can do what in this channel.");
  ui.space(20);
  if (const Channel* category = channel->parent_id ? store::channel(app.store(), *channel->parent_id) : nullptr)
    draw_sync_card(app, ui, *channel, *category);
  draw_private_switch(app, ui, *channel, mine);
  separator(ui, 16);
  ui.space(12);
  field_label(ui, "ADVANCED PERMISSIONS");
  ui.space(8);
  draw_overwrites(app, ui, *channel, mine);
}

bool has_own_permissions(const store::Store& store, Snowflake id) {
  return store::is_granted(store, id, MANAGE_ROLES) && !is_thread(store::channel(store, id)->type);
}

}

constexpr settings_frame::Page PERMISSIONS_TAB{
    .key = "PERMISSIONS", .title = "Permissions", .is_allowed = has_own_permissions, .draw = draw_permissions_tab};

}
