#include "ui/rich_text/inline_spans.h"

#include <algorithm>
#include <cmath>

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/wishes/people.h"
#include "base/text/characters.h"
#include "base/text/shorten.h"
#include "base/text/strings.h"
#include "local/prefs/applied.h"
#include "media/emoji_images.h"
#include "media/image_addresses.h"
#include "store/channels.h"
#include "store/names.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/rich_text/mention_names.h"
#include "ui/rich_text/spoilers.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"

namespace ui::rich_text {
namespace {

constexpr Colour CODE_FILL{16, 18, 30, 32};
constexpr Colour MENTION{169, 187, 255, 255};
constexpr Colour MENTION_ON_GRADIENT{187, 200, 255, 255};
constexpr float NATURAL_LINE = 1.375f;  // of the text's size

Colour translucent(Colour colour, uint8_t alpha) {
  return Colour{colour.r, colour.g, colour.b, 255}.scaled(float(alpha) / 255);
}

// Paints the fill behind each row of a text that has been laid out.
void paint_rows(Ui& ui, const Label::Output& text, Colour fill) {
  for (const auto& row : text.galley->rows)
    if (row.rect.width() > 0.5f) ui.painter().rect(row.rect.moved(text.pos).grown(0, 1), CornerRadii::same(4), fill);
}

std::string without_variation_selectors(std::string_view text) {
  return text::keep(text, [](char32_t c) { return c != 0xFE0E && c != 0xFE0F; });
}

// A text on a background of its own.
struct Chip {
  std::string_view text;
  FontSpec font;
  float height = 0;
  float margin = 0;                    // at its left and right
  float indent = 0;                    // before the first letter
  std::optional<float> line_height{};  // none: that of the text around it
  bool stays_together = false;         // where a whole line can hold it
  Sense sense = Sense::hover();
};

struct PlacedChip {
  struct Part {
    std::string_view text;
    Rect box;
  };
  std::vector<Part> parts;  // one in each line that it takes
  Response response;
};

struct Pill {
  std::string text;
  const char* icon = "";
  std::optional<Colour> colour{};
  bool clickable = false;
};

class SpanRow {
 public:
  SpanRow(App& app, Ui& ui, const Message& message, const LineLook& look)
      : app_(app), ui_(ui), message_(message), look_(look) {}

  void operator()(const markdown::Text& span) {
    const FontFamily family = family_of(span.style);
    const Colour colour = colour_of(span.style);
    if (!span.style.spoiler && span.style.code) return code(span.text, colour);

    Text text = Text(without_variation_selectors(span.text))
                    .font({look_.size, family})
                    .colour(colour)
                    .line_height(line_height());
    std::move(text).underline(span.style.underline).strike(span.style.strike);
    if (span.style.spoiler)
      spoiler(std::move(text), *span.style.spoiler, colour);
    else
      ui_.label(std::move(text));
  }

  void operator()(const markdown::Link& span) {
    const FontFamily family = fonts::emphasis_font_family(span.style.bold, span.style.italic);
    Text text =
        Text(span.text).font({look_.size, family}).colour(palette::current().text_link).line_height(line_height());
    if (is_hidden(span.style)) return spoiler(std::move(text), *span.style.spoiler, {});
    std::move(text).underline(span.style.underline || prefs::applied().chat.underline_links);
    ui_.hyperlink(std::move(text), span.url).tooltip(span.url);
  }

  void operator()(const markdown::UserMention& span) {
    const Response chip =
        pill({.text = "@" + mention_display_name(app_.store(), message_, span.id), .clickable = true});
    const User* user = mentioned_user(app_.store(), message_, span.id);
    if (!user || !chip.clicked()) return;
    const Vec2 beside{chip.rect.max.x + 8, chip.rect.min.y};
    app_.later(wishes::ToggleUserPopout{*user, store::guild_of(app_.store(), message_), beside});
  }

