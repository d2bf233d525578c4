#include "ui/rich_text/markdown_blocks.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <fmt/format.h>

#include "app/messages/mention_names.h"
#include "base/text/characters.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/highlight/highlight.h"
#include "text/markdown/markdown.h"
#include "ui/rich_text/inline_spans.h"
#include "ui/rich_text/spoilers.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/shades.h"

namespace ui::rich_text {
namespace {

using markdown::Block;
using markdown::Line;
using markdown::LineKind;

constexpr float LARGE_EMOJI = 48;
constexpr int MOST_LARGE_EMOJI = 27;
constexpr float LINE = 1.375f;  // of the text's size
constexpr float SUBTEXT_SIZE = 14;
constexpr float CODE_SIZE = 14, CODE_LINE = 18;
constexpr float QUOTE_INDENT = 16, QUOTE_BAR_WIDTH = 4;
constexpr float INDENT = 16;     // of a list, for each level
constexpr float NUMBER_GAP = 6;  // between an item's number and its words
constexpr Colour QUOTE_BAR{108, 108, 118, 255};
constexpr Colour CODE_FILL{16, 18, 30, 32};

const Line* as_line(const Block& block) {
  return std::get_if<Line>(&block);
}

bool is_quote(const Block& block) {
  const Line* line = as_line(block);
  return line && line->kind == LineKind::Quote;
}

bool is_item(const Block& block) {
  const Line* line = as_line(block);
  return line && (line->kind == LineKind::Bullet || line->kind == LineKind::Numbered);
}

// The indent of the list that begins at `at`. Numbers of several digits need more than the usual indent, and all items
// of a list are aligned.
float first_indent(Ui& ui, const std::vector<Block>& blocks, size_t at, float size) {
  uint32_t largest = 0;
  for (; at < blocks.size() && is_item(blocks[at]); ++at)
    if (const Line& item = *as_line(blocks[at]); item.kind == LineKind::Numbered)
      largest = std::max(largest, item.number);
  if (largest < 10) return INDENT;
  const std::string widest(std::to_string(largest).size(), '0');  // "10." is wider than "11."
  return std::max(INDENT, std::ceil(text_width(ui, widest + ".", fonts::plain(size)) + NUMBER_GAP));
}

float heading_size(uint8_t level) {
  return level == 1 ? 24 : level == 2 ? 20 : fonts::chat_size();
}

bool is_emoji(const markdown::Span& span) {
  if (const auto* hidden = std::get_if<markdown::TokenInSpoiler>(&span))
    return std::holds_alternative<markdown::CustomEmoji>(hidden->token);
  return std::holds_alternative<markdown::Emoji>(span) || std::holds_alternative<markdown::CustomEmoji>(span);
}

bool only_emoji(const std::vector<Block>& blocks) {
  int count = 0;
  for (const Block& block : blocks) {
    const Line* line = as_line(block);
    if (!line) return false;
    for (const markdown::Span& span : line->spans) {
      if (const auto* text = std::get_if<markdown::Text>(&span)) {
        if (!text::trim(text->text).empty()) return false;
      } else if (is_emoji(span)) {
        if (++count > MOST_LARGE_EMOJI) return false;
      } else {
        return false;
      }
    }
  }
  return count > 0;
}

class BlockColumn {
 public:
  BlockColumn(App& app, Ui& ui, const Message& message, const TextLook& look, const std::vector<Block>& blocks)
      : app_(app), ui_(ui), message_(message), look_(look), blocks_(blocks) {
    const float size = look.size.value_or(fonts::chat_size());
    plain_ = {.size = size,
              .colour = look.colour.value_or(palette::current().text_normal),
              .emoji_size = look.emoji_size.value_or(
                  only_emoji(blocks) ? LARGE_EMOJI : look.line_height.value_or(std::round(LINE * size))),
              .line_height = look.line_height,
              .one_colour = look.one_colour,
              .bold_as_titles = look.bold_as_titles};
  }

