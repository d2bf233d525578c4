/*
 * Draws a popout beside a message's sticker and tells where that sticker comes from. While it is
 * open, each frame works out the origin again from the answers that app::load gives, so the
 * contents go from a spinner to a pack or a server as answers arrive. Toggling fills or clears the
 * one shared state, drawing clears it once the popout closes, and the anchor call keeps its
 * rectangle on the picture. Clicks that lead elsewhere close the popout first and put the
 * navigation off with app.later.
 */
#include "ui/expression/sticker_popout.h"

#include <algorithm>
#include <optional>
#include <string>

#include "app/navigation.h"
#include "app/pages.h"
#include "base/json/value.h"
#include "discord/model/lenient.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/expressions.h"
#include "local/prefs/applied.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "store/nitro.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "text/format/service_labels.h"
#include "ui/expression/picker.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/sticker_picture.h"
#include "ui/widgets/tooltips.h"

namespace ui::expression {
namespace {

constexpr float WIDTH = 256, MARGIN = 16;

// There is one of these for the app, so opening a popout replaces the one before. The message
// belongs to its identity: the same sticker in two messages has two openers.
struct StickerPopout {
  std::optional<StickerItem> sticker;  // none: closed
  Snowflake message;
  Rect picture;
  bool shows_more = false;
  static constexpr auto lives = app::Lives::Channel;
};

// Where a sticker comes from. It points into the answers that app::load keeps.
struct Origin {
  enum Kind : uint8_t { Loading, Unreadable, Pack, Server } kind = Loading;
  const json::Value* details = nullptr;  // of the pack or the server, as far as the service gives them
  const Guild* guild = nullptr;          // one of mine
  Snowflake guild_id{};
  bool is_gone = false;  // the service no longer has that pack
};

// A failed request gives a Pack without details, which still gets the general pack text. A list
// without this id gives a Pack that is gone. Until the list has arrived the result is the default,
// Loading.
Origin pack_origin(App& app, std::string_view id) {
  const auto packs = app::load(app, routes::sticker_packs());
  if (packs.error) return {Origin::Pack};
  if (!packs) return {};
  const auto list = (*packs)["sticker_packs"].items();
  const auto pack = std::ranges::find_if(list, [&](const json::Value& pack) { return pack["id"].text() == id; });
  if (pack == list.end()) return {.kind = Origin::Pack, .is_gone = true};
  return {Origin::Pack, &*pack};
}

// Takes up to two requests, one after the other: the sticker itself, then the pack list or the
// sticker's server. A pack id wins over a server id, and a sticker with neither is Unreadable.
Origin origin_of(App& app, Snowflake sticker) {
  const auto answer = app::load(app, routes::sticker(sticker));
  if (answer.error) return {Origin::Unreadable};
  if (!answer) return {};
  if (const auto pack = (*answer)["pack_id"].text(); !pack.empty()) return pack_origin(app, pack);
  const auto guild_id = id_from((*answer)["guild_id"]);
  if (!guild_id) return {Origin::Unreadable};
  Origin origin{Origin::Server, nullptr, store::guild(app.store(), *guild_id), *guild_id};
  // For one of the user's servers that isn't discoverable the store knows enough, so there is no
  // second request and details stays null.
  if (origin.guild && !has_feature(*origin.guild, "DISCOVERABLE")) return origin;
  const auto server = app::load(app, routes::sticker_guild(sticker));
  // Waits only while there is neither an answer nor an error. After an error the origin is still a
  // Server, and draw_server has to cope with details being null.
  if (!server && !server.error) return {};
  origin.details = server.value;
  return origin;
}

void draw_text(Ui& ui, const Caption& text, const FontSpec& font, Colour colour, float width = WIDTH) {
  ui.label(ui.painter().layout(text.shown(), font, colour, width));
}

bool draw_button(Ui& ui, const Caption& name) {
  const ButtonLook look{.kind = ButtonKind::Neutral,
                        .min_size = {WIDTH, 32},
                        .bold = false,
                        .fill = Shades{palette::faint(31), palette::faint(41)},
                        .line = {1, palette::faint(10)}};
  return button(ui, name, look).clicked();
}

// Under OnInteraction a sticker moves only while hovered. The default of true lets the picture in
// draw_info move without a pointer over it; the small stickers pass their real hover state.
StickerPicture picture_of(const StickerItem& sticker, bool hovered = true) {
  const auto animate = prefs::applied().chat.animate_stickers;
  return {.id = sticker.id,
          .format = sticker.format_type,
          .moving = animate == prefs::AnimateStickers::Always ||
                    (hovered && animate == prefs::AnimateStickers::OnInteraction)};
}

void draw_info(Ui& ui, const StickerItem& sticker, const Caption& text) {
  constexpr float PICTURE = 48, GAP = 10;
  ui.row([&](Ui& ui) {
    ui.spacing().x = GAP;
    paint_sticker(ui, ui.allocate({PICTURE, PICTURE}).rect, picture_of(sticker));
    // The text gets what the picture and the gap leave of the width: 256 - 48 - 10 = 198.
    draw_text(ui, text, fonts::plain(14), palette::current().text_normal, WIDTH - PICTURE - GAP);
  });
}

// Keeps the service's order and leaves out the shown sticker and entries without a readable id.
// These don't count towards `most`, so later entries take their places. A missing or unreadable
// format falls back to PNG instead of dropping the sticker.
std::vector<StickerItem> other_stickers(const json::Value& details, Snowflake shown, size_t most) {
  std::vector<StickerItem> stickers;
  for (const json::Value& each : details["stickers"].items())
    if (const auto id = id_from(each["id"]); id && *id != shown && stickers.size() < most)
      stickers.push_back({*id, std::string(each["name"].text()),
                          uint8_t(taken<uint64_t>(each["format_type"]).value_or(sticker_format::PNG))});
  return stickers;
}

void draw_small_sticker(Ui& ui, const Rect& rect, const StickerItem& sticker) {
  // Has to come before painting, because the hover state decides whether the picture moves. The id
  // is made from the sticker's, which keeps neighbours in a row apart.
  const Response picture = ui.interact(rect, Id::of("pack_sticker", sticker.id), Sense::hover());
  paint_sticker(ui, rect, picture_of(sticker, picture.hovered()));
  tooltip(picture.describe(WidgetNode::Image, sticker.name), std::string_view(sticker.name));
}

// A pack that is gone or couldn't be loaded has no details and ends after the sentence. Otherwise
// up to three other stickers follow, and a button to the picker where one can be opened.
void draw_pack(App& app, Ui& ui, const StickerItem& sticker, const Origin& origin) {
  constexpr float SIDE = 80;
  const auto& colours = palette::current();
  const json::Value* pack = origin.details;
  const std::string_view name = pack ? (*pack)["name"].text() : std::string_view();
  const char* text = origin.is_gone ? "This is a {pack_name} sticker. They are no longer available."
                                    : "This is a {pack_name} sticker.";
  draw_text(ui, std::string_view(sticker.name), fonts::bold(16), colours.header_primary);
  ui.space(2);
  // With no pack name to show, the sentence names Discord in its place.
  draw_text(ui, i18n::translate_format(text, {{"pack_name", name.empty() ? "Discord" : name}}), fonts::plain(14),
            colours.text_normal);
  if (!pack) return;
  if (const auto stickers = other_stickers(*pack, sticker.id, 3); !stickers.empty()) {
    ui.space(8);
    const Rect row = ui.allocate({WIDTH, SIDE}).rect;
    // Spreads the pictures from the left edge to the right. Three get a step of (256 - 80) / 2 =
    // 88 and start at 0, 88 and 176; two start at 0 and 176. A single one must not reach the
    // division, which would be by zero.
    const float step = stickers.size() > 1 ? (WIDTH - SIDE) / float(stickers.size() - 1) : SIDE;
    for (size_t i = 0; i < stickers.size(); ++i)
      draw_small_sticker(ui, Rect::from_size(row.min + Vec2{float(i) * step, 0}, {SIDE, SIDE}), stickers[i]);
  }
  const auto channel = app::place(app).channel;
  // The picker needs a channel and a message box to hang from, so without either there is no
  // button.
  if (!channel || !app.state<PickerAnchor>().message_box.positive()) return;
  ui.space(16);
  if (!draw_button(ui, "View More Stickers")) return;
  popout::close(ui);
  // The channel is captured by value, since the lambda outlives this call. Toggling is right only
  // while the sticker tab isn't open; the check keeps the click from toggling an open one.
  app.later([channel = *channel](App& app) {
    if (!is_picker_open(app, Tab::Stickers)) toggle_picker(app, channel, Tab::Stickers);
  });
}

// format::sticker_info picks the wording from these facts. can_join rests on details alone, so it
// is true only if the service gave an answer about the server.
Caption server_text(App& app, const Origin& origin) {
  const bool has_nitro = store::has_nitro(app.store());
  return Caption(format::sticker_info(has_nitro, {.is_member = bool(origin.guild),
                                                  .is_here = app::place(app).guild == origin.guild_id,
                                                  .can_join = bool(origin.details)}));
}

// The sticker's server; a click opens it if the user is a member.
void draw_server_card(App& app, Ui& ui, const Origin& origin) {
  constexpr float ICON = 32, GAP = 10;
  const auto& colours = palette::current();
  // The store's name and icon go before the service's. Without a guild, details is read unchecked:
  // draw_server has returned by then if both are null.
  const std::string name(origin.guild ? std::string_view(origin.guild->name) : (*origin.details)["name"].text());
  Guild shown{.id = origin.guild_id, .name = name};
  shown.icon = origin.guild ? origin.guild->icon : std::string((*origin.details)["icon"].text());
  // The count also picks the status line: with it the server is shown as discoverable, without it
  // as invite-only.
  const auto online = origin.details ? taken<uint64_t>((*origin.details)["approximate_presence_count"]) : std::nullopt;

  const Response card = ui.allocate({WIDTH, 38}, origin.guild ? Sense::clicks() : Sense::hover());
  const Rect icon = Rect::from_size({card.rect.min.x, card.rect.center().y - ICON / 2}, {ICON, ICON});
  paint_server_icon(ui, icon, media::guild_icon_url(shown, 64), name, IconShape::Rounded);
  const Vec2 at{icon.max.x + GAP, card.rect.min.y};
  Painter painter = ui.painter_at(card.rect);
  // In a card 256 wide the name has 256 - 32 - 10 = 214 left, so it ends at the card's edge.
  paint_line(ui, at + Vec2{0, 10}, name, fonts::bold(16), colours.header_primary, card.rect.max.x - at.x);
  const std::string status = online ? i18n::translate_format("{n} Online", {{"n", format::thousands(*online)}}) +
                                          " • " + std::string(i18n::translate("Discoverable Server"))
                                    : std::string(i18n::translate("Invite-Only Server"));
  painter.text({at.x, card.rect.max.y}, LEFT_BOTTOM, status, fonts::plain(12), colours.text_muted);
  // The order matters: without membership this returns before the card gets a hand cursor or is
  // described as a button.
  if (!origin.guild || !card.hand().describe(WidgetNode::Button, name).clicked()) return;
  popout::close(ui);
  app.later([guild = origin.guild_id](App& app) { app::open_guild(app, guild); });
}

// shows_more refers to the popout's own state, so the list stays unfolded from frame to frame
// until the popout closes or another one opens. Without other stickers even the row is left out.
void draw_more_stickers(Ui& ui, const json::Value& server, Snowflake shown, bool& shows_more) {
  const auto stickers = other_stickers(server, shown, 12);
  if (stickers.empty()) return;
  const auto& colours = palette::current();
  ui.space(8);
  const Response row = ui.allocate({WIDTH, 18}, Sense::clicks());
  const Colour colour = is_lit(row) ? colours.interactive_hover : colours.text_muted;
  const Rect text = ui.painter().text({row.rect.min.x, row.rect.center().y}, LEFT_CENTER,
                                      i18n::translate("Show More Stickers"), fonts::plain(12), colour);
  paint_icon(ui.painter(), {text.max.x + 10, row.rect.center().y},
             shows_more ? icons::CHEVRON_DOWN : icons::CHEVRON_RIGHT, 9, colour);
  // The arrow is already painted here, so after a click it turns in the next frame, while the
  // stickers below follow the new value at once.
  if (row.hand().describe(WidgetNode::Button, i18n::translate("Show More Stickers")).clicked())
    shows_more = !shows_more;
  if (!shows_more) return;
  ui.space(4);
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {4, 8};
    // Six cells fit in a row: 6 * 36 + 5 * 4 = 236 of 256. The twelve stickers at most thus fill
    // two rows.
    for (const StickerItem& sticker : stickers)
      draw_small_sticker(ui, Rect::around(ui.allocate({36, 32}).rect.center(), {32, 32}), sticker);
  });
}