  void operator()(const markdown::ChannelMention& span) {
    const Channel* channel = store::channel(app_.store(), span.id);
    const bool has_voice = channel && (channel->type == ChannelType::Voice || channel->type == ChannelType::Stage);
    const Response chip = pill({.text = std::string(store::channel_name(app_.store(), span.id)),
                                .icon = has_voice ? icons::VOICE_CHANNEL : icons::TEXT_CHANNEL,
                                .clickable = channel != nullptr});
    if (chip.clicked()) app_.later([id = span.id](App& app) { open(app, id); });
  }

  void operator()(const markdown::RoleMention& span) {
    const Snowflake role[] = {span.id};
    const auto rgb = store::member_color(app_.store(), store::guild_of(app_.store(), message_), role).value_or(0);
    pill({.text = role_mention(app_.store(), message_, span.id),
          .colour = rgb ? std::optional(colour_math::from_rgb(rgb)) : std::nullopt});
  }

  void operator()(const markdown::MassMention& span) { pill({.text = std::string(span.text)}); }

  void operator()(const markdown::SlashCommand& span) {
    if (pill({.text = "/" + span.name, .clickable = true}).clicked())
      app_.later([text = "/" + span.name](App& app) {
        const auto channel = app::place(app).channel;
        if (!channel) return;
        app::draft(app, *channel).text.clear();
        auto& orders = app.state<app::ComposerOrders>();
        orders.insert = text;
        orders.focus = true;
      });
  }

  void operator()(const markdown::GuildNav& span) {
    pill({.text = std::string(i18n::translate(span.label)), .clickable = true});
  }

  void operator()(const markdown::CustomEmoji& span) {
    picture(media::custom_emoji_url(span.id, span.animated, 96)).tooltip(":" + span.name + ":");
  }

  void operator()(const markdown::Emoji& span) {
    if (is_hidden(span.style)) return cover({look_.emoji_size, look_.emoji_size}, *span.style.spoiler);
    picture(emoji::image_url(span.text));
  }

  void operator()(const markdown::TokenInSpoiler& span) {
    if (is_revealed(app_, message_.id, span.spoiler)) return std::visit(*this, span.token);
    const bool is_emoji = std::holds_alternative<markdown::CustomEmoji>(span.token);
    cover(is_emoji ? Vec2{look_.emoji_size, look_.emoji_size} : Vec2{4 * look_.size, line_height()}, span.spoiler);
  }

  void operator()(const markdown::Timestamp& span) {
    const std::string text = format::timestamp_tag(span.seconds, span.style);
    const FontSpec font = fonts::plain(look_.size);
    const PlacedChip chip = place_chip(
        {.text = text, .font = font, .height = ui_.ctx().row_height(font), .margin = 2, .stays_together = true});
    for (const auto& [words, box] : chip.parts) {
      ui_.painter().rect(box, CornerRadii::same(3), palette::faint(31));
      ui_.painter().text(Vec2{box.min.x + 2, box.center().y}, LEFT_CENTER, words, font, look_.colour);
    }
    if (const std::string full = format::full_time(span.seconds); !full.empty()) chip.response.tooltip(full);
  }

 private:
  float line_height() const { return look_.line_height.value_or(std::round(NATURAL_LINE * look_.size)); }

  // As high as the line, so that what begins it stands level with the words that follow.
  Response place(Vec2 size, Sense sense = Sense::hover()) {
    return ui_.allocate({size.x, std::max(size.y, line_height())}, sense);
  }

  static void open(App& app, Snowflake id) {
    const Channel* channel = store::channel(app.store(), id);
    if (!channel) return;
    app::open_view(app, store::guild_of(app.store(), id), id);
  }

  bool is_hidden(const markdown::Style& style) const {
    return style.spoiler && !is_revealed(app_, message_.id, *style.spoiler);
  }

