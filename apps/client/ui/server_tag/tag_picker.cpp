#include "ui/server_tag/tag_picker.h"

#include <optional>
#include <utility>

#include "app/changes.h"
#include "app/pages.h"
#include "base/text/strings.h"
#include "discord/model/tag_settings.h"
#include "discord/routes/account.h"
#include "discord/routes/guilds.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/remote_image.h"

namespace ui::server_tag::tag_picker {
namespace {

struct Picker {
  std::optional<Rect> button;  // none: closed
};

std::optional<PrimaryGuild> put(App& app, std::optional<PrimaryGuild> tag, AsOf as_of) {
  const auto& me = app.store()->me;
  const auto before = me ? (me->primary_guild ? me->primary_guild : me->clan) : std::nullopt;
  store::set_own_server_tag(app.store(), std::move(tag), as_of);
  return before;
}

void wear(App& app, const GuildProfile* guild) {
  std::optional<PrimaryGuild> tag;
  if (guild)
    tag = PrimaryGuild{
        .identity_guild_id = guild->id, .identity_enabled = true, .tag = guild->tag, .badge = guild->badge_hash};
  app::change(app, routes::wear_server_tag(tag ? tag->identity_guild_id : std::nullopt), tag, put,
              "Couldn't change your server tag: {e}");
}

Response draw_row(Ui& ui, bool selected, std::string_view name) {
  const Response row = list_row(ui, {.name = name,
                                     .height = 38,
                                     .selected = selected,
                                     .kind = WidgetNode::Radio,
                                     .radius = 6,
                                     .fill = Shades{.lit = palette::faint(41)},
                                     .selected_fill = palette::faint(31)});
  if (selected)
    paint_icon(ui.painter(), {row.rect.max.x - 12, row.rect.center().y}, icons::CHECK, 12, palette::current().accent);
  return row;
}

void paint_icon_of(Ui& ui, const Guild& guild, const Rect& box) {
  const std::string icon = media::guild_icon_url(guild, 48);
  if (!icon.empty() && paint_image_fit(ui, box, icon, CornerRadii::same(7))) return;
  ui.painter().rect(box, CornerRadii::same(7), palette::faint(41));
  paint_initials(ui, box.center(), text::initials(guild.name, 2), fonts::plain(9), palette::current().text_normal);
}

void draw_guild(App& app, Ui& ui, const Guild& guild, bool selected) {
  const auto& colours = palette::current();
  const auto profile = app::load(app, routes::guild_profile(guild.id));
  if (profile && profile->tag.empty()) return;
  const Response row = draw_row(ui, selected, guild.name);
  const Vec2 left{row.rect.min.x, row.rect.center().y};
  paint_icon_of(ui, guild, Rect::around(left + Vec2{18, 0}, {24, 24}));
  paint_line(ui, left + Vec2{40, 0}, guild.name, fonts::plain(14), colours.header_primary, row.rect.width() - 140);
  if (!profile) {
    ui.painter().text({row.rect.max.x - 34, left.y}, RIGHT_CENTER, "…", fonts::plain(13), colours.text_muted);
    return;
  }
  const WornTag tag{profile->tag, tag_badge_url(guild.id, profile->badge_hash)};
  paint_server_tag(ui, {row.rect.max.x - 100, left.y}, tag);
  if (!row.clicked()) return;
  app.later([chosen = *profile](App& app) { wear(app, &chosen); });
  popout::close(ui);
}

void draw_list(App& app, Ui& ui) {
  const auto& colours = palette::current();
  const auto& me = app.store()->me;
  const auto worn = me ? server_tag_guild(*me) : std::nullopt;
  bool has_any = false;
  for (const Snowflake id : app.store()->guild_order) {
    const Guild* guild = store::guild(app.store(), id);
    if (!guild || !has_feature(*guild, "GUILD_TAGS")) continue;
    has_any = true;
    draw_guild(app, ui, *guild, worn == id);
  }
  if (!has_any) {
    label(ui, "None of your servers has a tag yet.", fonts::plain(13), colours.text_muted);
    ui.space(6);
  }
  const std::string_view none = i18n::translate("Don't show a tag");
  const Response row = draw_row(ui, !worn, none);
  ui.painter().text({row.rect.min.x + 10, row.rect.center().y}, LEFT_CENTER, none, fonts::plain(14),
                    colours.header_primary);
  if (!row.clicked()) return;
  app.later([](App& app) { wear(app, nullptr); });
  popout::close(ui);
}

}

void toggle(App& app, const Rect& button) {
  auto& picker = app.state<Picker>();
  picker.button = picker.button ? std::nullopt : std::optional(button);
}

bool is_open(App& app) {
  return app.state<Picker>().button.has_value();
}

void draw(App& app, Context& ctx) {
  constexpr float WIDTH = 260, MARGIN = 12, MOST_HEIGHT = 320;
  auto& picker = app.state<Picker>();
  if (!picker.button) return;
  const popout::Popout place{.id = "server_tag_picker",
                             .side = popout::Side::Below,
                             .opener = picker.button,
                             .width = WIDTH + 2 * MARGIN,
                             .frame = frames::popout(MARGIN),
                             .gap = 6};
  const bool stays = popout::show(ctx, place, [&](Ui& ui) {
    ui.spacing().y = 0;
    label(ui, "Server Tag", fonts::plain(12), palette::current().header_secondary);
    ui.space(6);
    const ScrollArea area{.id = Id::of("server_tags"), .max_size = {WIDTH, MOST_HEIGHT}};
    area.show(ui, [&](Ui& ui) { draw_list(app, ui); });
  });
  if (!stays) picker.button.reset();
}

}