void draw_nitro_offer(App& app, Ui& ui) {
  const ButtonLook look{
      .min_size = {WIDTH, 32}, .bold = false, .fill = Shades{{0xA3, 0x5B, 0xDB, 255}, {0x8F, 0x4A, 0xC9, 255}}};
  ui.space(16);
  if (!button(ui, "Get Nitro", look).clicked()) return;
  popout::close(ui);
  app.later([](App& app) { app::open_home_page(app, app::HomePage::Nitro); });
}

// The sentence is drawn in any case, the rest only if there is a server to show. The list of
// further stickers is for servers the user isn't in; there the early return guarantees that
// details isn't null.
void draw_server(App& app, Ui& ui, const StickerItem& sticker, const Origin& origin, bool& shows_more) {
  draw_info(ui, sticker, server_text(app, origin));
  if (!origin.guild && !origin.details) return;
  if (!store::has_nitro(app.store())) draw_nitro_offer(app, ui);
  ui.space(16);
  draw_text(ui, origin.guild ? "This sticker is from" : "Get this sticker from", fonts::plain(14),
            palette::current().text_normal);
  ui.space(8);
  draw_server_card(app, ui, origin);
  if (!origin.guild) draw_more_stickers(ui, *origin.details, sticker.id, shows_more);
}