  FontFamily family_of(const markdown::Style& style) const {
    const bool bold = style.bold || look_.bold;
    if (bold && !style.italic && look_.bold_as_titles) return fonts::bold(look_.size).family;
    return fonts::emphasis_font_family(bold, style.italic);
  }

  Colour colour_of(const markdown::Style& style) const {
    const bool bold = style.bold || look_.bold;
    return bold && !look_.one_colour ? palette::current().header_primary : look_.colour;
  }

  void reveal_on_click(const Response& response, uint64_t spoiler) {
    response.hand();
    if (response.clicked()) app_.later([id = message_.id, spoiler](App& app) { reveal_spoiler(app, id, spoiler); });
  }

  void cover(Vec2 size, uint64_t spoiler) {
    const Response box = ui_.allocate(size, Sense::clicks());
    ui_.painter().rect(box.rect.grown(0, 1), CornerRadii::same(4), cover_colour(is_lit(box)));
    reveal_on_click(box.describe(WidgetNode::Button, i18n::translate("SPOILER")), spoiler);
  }

  void spoiler(Text text, uint64_t number, Colour colour) {
    const bool revealed = is_revealed(app_, message_.id, number);
    const auto label =
        Label{.text = std::move(text), .sense = revealed ? Sense::hover() : Sense::clicks(), .paint = false}.place(ui_);
    if (revealed) {
      paint_rows(ui_, label, palette::faint(31));
      ui_.painter().galley(label.pos, label.galley, colour);
    } else {
      paint_rows(ui_, label, cover_colour(is_lit(label.response)));
      reveal_on_click(label.response.describe(WidgetNode::Button, i18n::translate("SPOILER")), number);
    }
  }

  // What each line holds of a chip's text. A word is split where no line has room for it.
  std::vector<std::string_view> lines_of(const Chip& chip) {
    constexpr float SLACK = 0.5f;
    const float around = 2 * chip.margin + chip.indent, width = text_width(ui_, chip.text, chip.font) + around;
    const float rest = ui_.rest_of_line().width(), whole = ui_.max_rect().width();
    if (width <= (chip.stays_together ? whole : rest) + SLACK) return {chip.text};

    TextJob job = TextJob::single(std::string(chip.text), chip.font, drawcore::PLACEHOLDER_COLOUR);
    job.max_width = std::max(whole - around - SLACK, 0.f);
    job.sections.front().leading = whole - rest;
    job.break_on_newline = false;
    std::vector<std::string_view> lines;
    std::string_view left = chip.text;
    for (const auto& row : ui_.painter().layout(std::move(job))->rows) {
      const std::string_view line = text::first_characters(left, row.glyphs.size());
      left.remove_prefix(line.size());
      if (const std::string_view words = text::trim(line); !words.empty()) lines.push_back(words);
    }
    if (lines.empty()) lines.emplace_back();
    return lines;
  }

  PlacedChip place_chip(const Chip& chip) {
    PlacedChip placed;
    Sense sense = chip.sense;
    float indent = chip.indent;
    for (const std::string_view line : lines_of(chip)) {
      const bool is_first = placed.parts.empty();
      if (!is_first) ui_.space(ui_.rest_of_line().width());
      const Vec2 size{text_width(ui_, line, chip.font) + 2 * chip.margin + std::exchange(indent, 0), chip.height};
      const Response part = ui_.allocate({size.x, chip.line_height.value_or(std::max(size.y, line_height()))}, sense);
      placed.parts.push_back({line, Rect::around(part.rect.center(), size)});
      placed.response = is_first ? part : placed.response | part;
      sense.focusable = false;  // Tab stops at it once
    }
    return placed;
  }

  void code(std::string_view span, Colour colour) {
    const std::string text = without_variation_selectors(span);
    const FontSpec font{std::round(0.85f * look_.size), {.kind = FontFamily::Monospace}};
    const Chip chip{.text = text,
                    .font = font,
                    .height = ui_.ctx().row_height(font) + 2,
                    .margin = 3,
                    .line_height = look_.line_height.transform([](float height) { return height + 1; })};
    for (const auto& [words, box] : place_chip(chip).parts) {
      ui_.painter().rect(box, CornerRadii::same(4), CODE_FILL, {1, palette::faint(51)});
      ui_.painter().text(Vec2{box.min.x + chip.margin, box.center().y}, LEFT_CENTER, words, font, colour);
    }
  }

