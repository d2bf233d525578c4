#include "ui/invite/invite_dialog.h"

#include <algorithm>
#include <span>

#include "app/navigation.h"
#include "app/people/invites.h"
#include "local/prefs/applied.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/sentence.h"
#include "ui/invite/friend_list.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/channel_icon.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"

namespace ui::invite {
namespace {

constexpr float WIDTH = 480;
constexpr uint8_t DIM = 178;
constexpr uint32_t HOUR = 3600, DAY = 24 * HOUR;

const Choice<uint32_t> EXPIRY_CHOICES[] = {{HOUR / 2, "30 minutes"}, {HOUR, "1 hour"}, {6 * HOUR, "6 hours"},
                                           {12 * HOUR, "12 hours"},  {DAY, "1 day"},   {7 * DAY, "7 days"},
                                           {30 * DAY, "30 days"},    {0, "Never"}};
const Choice<uint32_t> MAX_USES_CHOICES[] = {{0, "No limit"}, {1, "1 use"},    {5, "5 uses"},    {10, "10 uses"},
                                             {25, "25 uses"}, {50, "50 uses"}, {100, "100 uses"}};

struct InviteDialogState {
  std::optional<app::LinkSettings> editor;  // while the link's settings are shown
  FriendList friends;
  std::optional<double> copied_at;
};

const char* expiry_phrase(uint32_t max_age) {
  constexpr std::pair<uint32_t, const char*> PHRASES[] = {{HOUR / 2, "in 30 minutes"}, {HOUR, "in 1 hour"},
                                                          {6 * HOUR, "in 6 hours"},    {12 * HOUR, "in 12 hours"},
                                                          {DAY, "in 1 day"},           {7 * DAY, "in 7 days"}};
  for (const auto& [seconds, phrase] : PHRASES)
    if (seconds == max_age) return phrase;
  return "in 30 days";
}

std::string expiry_sentence(const app::LinkSettings& link) {
  constexpr const char* LASTING[] = {"Your invite link will never expire.",
                                     "Your invite link will never expire, and can be used {n} time.",
                                     "Your invite link will never expire, and can be used {n} times."};
  constexpr const char* EXPIRING[] = {"Your invite link expires {expiry}.",
                                      "Your invite link expires {expiry}, and can be used {n} time.",
                                      "Your invite link expires {expiry}, and can be used {n} times."};
  return i18n::translate_format(
      (link.max_age ? EXPIRING : LASTING)[std::min(link.max_uses, 2u)],
      {{"expiry", i18n::translate(expiry_phrase(link.max_age))}, {"n", std::to_string(link.max_uses)}});
}

void draw_destination(Ui& ui, const store::Store& store, const Channel& channel) {
  const Colour colour = palette::current().interactive_normal;
  const Rect line = ui.allocate({ui.available_width(), 20}).rect;
  Vec2 at{line.min.x, line.center().y};
  for (const auto& [text, gap] : i18n::pieces_of("Recipients will land in {channel}")) {
    if (gap) {
      paint_icon(ui.painter(), at + Vec2{10, 0}, channel_icon(channel.type), 16, colour);
      at.x += 20;
    }
    const std::string_view shown = gap ? store::channel_display_name(store, channel) : text;
    at.x = paint_line(ui, at, shown, fonts::plain(16), colour, line.max.x - at.x).max.x;
  }
}

void draw_link_box(Ui& ui, const app::OfferedInvite& offer, std::optional<double>& copied_at) {
  constexpr double COPIED_SHOWS = 1;
  constexpr Colour COPIED{36, 128, 70, 255};
  const auto& colours = palette::current();
  const Rect box = ui.allocate({ui.available_width(), 40}).rect;
  ui.painter().rect(box, CornerRadii::same(8), palette::black(31), {1, palette::faint(51)});
  constexpr Caption COPY = "Copy", DONE = "Copied";
  const ButtonLook size{.min_size = {73, 30}, .bold = false};
  const float button = std::max(button_width(ui, COPY, size), button_width(ui, DONE, size));
  const auto write = [&](std::string_view text, Colour colour) {
    paint_line(ui, {box.min.x + 11, box.center().y}, text, fonts::plain(16), colour, box.width() - button - 25);
  };
  if (!offer.link.empty())
    write(prefs::applied().hides_invites() ? "•••" : std::string_view(offer.link), colours.text_normal);
  else if (offer.problem)
    write(i18n::translate(offer.problem), palette::legible(colours.danger));
  else
    write(i18n::translate("Creating an invite…"), colours.text_muted);

  const double left = copied_at ? *copied_at + COPIED_SHOWS - ui.input().time : 0;
  ButtonLook look{.enabled = !offer.link.empty(), .bold = false};
  if (left > 0) {
    look.fill = Shades{COPIED, COPIED};
    ui.ctx().request_redraw_after(left);
  }
  const Rect place = Rect::from_size({box.max.x - 5 - button, box.min.y + 5}, {button, size.min_size.y});
  if (!button_at(ui, place, Id::of("invite_copy"), left > 0 ? DONE : COPY, look).clicked()) return;
  ui.ctx().copy_text(offer.link);
  copied_at = ui.input().time;
}

void draw_main_view(App& app, Ui& ui, InviteDialogState& dialog, const app::OfferedInvite& offer,
                    const Channel& channel) {
  const auto& colours = palette::current();
  ui.spacing() = {};
  draw_destination(ui, app.store(), channel);
  ui.space(16);
  text_field(ui, {.text = dialog.friends.search,
                  .id = Id::of("invite_search"),
                  .label = in_field("Search for friends"),
                  .icon = icons::SEARCH,
                  .takes_focus = true});
  draw_friend_list(app, ui, dialog.friends, offer, channel.guild_id);
  separator(ui, 0);
  ui.space(20);
  label(ui, channel.guild_id ? "Or send a server invite link to a friend" : "Or send an invite link to a friend",
        fonts::medium(16), colours.header_primary);
  ui.space(8);
  draw_link_box(ui, offer, dialog.copied_at);
  ui.space(14);
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing().x = 4;
    label(ui, expiry_sentence(offer.settings), fonts::plain(12), colours.text_muted);
    if (inline_link(ui, "Edit invite link.", fonts::plain(12), colours.text_link).clicked())
      dialog.editor = offer.settings;
  });
}