// The popout must hold a sticker, which draw_sticker_popout checks before it gets here.
void draw_contents(App& app, Ui& ui, StickerPopout& popout) {
  // With no spacing of its own, the gaps between the parts are just the ui.space calls.
  ui.spacing() = {};
  const Origin origin = origin_of(app, popout.sticker->id);
  switch (origin.kind) {
  case Origin::Loading:
    paint_spinner(ui, Rect::around(ui.allocate({WIDTH, 68}).rect.center(), {20, 20}));
    return;
  case Origin::Unreadable:
    return draw_info(ui, *popout.sticker, Caption(format::sticker_info(false, {})));
  case Origin::Pack:
    return draw_pack(app, ui, *popout.sticker, origin);
  case Origin::Server:
    return draw_server(app, ui, *popout.sticker, origin, popout.shows_more);
  }
}

}

// Clears the state in both cases. The same sticker in the same message thus closes its popout; any
// other opener starts afresh, with the further stickers folded again.
void toggle_sticker_popout(App& app, const StickerItem& sticker, const Rect& picture, Snowflake message) {
  auto& popout = app.state<StickerPopout>();
  const bool is_open = popout.sticker && popout.sticker->id == sticker.id && popout.message == message;
  popout = {};
  if (!is_open) popout = {.sticker = sticker, .message = message, .picture = picture};
}