  // A tall picture takes its place; others may reach over the line without making it higher.
  Response picture(std::string address) {
    const float side = look_.emoji_size;
    const Image image{.uri = std::move(address), .size = {side, side}, .spinner = false};
    if (side > 1.5f * look_.size) return image.show(ui_);
    const Response slot = place({side, 0});
    image.paint(ui_, Rect::around(slot.rect.center(), image.size));
    return slot;
  }

  Response pill(const Pill& pill) {
    constexpr float MARGIN = 2;
    const float size = look_.size, icon_room = *pill.icon ? size + 2 : 0;
    const Palette& colours = palette::current();
    const FontSpec font = fonts::medium(size);
    float height = ui_.ctx().row_height(font);
    if (size < fonts::chat_size()) height = std::min(height, std::round(9 * size / 7));
    const auto [parts, chip] = place_chip({.text = pill.text,
                                           .font = font,
                                           .height = height,
                                           .margin = MARGIN,
                                           .indent = icon_room,
                                           .stays_together = true,
                                           .sense = pill.clickable ? Sense::clicks() : Sense::hover()});

    const bool lit = pill.clickable && is_lit(chip);
    const Colour fill = pill.colour ? translucent(*pill.colour, lit ? 77 : 26)
                        : lit       ? colours.accent
                                    : translucent(colours.accent, 61);
    const Colour ink = pill.colour ? palette::legible(*pill.colour) : lit ? palette::WHITE : mention_colour();
    float indent = icon_room;
    for (const auto& [words, box] : parts) {
      ui_.painter().rect(box, CornerRadii::same(3), fill);
      paint_line(ui_, {box.min.x + MARGIN + std::exchange(indent, 0), box.center().y}, words, font, ink);
    }
    const Rect& first = parts.front().box;
    if (*pill.icon)
      ui_.painter().text({first.min.x + MARGIN + size / 2, first.center().y}, CENTER, pill.icon,
                         fonts::icons(0.9f * size), ink);
    if (pill.clickable) chip.hand().describe(WidgetNode::Kind::Link, pill.text);
    return chip;
  }

  using Palette = palette::Palette;

  App& app_;
  Ui& ui_;
  const Message& message_;
  const LineLook& look_;
};

}

bool draw_spans(App& app, Ui& ui, const Message& message, std::span<const markdown::Span> spans, const LineLook& look,
                bool is_edited) {
  const Response row = ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {0, look.line_height ? 0.f : look.size >= fonts::chat_size() ? 3.f : 2.f};
    SpanRow painter(app, ui, message, look);
    for (const markdown::Span& span : spans) std::visit(painter, span);
    if (!is_edited) return;
    ui.space(4);
    draw_edited_marker(ui, message);
  });
  return row.rect.height() > 1.5f * look.line_height.value_or(NATURAL_LINE * look.size);
}

void draw_edited_marker(Ui& ui, const Message& message) {
  const Response marker = ui.label(Text(i18n::translate("(edited)")).size(10.5f).colour(palette::current().text_muted));
  if (message.show_edits_inline || message.edit_history.empty()) return;
  marker.tooltip([&](Ui& ui) {
    ui.label(Text(i18n::translate("Previous versions (MessageLogger)")).family("strong"));
    for (const auto& edit : message.edit_history) ui.label(edit.content);
  });
}

Colour mention_colour() {
  const palette::Palette& colours = palette::current();
  if (colours.light) return colours.text_link;  // the pale ones vanish there
  return colours.gradient ? MENTION_ON_GRADIENT : MENTION;
}

}
