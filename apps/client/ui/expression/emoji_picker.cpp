#include "ui/expression/emoji_picker.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "media/emoji_images.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/expression/emoji_sections.h"
#include "ui/expression/preview_footer.h"
#include "ui/expression/search_field.h"
#include "ui/expression/skin_tones.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/no_match.h"

namespace ui::expression {
namespace {

std::string picture_of(const ReactionEmoji& emoji, bool moving = false) {
  return emoji.id ? media::custom_emoji_url(*emoji.id, moving && emoji.animated, 48) : emoji::image_url(emoji.name);
}

void note_shown(EmojiPicker& picker, const EmojiItem& item, const Section& section) {
  picker.shown = {fmt::format(":{}:", item.name()), item.emoji, section.guild};
}

// True: it was picked.
bool draw_cell(Ui& ui, const GridCell& cell, const EmojiItem& item, EmojiPicker& picker, bool is_enters_pick) {
  const auto& colours = palette::current();
  const Response response = ui.interact(cell.rect, cell.id, item.locked ? Sense::hover() : Sense::clicks());
  if (response.hovered() || response.gained_focus()) note_shown(picker, item, cell.section);
  if (response.hovered()) {
    ui.painter().rect(cell.rect, CornerRadii::same(4), colours.bg_hover);
    response.cursor(item.locked ? CursorShape::NotAllowed : CursorShape::PointingHand);
  }
  const float side = std::clamp(cell.rect.width() - 8, 20.f, 40.f);
  const Rect place = Rect::around(cell.rect.center(), {side, side});
  Image{.uri = picture_of(item.emoji), .size = place.size(), .fit = Image::Inside}.paint(ui, place);
  if (item.locked) {
    ui.painter().rect(place, CornerRadii::same(2), palette::black(0x99));
    paint_icon(ui.painter(), place.center(), icons::LOCK, 16, colours.interactive_normal);
  }
  response.describe(WidgetNode::Button, item.name());
  const std::string_view spoken = item.emoji.id ? item.name() : std::string_view(item.emoji.name);
  speak_as(ui.ctx(), response, spoken);
  if (is_enters_pick) speak_choice(ui.ctx(), response, spoken);
  return response.clicked();
}

void draw_footer(App& app, Ui& ui, const Rect& rect, const EmojiPicker& picker) {
  const auto& shown = picker.shown;
  if (!shown) return draw_preview_footer(ui, rect, {.title{i18n::translate("Shift-click to pick several.")}});
  Preview preview{.picture = picture_of(shown->emoji, true), .title = shown->name};
  if (const Guild* guild = shown->guild ? store::guild(app.store(), *shown->guild) : nullptr) {
    preview.subtitle = i18n::translate_format("from {name}", {{"name", guild->name}});
    preview.source = icon_of(*guild);
  }
  draw_preview_footer(ui, rect, preview);
}

void draw_jump_button(Ui& ui, const Rect& footer, const SectionGrid& grid) {
  constexpr float WIDTH = 47;
  const auto is_standard = [](const Section& section) { return !section.guild && section.key != 0; };
  const auto target = std::ranges::find_if(grid.sections, is_standard);
  if (target == grid.sections.end()) return;
  const auto& colours = palette::current();
  const Rect rect = Rect::from_size(footer.min, {WIDTH, footer.height()});
  const IconLook look{.glyph = 22,
                      .tooltip = "Scroll to standard emoji",
                      .fill = NO_FILL,
                      .ink = Shades{colours.header_secondary, colours.interactive_hover}};
  if (icon_button_at(ui, rect, grid.id.with("standard"), icons::EMOJI, look).clicked())
    scroll_to_section(ui.ctx(), grid, size_t(target - grid.sections.begin()));
}

size_t columns_of(const Rect& body) {
  constexpr float CELL = 48, FEWEST = 6;
  return size_t(std::max(FEWEST, std::floor(grid_width(body) / CELL)));
}

}

std::optional<PickedEmoji> draw_emoji_picker(App& app, Ui& ui, const Places& places, const EmojiPickerLook& look,
                                             EmojiPicker& picker) {
  constexpr float BESIDE_TONES = 12;
  const Id id = Id::of("emoji_picker", look.id);
  const Rect tones = Rect::anchored({places.search.max.x, places.search.center().y},
                                    {SKIN_TONE_BUTTON, SKIN_TONE_BUTTON}, RIGHT_CENTER);
  Rect field = places.search;
  field.max.x = tones.min.x - BESIDE_TONES;
  const SearchAnswer search = draw_search_field(
      ui, field, {.text = picker.search, .id = look.id, .hint = look.hint, .takes_focus = places.takes_focus});

  const EmojiSections& emoji = emoji_sections(app, {look.channel, picker.search, look.for_reactions});
  const SectionGrid grid{id, emoji.sections, columns_of(places.body)};
  if (search.changed) {
    scroll_to_section(ui.ctx(), grid, 0);
    picker.shown.reset();
    for (const Section& section : emoji.sections)
      if (emoji.best && section.begin <= *emoji.best && *emoji.best < section.end)
        note_shown(picker, emoji.items[*emoji.best], section);
  }
  const EmojiItem* enters_pick = emoji.best ? &emoji.items[*emoji.best] : nullptr;
  std::optional<PickedEmoji> picked;
  if (emoji.sections.empty()) {
    speak_no_match(ui, "No emoji match that search.");
    ui.painter().text({places.body.center().x, places.body.min.y + 60}, CENTER,
                      i18n::translate("No emoji match that search."), fonts::plain(14), palette::current().text_muted);
  } else {
    draw_sections(ui, places.body, grid, [&](Ui& ui, const GridCell& cell) {
      const EmojiItem& item = emoji.items[cell.entry];
      if (draw_cell(ui, cell, item, picker, &item == enters_pick)) picked = {item.emoji, ui.input().modifiers.shift};
    });
  }
  if (search.submitted && enters_pick) picked = PickedEmoji{enters_pick->emoji};
  draw_footer(app, ui, places.footer, picker);
  draw_jump_button(ui, places.footer, grid);
  draw_skin_tones(app, ui, tones, id.with("skin_tone"));
  return picked;
}

}