// The rectangle given on opening would go stale as soon as the messages scroll, so the sticker
// that owns the popout renews it whenever it is drawn. Other stickers change nothing.
bool anchor_sticker_popout(App& app, Snowflake sticker, Snowflake message, const Rect& picture) {
  auto& popout = app.state<StickerPopout>();
  const bool is_open = popout.sticker && popout.sticker->id == sticker && popout.message == message;
  if (is_open) popout.picture = picture;
  return is_open;
}

void draw_sticker_popout(App& app, Context& ctx) {
  constexpr char ID[] = "sticker_popout";
  constexpr float BESIDE = 8;
  auto& popout = app.state<StickerPopout>();
  if (!popout.sticker) return;
  // The height comes from the area that the context knows under this id, or is 0 if it knows none.
  // A picture from y 300 to 460 has its middle at 380, so a popout 200 high starts at 280, centred
  // beside it.
  const float height = ctx.area_rect(Id::of(std::string_view(ID))).value_or(Rect{}).height();
  const popout::Popout place{.id = ID,
                             .at = {popout.picture.max.x + BESIDE, popout.picture.center().y - height / 2},
                             .opener = popout.picture,
                             .width = WIDTH + 2 * MARGIN,
                             .frame = frames::popout(MARGIN)};
  // The contents work on the state itself, so a click in them can change shows_more. When show
  // returns false, clearing the state is what keeps the popout from coming back in the next frame.
  if (!popout::show(ctx, place, [&](Ui& ui) { draw_contents(app, ui, popout); })) popout = {};
}

}