  DrawnText draw() {
    for (at_ = 0; at_ < blocks_.size(); ++at_) {
      if (const Line* line = as_line(blocks_[at_]))
        draw_line(*line);
      else
        draw_code(std::get<markdown::CodeBlock>(blocks_[at_]));
    }
    const Line* last = blocks_.empty() ? nullptr : as_line(blocks_.back());
    drawn_.marker_is_missing = look_.is_edited && (!last || last->spans.empty());
    return drawn_;
  }

  float width() {
    float widest = 0;
    for (at_ = 0; at_ < blocks_.size(); ++at_) {
      const Line* line = as_line(blocks_[at_]);
      if (!line) return std::numeric_limits<float>::infinity();
      widest = std::max(widest, indent(*line) + spans_width(app_, ui_, message_, line->spans, look_of(*line)));
    }
    return widest;
  }

 private:
  LineLook look_of(const Line& line) const {
    LineLook look = plain_;
    if (line.kind == LineKind::Heading) {
      look.size = heading_size(line.level);
      look.line_height.reset();
      look.bold = true;
      if (!look_.one_colour) look.colour = palette::current().header_primary;
    } else if (line.kind == LineKind::Subtext) {
      look.size = SUBTEXT_SIZE;
      look.line_height.reset();
      if (!look_.one_colour) look.colour = palette::current().text_muted;
    }
    return look;
  }

  // The indent of the current line's words.
  float indent(const Line& line) {
    if (line.kind == LineKind::Quote) return QUOTE_INDENT;
    if (!is_item(blocks_[at_])) return 0;
    if (at_ == 0 || !is_item(blocks_[at_ - 1])) first_indent_ = first_indent(ui_, blocks_, at_, plain_.size);
    return first_indent_ + INDENT * float(line.level);
  }

  void draw_line(const Line& line) {
    if (line.spans.empty() && line.kind != LineKind::Quote) {
      ui_.space(look_.line_height.value_or(std::round(1.15f * plain_.size)));
      return;
    }
    switch (line.kind) {
    case LineKind::Paragraph:
    case LineKind::Subtext:
      return spans(ui_, line);
    case LineKind::Heading:
      return heading(line);
    case LineKind::Quote:
      return quote(line);
    case LineKind::Bullet:
    case LineKind::Numbered:
      return list_item(line);
    }
  }

  void spans(Ui& ui, const Line& line) {
    const bool ends_edited = look_.is_edited && at_ + 1 == blocks_.size() && !line.spans.empty();
    drawn_.wrapped |= draw_spans(app_, ui, message_, line.spans, look_of(line), ends_edited);
  }

  void heading(const Line& line) {
    ui_.space(at_ == 0 || line.level == 1 ? 8 : line.level == 2 ? 6 : 9);
    spans(ui_, line);
    ui_.space(6);
  }

  // The bars of neighbouring quote lines touch and are rounded at the ends of the group.
  void quote(const Line& line) {
    const bool is_first = at_ == 0 || !is_quote(blocks_[at_ - 1]);
    const bool is_last = at_ + 1 == blocks_.size() || !is_quote(blocks_[at_ + 1]);
    if (!is_first) ui_.space(-ui_.spacing().y);
    Rect bar;
    const Response row = ui_.row([&](Ui& ui) {
      ui.spacing().x = 0;
      bar = ui.allocate({QUOTE_BAR_WIDTH, plain_.line_height.value_or(std::round(LINE * plain_.size))}).rect;
      ui.space(indent(line) - QUOTE_BAR_WIDTH);
      spans(ui, line);
    });
    const float top = is_first ? 2 : 0, bottom = is_last ? 2 : 0;
    ui_.painter().rect({{bar.min.x, row.rect.min.y}, {bar.max.x, row.rect.max.y}}, {top, top, bottom, bottom},
                       QUOTE_BAR);
  }

  void list_item(const Line& line) {
    ui_.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
      ui.spacing().x = 0;
      const Rect cell = ui.allocate({indent(line), plain_.line_height.value_or(plain_.size + 6)}).rect;
      if (line.kind == LineKind::Numbered)
        paint_number(ui.painter(), {cell.max.x - NUMBER_GAP, cell.min.y}, line.number);
      else
        paint_bullet(ui.painter(), {cell.max.x - 13, cell.center().y}, line.level);
      spans(ui, line);
    });
    ui_.space(plain_.line_height ? 4 : 1);
  }

