#include "ui/embeds/card_text.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "app/messages/mention_names.h"
#include "base/text/characters.h"
#include "media/image_addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/rich_text/markdown_blocks.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/shades.h"

namespace ui::embeds {
namespace {

constexpr float GAP = 8;
constexpr size_t MOST_IN_A_ROW = 3;

constexpr rich_text::TextLook BODY{.size = 14, .line_height = 18};

rich_text::TextLook bold_look(float size, float line_height, Colour colour) {
  return {.size = size, .colour = colour, .line_height = line_height, .one_colour = true, .bold_as_titles = true};
}

rich_text::TextLook field_name_look() {
  return bold_look(14, 18, palette::current().header_primary);
}

std::string in_bold(std::string_view text) {
  if (text::trim(text).empty()) return {};
  std::string bold = "**";
  while (!text.empty()) {
    const size_t marker = std::min(text.find("**"), text.size());
    bold += text.substr(0, marker);
    text.remove_prefix(std::min(marker + 2, text.size()));
  }
  return bold + "**";
}

class CardText {
 public:
  CardText(App& app, Ui& ui, const Message& message, const Embed& embed, float least_width)
      : app_(app), ui_(ui), message_(message), embed_(embed), widest_(ui.available_width()), width_(least_width) {}

  void draw() {
    if (embed_.provider && !embed_.provider->name.empty()) provider(*embed_.provider);
    if (embed_.author && !embed_.author->name.empty()) author(*embed_.author);
    if (!embed_.title.empty()) title();
    if (!embed_.description.empty() && embed_.type != "gifv" && embed_.type != "image") {
      ui_.space(GAP);
      text(ui_, embed_.description, BODY);
    }
    fields();
    ui_.set_min_width(std::min(width_, widest_));
  }

 private:
  void provider(const EmbedNamed& provider) {
    ui_.space(GAP);
    const palette::Palette& colours = palette::current();
    const FontSpec font = fonts::plain(12);
    if (provider.url.empty()) {
      ui_.label(Text(provider.name).font(font).colour(colours.text_normal).own_direction());
      return;
    }
    const auto name =
        Label{.text = Text(provider.name).font(font).own_direction(), .sense = Sense::clicks(), .paint = false}.place(
            ui_);
    const Response& link = name.response;
    const Colour colour = link.down()    ? colours.interactive_active
                          : is_lit(link) ? colours.interactive_hover
                                         : colours.interactive_normal;
    ui_.painter().galley(name.pos, name.galley, colour, colour);
    if (link.hand().describe(WidgetNode::Link, provider.name).clicked()) ui_.ctx().open_url(provider.url);
  }

  void author(const EmbedNamed& author) {
    constexpr float ICON = 24, ICON_ROOM = 32;
    ui_.space(GAP);
    const std::string& icon = author.proxy_icon_url.empty() ? author.icon_url : author.proxy_icon_url;
    const std::string name = app::shown_text(author.name);
    const FontSpec font = fonts::bold(14);
    const float indent = icon.empty() ? 0 : ICON_ROOM;
    const float name_width = std::ceil(text_width(ui_, name, font));
    const Vec2 size{std::min(name_width + indent, widest_), icon.empty() ? 22.f : ICON};
    const Response row = ui_.allocate(size);
    const Colour colour = palette::current().header_primary;
    if (!icon.empty()) {
      const Rect circle = Rect::from_size(row.rect.min, {ICON, ICON});
      Image{.uri = media::still_image_url(icon), .corners = CornerRadii::same(ICON / 2)}.paint(ui_, circle);
    }
    const float left = row.rect.min.x + indent;
    paint_line(ui_, {left, row.rect.center().y}, name, font, colour, row.rect.max.x - left);
    if (author.url.empty()) return void(row.describe(WidgetNode::Label, name));
    const Response link = ui_.interact({{left, row.rect.min.y}, row.rect.max}, row.id.with("link"), Sense::clicks());
    const float bottom = row.rect.max.y - 1;
    if (is_lit(link)) ui_.painter().rect({{left, bottom - 1}, {row.rect.max.x, bottom}}, {}, colour);
    if (link.hand().describe(WidgetNode::Link, name).clicked()) ui_.ctx().open_url(author.url);
  }

  void title() {
    ui_.space(GAP);
    const palette::Palette& colours = palette::current();
    const Colour colour = embed_.url.empty() ? colours.header_primary : colours.text_link;
    const Response title = ui_.scope([&](Ui& ui) { text(ui, in_bold(embed_.title), bold_look(16, 21, colour)); });
    if (embed_.url.empty()) return;
    const Response link = ui_.interact(title.rect, title.id.with("link"), Sense::clicks());
    if (is_lit(link)) ui_.painter().rect({{title.rect.min.x, title.rect.max.y - 1}, title.rect.max}, {}, colour);
    if (link.hand().describe(WidgetNode::Link, embed_.title).clicked()) ui_.ctx().open_url(embed_.url);
  }

  // Up to three inline fields that follow each other share a row.
  void fields() {
    const std::span<const EmbedField> all = embed_.fields;
    std::vector<std::span<const EmbedField>> rows;
    for (size_t at = 0; at < all.size();) {
      size_t count = 0;
      while (count < MOST_IN_A_ROW && at + count < all.size() && all[at + count].is_inline) ++count;
      rows.push_back(all.subspan(at, std::max<size_t>(count, 1)));
      at += rows.back().size();
    }
    float row_width = std::max(width_, ui_.min_rect().width());
    for (const auto row : rows)
      if (row.size() > 1) row_width = std::max(row_width, needed_width(row));
    row_width = std::min(row_width, widest_);
    for (const auto row : rows) {
      ui_.space(GAP);
      if (row.size() == 1)
        field(ui_, row.front());
      else
        field_row(row, row_width);
    }
  }

  float needed_width(std::span<const EmbedField> row) {
    float cell = 0;
    for (const EmbedField& field : row)
      cell = std::max({cell, rich_text::markdown_width(app_, ui_, message_, in_bold(field.name), field_name_look()),
                       rich_text::markdown_width(app_, ui_, message_, field.value, BODY)});
    return float(row.size()) * (std::ceil(cell) + 1) + GAP * float(row.size() - 1);
  }

  void field_row(std::span<const EmbedField> row, float width) {
    const float cell = (width - GAP * float(row.size() - 1)) / float(row.size());
    ui_.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
      ui.spacing().x = GAP;
      for (const EmbedField& next : row)
        ui.sized({cell, 0}, Layout::column(), [&](Ui& ui) {
          ui.set_width(cell);
          ui.spacing() = {};
          field(ui, next);
        });
    });
  }

  void field(Ui& ui, const EmbedField& field) {
    if (!text::trim(field.name).empty()) {
      text(ui, in_bold(field.name), field_name_look());
      ui.space(2);
    }
    if (!text::trim(field.value).empty()) text(ui, field.value, BODY);
  }

  // Once a text wraps, the card gets its full width.
  void text(Ui& ui, std::string_view words, const rich_text::TextLook& look) {
    if (rich_text::draw_markdown(app_, ui, message_, words, look).wrapped) width_ = widest_;
  }

  App& app_;
  Ui& ui_;
  const Message& message_;
  const Embed& embed_;
  const float widest_;
  float width_;
};

}

void draw_card_text(App& app, Ui& ui, const Message& message, const Embed& embed, float least_width) {
  CardText(app, ui, message, embed, least_width).draw();
}

}
