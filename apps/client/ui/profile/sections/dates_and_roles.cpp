/*
 * Tells since when somebody has an account, is in the server and is a friend, and shows their
 * roles. The account date is worked out from the id alone, while the joining date comes from the
 * member and the friendship from the store. draw_account_age and draw_member_dates each serve one
 * surface and return on the others; draw_roles only changes its heading and gaps.
 * draw_app_membership puts both dates into one line and the roles below it.
 */
#include "ui/profile/sections/dates_and_roles.h"

#include <algorithm>

#include "base/text/strings.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "store/relationships.h"
#include "style/fonts.h"
#include "text/format/local_time.h"
#include "text/format/time_texts.h"
#include "ui/profile/profile_body.h"
#include "ui/profile/sections/roles_panel.h"
#include "ui/widgets/app_logo.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/label.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/tooltips.h"

namespace ui::profile {
namespace {

constexpr float ROW = 18, ICON = 16;

std::string profile_date(int64_t unix_ms) {
  return format::date(unix_ms, format::DateLength::Profile);
}

std::string account_date(Snowflake user) {
  // A Snowflake carries its time of creation, so this needs no loaded profile.
  return profile_date(discord::model::created_ms(user));
}

void draw_date(Ui& ui, const ShownPerson& shown, std::string_view date) {
  ui.label(Text(date).font(fonts::plain(14)).colour(shown.colours.text_normal));
}

void draw_server_date(Ui& ui, const ShownPerson& shown, const Guild& guild, int64_t joined) {
  const Response cell = ui.allocate({ICON, ROW});
  const Rect box = Rect::around(cell.rect.center(), {ICON, ICON});
  const std::string icon = media::guild_icon_url(guild, 32);
  // Initials on a plain tile stand in when the server has no icon or when the picture could not be
  // painted.
  if (icon.empty() || !paint_image_fit(ui, box, icon, CornerRadii::same(4))) {
    ui.painter().rect(box, CornerRadii::same(4), palette::faint(41));
    paint_initials(ui, box.center(), text::initials(guild.name, 2), fonts::plain(9), shown.colours.text_normal);
  }
  tooltip(cell, Caption(guild.name));
  draw_date(ui, shown, profile_date(joined));
}

// Since when they have an account, and since when they are in this server.
void draw_both_dates(App& app, Ui& ui, const ShownPerson& shown) {
  ui.row([&](Ui& ui) {
    ui.spacing().x = 4;
    const Response logo = ui.allocate({ICON, ROW});
    paint_app_logo(ui, Rect::around(logo.rect.center(), {ICON, ICON}), quiet_text(shown.colours));
    tooltip(logo, "Discord");
    draw_date(ui, shown, account_date(shown.id()));
    // The guild is read without a test, so a caller must make sure that it is set, as
    // draw_member_dates does.
    const Guild* guild = store::guild(app.store(), *shown.guild);
    const auto joined = shown.member ? format::unix_ms_of(shown.member->joined_at) : std::nullopt;
    // The row ends after the account date if the server is not in the store or the joining date is
    // unknown. Testing this before the dot keeps a separator from standing at the end.
    if (!guild || !joined) return;
    ui.space(4);
    ui.painter().circle(ui.allocate({4, ROW}).rect.center(), 2, quiet_text(shown.colours));
    ui.space(4);
    draw_server_date(ui, shown, *guild, *joined);
  });
}

}

void draw_account_age(Ui& ui, const ShownPerson& shown) {
  if (shown.surface != Surface::Conversation) return;
  ui.space(20);
  const Rect heading = ui.allocate({ui.available_width(), 16}).rect;
  ui.painter().text({heading.min.x, heading.center().y}, LEFT_CENTER, i18n::translate("Member Since"), fonts::bold(12),
                    shown.colours.header_primary);
  ui.space(8);
  info_line(ui, shown.colours, account_date(shown.id()));
}

void draw_member_dates(App& app, Ui& ui, const ShownPerson& shown) {
  if (shown.surface != Surface::Full) return;
  ui.space(24);
  section_heading(ui, shown.colours, "Member Since");
  ui.space(8);
  if (shown.guild)
    draw_both_dates(app, ui, shown);
  else
    info_line(ui, shown.colours, account_date(shown.id()));

  const Relationship* relationship = store::relationship(app.store(), shown.id());
  // Relationships of other types get no date here.
  if (!relationship || relationship->type != RelationshipType::Friend) return;
  const auto since = format::unix_ms_of(relationship->since);
  if (!since) return;
  ui.space(24);
  section_heading(ui, shown.colours, "Friends Since");
  ui.space(8);
  // A time before 1970 is raised to 0, the start of Unix time.
  info_line(ui, shown.colours, profile_date(std::max<int64_t>(*since, 0)));
}

void draw_roles(App& app, Ui& ui, const ShownPerson& shown) {
  if (!shown.member || !shown.guild) return;
  const ServerRoles roles = roles_of(app, shown);
  // Somebody without roles still gets the panel if the viewer may manage them.
  if (roles.held.empty() && !roles.may_manage) return;
  if (shown.surface == Surface::Full) {
    ui.space(24);
    section_heading(ui, shown.colours, "Roles");
    ui.space(6);
  } else if (shown.is_app()) {
    ui.space(12);
    ui.label(Text(i18n::translate("Roles")).font(fonts::bold(12)).colour(shown.colours.header_primary));
    ui.space(10);
  } else {
    // On the remaining surfaces the roles of a person follow without a heading.
    ui.space(14);
  }
  draw_roles_panel(app, ui, shown, roles);
}

void draw_app_membership(App& app, Ui& ui, const ShownPerson& shown) {
  const auto heading = [&](const Caption& caption, float below) {
    ui.space(14);
    label(ui, caption, fonts::bold(12), shown.colours.header_secondary);
    ui.space(below);
  };
  // The pointer is set only when there is a member too, so testing the guild below is enough
  // before reading the joining date or the roles.
  const Guild* guild = shown.guild && shown.member ? store::guild(app.store(), *shown.guild) : nullptr;
  std::string dates = account_date(shown.id());
  // The joining date is appended to the same string, so the line reads as account date, dot,
  // server name, joining date. Without a joining date the account date stands alone.
  if (const auto joined = guild ? format::unix_ms_of(shown.member->joined_at) : std::nullopt)
    dates += "  •  " + guild->name + " " + profile_date(std::max<int64_t>(*joined, 0));
  heading("Member Since", 2);
  draw_date(ui, shown, dates);

  // Only the held roles are copied. The viewer's right to manage them is left out, so the panel
  // gets the default for it, and an empty list ends the card here.
  const ServerRoles roles{.held = guild ? roles_of(app, shown).held : std::vector<const Role*>()};
  if (roles.held.empty()) return;
  heading("Roles", 4);
  draw_roles_panel(app, ui, shown, roles);
}

}
