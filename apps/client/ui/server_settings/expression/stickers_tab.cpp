/*
 * Draws the stickers page of a server's settings: a grid of cards, the use of the sticker slots
 * and the boost levels, with a banner for a server at level 0. The grid reads the guild's loaded
 * sticker list and lays out as many columns as the width allows. A click on a card the user may
 * manage opens the sticker dialog, which this page draws last. The cross on such a card asks first
 * and then sends the deletion, whose callback removes the sticker from that same list.
 */
#include <algorithm>
#include <span>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/expression/form_widgets.h"
#include "ui/server_settings/expression/slots.h"
#include "ui/server_settings/expression/sticker_dialog.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/server_settings/row_table.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/sticker_picture.h"

namespace ui::server_settings {
namespace {

using settings_frame::target;

// Together with GAP this gives the grid's step: 140 across and 162 down.
constexpr Vec2 CARD{128, 150};
constexpr float GAP = 12;

// The list is found afresh when the callback runs; if it isn't loaded then, there is nothing to
// remove.
void delete_sticker(App& app, Snowflake id) {
  settings_frame::send(app, routes::delete_sticker(target(app), id), "Couldn't delete the sticker: {e}",
                       [id](App& app) { remove_loaded(app, routes::guild_stickers(target(app)), id); });
}

void draw_get_boosted_banner(Ui& ui) {
  constexpr Colour BOOST_PINK{255, 115, 250, 255};
  const Frame banner{.inner = Margin::xy(16, 16), .corners = CornerRadii::same(8), .fill = palette::faint(15)};
  const Response shown = banner.show(ui, [](Ui& ui) {
    ui.set_min_width(ui.available_width());
    ui.indent(38, [](Ui& ui) {
      label(ui, "Get Boosted", fonts::bold(16), palette::current().header_primary);
      ui.space(4);
      description(ui, "Enjoy more stickers and other perks by boosting your server to Level 1. Each Level unlocks "
                      "more sticker slots and new benefits for everyone.");
    });
  });
  // Painted after the frame, whose rectangle is known only now. The centre is 16 of margin plus
  // half of the icon's 22 from the left, and the text's indent of 38 keeps that place free.
  paint_icon(ui.painter(), {shown.rect.min.x + 27, shown.rect.center().y}, icons::BOOST, 22, BOOST_PINK);
  ui.space(24);
}

// The name ends 8 before the card's right edge. On a card 128 wide it gets 110, or 90 beside an
// emoji.
void paint_name(Ui& ui, const Rect& card, const Sticker& sticker) {
  Vec2 left{card.min.x + 10, card.max.y - 22};
  if (const auto emoji = emoji_image_url({}, form_of(sticker).emoji, false)) {
    paint_inside(ui, Rect::from_size(left - Vec2{0, 8}, {16, 16}), *emoji);
    left.x += 20;
  }
  paint_line(ui, left, sticker.name, fonts::bold(14), palette::current().header_primary, card.max.x - 8 - left.x);
}

void draw_card(App& app, Ui& ui, const Rect& rect, const UploadedSticker& sticker) {
  const bool is_manageable = may_manage(app, sticker.user);
  const Id id = Id::of("sticker_card", sticker.id.value);
  // A card that can't be managed still lights under the pointer but takes no clicks.
  const Response card = ui.interact(rect, id, is_manageable ? Sense::clicks() : Sense::hover());
  // One flag lights the background, the picture and the cross, so they change together.
  const bool lit = is_lit(card) || card.contains_pointer();
  ui.painter().rect(rect, CornerRadii::same(8), palette::faint(lit ? 26 : 15));
  paint_sticker(ui, Rect::around({rect.center().x, rect.min.y + 58}, {96, 96}), {sticker.id, sticker.format_type, lit});
  paint_name(ui, rect, sticker);
  if (!is_manageable) return;

  card.hand().describe(WidgetNode::Button, sticker.name);
  const DeleteButton cross{.center = {rect.max.x - 16, rect.min.y + 16},
                           .what = sticker.name,
                           .is_row_lit = lit,
                           .is_busy = settings_frame::is_sending(app, routes::delete_sticker(target(app), sticker.id))};
  if (lit) ui.painter().circle(cross.center, 12, palette::current().bg_floating);  // the cross is on top of the picture
  // The cross lies within the card, so it is tested first. The `else` keeps one click from both
  // asking about a deletion and opening the editor.
  if (delete_button(ui, id.with("delete"), cross))
    ask_to_delete(app, "Delete Sticker", sticker.name, [id = sticker.id](App& app) { delete_sticker(app, id); });
  else if (card.clicked())
    sticker_dialog::open(app, sticker);
}

void draw_grid(App& app, Ui& ui, std::span<const UploadedSticker> stickers) {
  if (stickers.empty()) return void(description(ui, "No stickers yet. Upload one to get started."));
  // The last card needs no gap after it, so one is added to the width: 548 holds (548 + 12) / 140
  // = 4 columns. The minimum of 1 keeps a very narrow window from dividing by zero below.
  const size_t columns = std::max<size_t>(1, size_t((ui.available_width() + GAP) / (CARD.x + GAP)));
  // Rounded up, so a part-filled last row counts: 9 stickers in 4 columns make 3 rows.
  settings_frame::visible_rows(ui, (stickers.size() + columns - 1) / columns, CARD.y + GAP, [&](Ui& ui, size_t row) {
    // The second condition ends the last row early. With those 9 stickers, row 2 draws index 8 and
    // stops.
    for (size_t column = 0; column < columns && row * columns + column < stickers.size(); ++column) {
      const Rect card = Rect::from_size(ui.cursor() + Vec2{float(column) * (CARD.x + GAP), 0}, CARD);
      draw_card(app, ui, card, stickers[row * columns + column]);
    }
  });
}

void draw_stickers_tab(App& app, Ui& ui) {
  page_title(ui, "Stickers");
  // Depends on the boost level alone, so the banner doesn't wait for the list.
  if (boost_level(app) == 0) draw_get_boosted_banner(ui);
  if (const auto stickers = settings_frame::load(app, routes::guild_stickers(target(app))); !not_loaded(ui, stickers)) {
    if (draw_slots_header(app, ui, STICKER_SLOTS, stickers->size(), "Upload Sticker",
                          sticker_dialog::is_uploading(app)))
      sticker_dialog::open(app);
    draw_grid(app, ui, *stickers);
  }
  draw_boost_levels(app, ui, STICKER_SLOTS, "+{more} Sticker Slots ({total} total)");
  sticker_dialog::draw(app, ui.ctx());
}

}

// Leaving runs the dialog's own close, which empties its editor.
constexpr settings_frame::Page STICKERS_TAB{.key = "STICKERS",
                                            .title = "Stickers",
                                            .is_allowed = may_upload_expressions,
                                            .draw = draw_stickers_tab,
                                            .left = sticker_dialog::close};

}