// A group's link lasts a week at most, and has no other limit.
void draw_link_settings(Ui& ui, app::LinkSettings& link, const Channel& channel) {
  constexpr std::span EXPIRIES(EXPIRY_CHOICES);
  const auto up_to_a_week = EXPIRIES.first(6);
  ui.spacing().y = 8;
  field_label(ui, "Expire After");
  select_box<uint32_t>(ui, Id::of("invite_expiry"), link.max_age, channel.guild_id ? EXPIRIES : up_to_a_week,
                       {.width = ui.available_width()});
  if (!channel.guild_id) return;
  ui.space(8);
  field_label(ui, "Max Number of Uses");
  select_box<uint32_t>(ui, Id::of("invite_uses"), link.max_uses, MAX_USES_CHOICES, {.width = ui.available_width()});
  if (channel.type != ChannelType::Voice) return;
  ui.space(8);
  toggle_row(ui, "Invite a Guest", link.is_guests,
             "Guests are automatically kicked when they leave the voice channel. They cannot see other channels in the "
             "server.");
}

void show_link_settings(App& app, Context& ctx, InviteDialogState& dialog, const Channel& channel) {
  const auto answer = modal::show(ctx,
                                  {.id = "invite_settings",
                                   .title = "Server invite link settings",
                                   .confirm = "Generate a New Link",
                                   .width = WIDTH,
                                   .foot = modal::Foot::Halves,
                                   .dim = DIM},
                                  [&](Ui& ui) { draw_link_settings(ui, *dialog.editor, channel); });
  if (answer == modal::Confirmed) {
    dialog.editor->is_unique = true;
    app::offer_invite(app, channel.id, *dialog.editor);
    dialog.copied_at.reset();
  }
  if (answer != modal::Open) dialog.editor.reset();
}

// A server may have nothing but voice channels and forums.
std::optional<Snowflake> entrance_of(const store::Store& store, Snowflake guild) {
  if (const auto text = store::first_text_channel(store, guild)) return text;
  for (const store::ChannelTreeEntry& entry : store::guild_channel_tree(store, guild))
    if (entry.kind == store::ChannelTreeEntry::Channel) return entry.id;
  return {};
}

}

void open_dialog(App& app, Snowflake channel) {
  app.state<InviteDialogState>() = {};
  const bool is_group = !store::guild_of(app.store(), channel);
  app::offer_invite(app, channel, {.max_age = (is_group ? 7 : 30) * DAY});
}

void open_for_server(App& app, Snowflake guild) {
  auto channel = app::place(app).channel;
  if (!channel || store::guild_of(app.store(), *channel) != guild) channel = entrance_of(app.store(), guild);
  if (channel) open_dialog(app, *channel);
}

void draw_dialog(App& app, Context& ctx) {
  const app::OfferedInvite* offer = app::offered_invite(app);
  if (!offer) return;
  const Channel* channel = store::channel(app.store(), offer->channel);
  if (!channel) return app::end_invite_offer(app);
  auto& dialog = app.state<InviteDialogState>();
  if (dialog.editor) return show_link_settings(app, ctx, dialog, *channel);

  const Guild* guild = channel->guild_id ? store::guild(app.store(), *channel->guild_id) : nullptr;
  const std::string_view place =
      guild ? std::string_view(guild->name) : store::channel_display_name(app.store(), *channel);
  const auto answer = modal::show(ctx,
                                  {.id = "invite",
                                   .title = i18n::translate_format("Invite friends to {place}", {{"place", place}}),
                                   .width = WIDTH,
                                   .foot = modal::Foot::None,
                                   .dim = DIM},
                                  [&](Ui& ui) { draw_main_view(app, ui, dialog, *offer, *channel); });
  if (answer == modal::Dismissed) app::end_invite_offer(app);
}

}