  // Uses the line height of the words beside it, so that both are on one baseline.
  void paint_number(Painter& painter, Vec2 right_top, uint32_t number) const {
    TextJob job;
    job.append(fmt::format("{}.", number), 0,
               {.font = fonts::plain(plain_.size),
                .line_height = plain_.line_height.value_or(std::round(LINE * plain_.size)),
                .colour = plain_.colour});
    const GalleyRef galley = painter.layout(std::move(job));
    painter.galley({right_top.x - galley->rect.width(), right_top.y}, galley, plain_.colour);
  }

  void paint_bullet(Painter& painter, Vec2 center, uint8_t level) const {
    switch (level) {
    case 0:
      return painter.circle(center, 2.6f, plain_.colour);
    case 1:
      return painter.circle(center, 2.3f, {}, {1, plain_.colour});
    default:
      return painter.rect(Rect::around(center, {4.6f, 4.6f}), {}, plain_.colour);
    }
  }

  void draw_code(const markdown::CodeBlock& block) {
    ui_.space(5);
    const float widest = std::min(ui_.available_width() * 0.9f, ui_.ctx().screen_rect().width() / 2);
    if (block.spoiler && !is_revealed(app_, message_.id, *block.spoiler)) return cover_code(block, widest);
    const Frame frame{
        .inner = Margin::same(7), .corners = CornerRadii::same(4), .fill = CODE_FILL, .line = {1, palette::faint(51)}};
    frame.show(ui_, [&](Ui& ui) {
      ui.set_max_width(widest - 16);
      ui.label(highlighted(block, ui.available_width()));
    });
  }

  void cover_code(const markdown::CodeBlock& block, float width) {
    const auto lines = float(1 + std::ranges::count(block.code, '\n'));
    const Response cover = ui_.allocate({width, 16 + CODE_LINE * lines}, Sense::clicks());
    ui_.painter().rect(cover.rect, CornerRadii::same(4), cover_colour(is_lit(cover)));
    cover.hand().describe(WidgetNode::Button, i18n::translate("SPOILER"));
    if (cover.clicked())
      app_.later([id = message_.id, spoiler = *block.spoiler](App& app) { reveal_spoiler(app, id, spoiler); });
  }

  static TextJob highlighted(const markdown::CodeBlock& block, float width) {
    TextJob job{.max_width = width, .fills_rows = true};
    const std::string code = app::shown_text(block.code);
    const auto append = [&](size_t begin, size_t end, uint8_t colour) {
      if (begin == end) return;
      job.append(code.substr(begin, end - begin), 0,
                 {.font = {CODE_SIZE, {.kind = FontFamily::Monospace}},
                  .line_height = CODE_LINE,
                  .colour = palette::current().code_colours[colour]});
    };
    size_t at = 0;
    for (const highlight::Span& span : highlight::highlight_code(block.language, code)) {
      append(at, span.start, 0);
      append(span.start, span.end, highlight::code_colour(span.kind));
      at = span.end;
    }
    append(at, code.size(), 0);
    return job;
  }

  App& app_;
  Ui& ui_;
  const Message& message_;
  const TextLook& look_;
  const std::vector<Block>& blocks_;
  LineLook plain_;
  DrawnText drawn_;
  size_t at_ = 0;
  float first_indent_ = 0;  // of the list that is being drawn
};

}

DrawnText draw_markdown(App& app, Ui& ui, const Message& message, std::string_view text, const TextLook& look) {
  const auto blocks = markdown::parse(text);
  return BlockColumn(app, ui, message, look, blocks).draw();
}

float markdown_width(App& app, Ui& ui, const Message& message, std::string_view text, const TextLook& look) {
  const auto blocks = markdown::parse(text);
  return BlockColumn(app, ui, message, look, blocks).width();
}

}
