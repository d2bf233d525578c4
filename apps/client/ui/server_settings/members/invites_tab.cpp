#include <fmt/format.h>

#include "app/messages/mention_names.h"
#include "app/pages.h"
#include "discord/routes/invites.h"
#include "store/channels.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/row_table.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::server_settings {
namespace {

using settings_frame::target;
using InviteList = routes::Route<std::vector<ActiveInvite>>;

constexpr float ROW = 60, AVATAR = 48;  // with its margins

struct Columns {
  // In a narrow window, the inviter's column shrinks and finally disappears, so that the times don't run into the
  // cross.
  explicit Columns(float width) {
    expires = std::min(0.8f * width, width - 116);
    uses = std::min(0.68f * width, expires - 64);
    code = std::min(0.46f * width, uses - 88);
    if (code < AVATAR) code = 0;
  }
  bool has_inviter() const { return code > 0; }

  float code, uses, expires;
};

void revoke(App& app, const InviteList& list, const std::string& code) {
  settings_frame::send(app, routes::revoke_invite(code), "Couldn't revoke the invite: {e}", [list, code](App& app) {
    if (auto* invites = app::find_loaded(app, list))
      std::erase_if(*invites, [&](const ActiveInvite& invite) { return invite.code == code; });
  });
}

void paint_inviter(Ui& ui, const TableRow& row, const ActiveInvite& invite, std::string_view channel) {
  const palette::Palette& colours = palette::current();
  const std::string_view name = invite.inviter ? display_name(*invite.inviter) : i18n::translate("Unknown");
  paint_avatar(ui, Rect::around(row.at(20), {32, 32}), invite.inviter ? avatar_url(*invite.inviter, 64) : "", name);

  const float room = Columns(row.rect.width()).code - 8 - AVATAR;
  const bool has_two_lines = !channel.empty();
  const Vec2 left = row.at(AVATAR);
  paint_line(ui, left - Vec2{0, has_two_lines ? 9.f : 0}, name, fonts::plain(15), colours.header_primary, room);
  if (has_two_lines)
    paint_line(ui, left + Vec2{0, 10}, fmt::format("#{}", channel), fonts::plain(13), colours.text_muted, room);
}

void draw_row(App& app, Ui& ui, const InviteList& list, const ActiveInvite& invite, bool names_channel) {
  const TableRow row = table_row(ui, ROW);
  const Columns at(row.rect.width());
  const Channel* channel = store::channel(app.store(), invite.channel.id);
  if (at.has_inviter())
    paint_inviter(ui, row, invite, !names_channel ? "" : channel ? channel->name : invite.channel.name);
  paint_cell(ui, row.at(at.code), app::shown_invite_code(invite.code), at.uses - at.code - 8);
  const std::string uses =
      invite.max_uses ? fmt::format("{}/{}", invite.uses, invite.max_uses) : std::to_string(invite.uses);
  paint_cell(ui, row.at(at.uses), uses, at.expires - at.uses - 4);
  paint_cell(ui, row.at(at.expires), format::time_left(invite.expires_at), row.rect.width() - at.expires);
  if (!invite.expires_at.empty()) ui.ctx().request_redraw_after(1);

  const DeleteButton cross{.center = row.from_right(18),
                           .what = invite.code,
                           .is_row_lit = row.is_lit,
                           .is_busy = settings_frame::is_sending(app, routes::revoke_invite(invite.code)),
                           .tooltip = "Revoke invite"};
  if (delete_button(ui, Id::of("revoke_invite", std::string_view(invite.code)), cross)) revoke(app, list, invite.code);
}

void draw_invites(App& app, Ui& ui, const InviteList& list, bool names_channels) {
  page_title(ui, "Invites");
  description(ui, "Here's a list of all active invite links. You can revoke any one.");
  ui.space(20);
  const auto invites = settings_frame::load(app, list);
  if (not_loaded(ui, invites)) return;
  if (invites->empty())
    return empty_notice(ui, "No invites yet",
                        "Invite links people create show up here, until they expire or you revoke them.");

  const Columns at(ui.available_width());
  if (at.has_inviter())
    table_header(ui, {{"INVITER", 0}, {"INVITE CODE", at.code}, {"USES", at.uses}, {"EXPIRES", at.expires}});
  else
    table_header(ui, {{"INVITE CODE", 0}, {"USES", at.uses}, {"EXPIRES", at.expires}});
  settings_frame::visible_rows(ui, invites->size(), ROW,
                               [&](Ui& ui, size_t row) { draw_row(app, ui, list, (*invites)[row], names_channels); });
}

bool may_see_channel_invites(const store::Store& store, Snowflake id) {
  const Channel* channel = store::channel(store, id);
  return channel && !is_thread(channel->type) && channel->type != ChannelType::Category &&
         store::is_granted(store, id, MANAGE_CHANNELS);
}

}

constexpr settings_frame::Page INVITES_TAB{
    .key = "INVITES", .title = "Invites", .is_allowed = has_any<MANAGE_GUILD>, .draw = [](App& app, Ui& ui) {
      draw_invites(app, ui, routes::guild_invites(target(app)), true);
    }};

constexpr settings_frame::Page CHANNEL_INVITES_TAB{
    .key = "INVITES", .title = "Invites", .is_allowed = may_see_channel_invites, .draw = [](App& app, Ui& ui) {
      draw_invites(app, ui, routes::channel_invites(target(app)), false);
    }};

}
