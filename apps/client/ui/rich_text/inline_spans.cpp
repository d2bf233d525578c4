#include "ui/rich_text/inline_spans.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/mention_names.h"
#include "app/navigation.h"
#include "app/wishes/people.h"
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
#include "ui/rich_text/spoilers.h"
#include "ui/rich_text/text_line.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"

namespace ui::rich_text {
namespace {

constexpr Colour CODE_FILL{16, 18, 30, 32};
constexpr Colour MENTION{169, 187, 255, 255};
constexpr Colour MENTION_ON_GRADIENT{187, 200, 255, 255};
constexpr float NATURAL_LINE = 1.375f;  // of the text's size
constexpr float MARKER_SIZE = 10.5f;    // of "(edited)"

Colour translucent(Colour colour, uint8_t alpha) {
  return Colour{colour.r, colour.g, colour.b, 255}.scaled(float(alpha) / 255);
}

std::string without_variation_selectors(std::string_view text) {
  return text::keep(text, [](char32_t c) { return c != 0xFE0E && c != 0xFE0F; });
}

// Labels can contain line breaks, and names whatever a server puts into them.
std::string shown_line(std::string_view text) {
  std::string line = app::shown_text(text);
  std::ranges::replace(line, '\n', ' ');
  return line;
}

struct Pill {
  std::string text;
  const char* icon = "";
  std::optional<Colour> colour{};
  std::function<void(const Response&)> open{};  // none: a click does nothing
};

void tell_earlier_versions(const Response& marker, const Message& message) {
  if (message.show_edits_inline || message.edit_history.empty()) return;
  marker.tooltip([&](Ui& ui) {
    ui.label(Text(i18n::translate("Previous versions (MessageLogger)")).family("strong"));
    for (const auto& edit : message.edit_history) ui.label(app::shown_text(edit.content));
  });
}

// A covered spoiler looks like one piece, though its bold words, code and mentions are separate parts.
class SpoilerCovers {
 public:
  void add(Painter& painter, uint64_t spoiler, std::span<const Rect> boxes, bool is_lit) {
    for (const Rect& box : boxes) {
      const auto beside = std::ranges::find_if(covers_, [&](const Cover& cover) {
        return cover.spoiler == spoiler && cover.box.min.y == box.min.y - 1 && cover.box.grown(1, 0).intersects(box);
      });
      if (beside != covers_.end())
        beside->box = beside->box.united(box);
      else
        covers_.push_back({spoiler, box.grown(0, 1), painter.reserve()});
    }
    if (is_lit) lit_ = spoiler;
  }

  // Paints the covers, once all pieces of their spoilers are known.
  void paint(Painter& painter) const {
    for (const auto& [spoiler, box, slot] : covers_)
      painter.set(slot, {drawcore::shape::RectangleSpec{
                            .rect = box, .corners = CornerRadii::same(4), .fill = cover_colour(lit_ == spoiler)}});
  }

 private:
  struct Cover {
    uint64_t spoiler;
    Rect box;
    size_t slot;  // the place that is reserved in the painter
  };
  std::vector<Cover> covers_;
  std::optional<uint64_t> lit_;
};

// Writes a text's spans into a TextLine.
class SpanWriter {
 public:
  SpanWriter(App& app, Ui& ui, const Message& message, const LineLook& look, float most_width)
      : app_(app),
        ui_(ui),
        message_(message),
        look_(look),
        ascent_(ui.ctx().fonts().ascent(fonts::plain(look.size))),
        line_(most_width, line_height(), ascent_) {}

  void place() {
    line_.place(ui_);
    covers_.paint(ui_.painter());
  }
  float width() const { return line_.width(ui_); }

  void operator()(const markdown::Text& span) {
    const Colour colour = colour_of(span.style);
    if (span.style.code) return code(span, colour);
    const Format letters = styled(family_of(span.style), colour, span.style.underline, span.style.strike);
    words(without_variation_selectors(span.text), letters, span.style.spoiler);
  }

  void operator()(const markdown::Link& span) {
    if (store::is_request(app_.store(), message_.channel_id)) return (*this)(markdown::Text{span.style, span.text});
    const bool underlined = span.style.underline || prefs::applied().chat.underline_links;
    Format letters = styled(fonts::emphasis_font_family(span.style.bold, span.style.italic),
                            palette::current().text_link, underlined, false);
    letters.object = line_.new_object();  // so that an address among Arabic words stays in one piece
    if (is_hidden(span.style)) return words(span.text, letters, span.style.spoiler);
    const std::string text = shown_line(span.text);
    line_.add(text, letters);
    line_.end_part(Sense::clicks(), [this, &span, text](const Placed& link) {
      link.response.hand().describe(WidgetNode::Link, text);
      follow_link(ui_, link.response, span.url);
      link.response.tooltip(app::shown_text(span.url));
      if (link.response.hovered()) line_.underline(link, palette::current().text_link);
    });
  }

  void operator()(const markdown::UserMention& span) {
    const auto open = [this, id = span.id](const Response& pill) {
      const User* user = app::mentioned_user(app_.store(), message_, id);
      if (!user) return;
      const Vec2 beside{pill.rect.max.x + 8, pill.rect.min.y};
      app_.later(wishes::ToggleUserPopout{*user, store::guild_of(app_.store(), message_), beside});
    };
    pill({.text = "@" + app::mention_display_name(app_.store(), message_, span.id), .open = open});
  }

  void operator()(const markdown::ChannelMention& span) {
    const Channel* channel = store::channel(app_.store(), span.id);
    const bool has_voice = channel && (channel->type == ChannelType::Voice || channel->type == ChannelType::Stage);
    Pill mention{.text = std::string(store::channel_name(app_.store(), span.id)),
                 .icon = has_voice ? icons::VOICE_CHANNEL : icons::TEXT_CHANNEL};
    if (channel)
      mention.open = [this, id = span.id](const Response&) { app_.later([id](App& app) { open(app, id); }); };
    pill(std::move(mention));
  }

  void operator()(const markdown::RoleMention& span) {
    const Snowflake role[] = {span.id};
    const auto rgb = store::member_color(app_.store(), store::guild_of(app_.store(), message_), role).value_or(0);
    pill({.text = app::role_mention(app_.store(), message_, span.id),
          .colour = rgb ? std::optional(colour_math::from_rgb(rgb)) : std::nullopt});
  }

  void operator()(const markdown::MassMention& span) { pill({.text = std::string(span.text)}); }

  void operator()(const markdown::SlashCommand& span) {
    const auto fill_in = [this, text = "/" + span.name](const Response&) {
      app_.later([text](App& app) {
        const auto channel = app::place(app).channel;
        if (!channel) return;
        app::draft(app, *channel).text.clear();
        auto& orders = app.state<app::ComposerOrders>();
        orders.insert = text;
        orders.focus = true;
      });
    };
    pill({.text = "/" + span.name, .open = fill_in});
  }

  void operator()(const markdown::GuildNav& span) {
    pill({.text = std::string(i18n::translate(span.label)), .open = [](const Response&) {}});
  }

  void operator()(const markdown::CustomEmoji& span) {
    picture(media::custom_emoji_url(span.id, span.animated, 96), ":" + span.name + ":");
  }

  void operator()(const markdown::Emoji& span) {
    if (is_hidden(span.style)) return cover(look_.emoji_size, look_.emoji_size, *span.style.spoiler);
    picture(emoji::image_url(span.text), emoji::name_of_unknown(span.text));
  }

  void operator()(const markdown::TokenInSpoiler& span) {
    if (is_revealed(app_, message_.id, span.spoiler)) return std::visit(*this, span.token);
    if (std::holds_alternative<markdown::CustomEmoji>(span.token))
      cover(look_.emoji_size, look_.emoji_size, span.spoiler);
    else
      cover(4 * look_.size, line_height(), span.spoiler);
  }

  void operator()(const markdown::Timestamp& span) {
    const std::string text = format::timestamp_tag(span.seconds, span.style);
    const FontSpec font = fonts::plain(look_.size);
    chip(text, {.font = font, .colour = look_.colour, .stays_whole = true}, 2);
    line_.end_part(Sense::hover(), [this, &span, font, text](const Placed& time) {
      time.response.describe(WidgetNode::Label, text);
      for (const Rect& box : time.boxes)
        ui_.painter().rect(behind_letters(box, font), CornerRadii::same(3), palette::faint(31));
      if (const std::string full = format::full_time(span.seconds); !full.empty()) time.response.tooltip(full);
    });
  }

  void edited_marker() {
    constexpr float GAP = 4;
    line_.add_room(GAP, {.line_height = 1});
    line_.end_part();
    line_.add(i18n::translate("(edited)"), {.font = {MARKER_SIZE},
                                            .colour = palette::current().text_muted,
                                            .object = line_.new_object(),
                                            .stays_whole = true});
    line_.end_part(Sense::hover(), [this](const Placed& marker) {
      marker.response.describe(WidgetNode::Label, i18n::translate("(edited)"));
      tell_earlier_versions(marker.response, message_);
    });
  }

 private:
  using Format = TextLine::Format;
  using Placed = TextLine::Placed;

  float line_height() const { return look_.line_height.value_or(std::round(NATURAL_LINE * look_.size)); }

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

  Format styled(FontFamily family, Colour colour, bool underlined, bool struck) const {
    const LineStyle line{std::max(1.f, std::round(look_.size / 14)), colour};
    return {.font = {look_.size, std::move(family)},
            .colour = colour,
            .underline = underlined ? line : LineStyle{},
            .strike = struck ? line : LineStyle{}};
  }

  void words(std::string text, Format letters, std::optional<uint64_t> spoiler) {
    const bool hidden = spoiler && !is_revealed(app_, message_.id, *spoiler);
    if (hidden) letters.colour = letters.underline.colour = letters.strike.colour = {};
    text = shown_line(text);
    line_.add(text, letters);
    if (hidden) return end_cover(*spoiler);
    if (!spoiler) return line_.end_part();
    line_.end_part(Sense::hover(), [this, text = std::move(text)](const Placed& part) {
      part.response.describe(WidgetNode::Label, text);
      for (const Rect& box : part.boxes) ui_.painter().rect(box.grown(0, 1), CornerRadii::same(4), palette::faint(31));
    });
  }

  void cover(float width, float height, uint64_t spoiler) {
    line_.add_room(width, {.line_height = height, .align = Align::Center});
    end_cover(spoiler);
  }

  void end_cover(uint64_t spoiler) {
    line_.end_part(Sense::clicks(), [this, spoiler](const Placed& part) {
      covers_.add(ui_.painter(), spoiler, part.boxes, is_lit(part.response));
      part.response.hand().describe(WidgetNode::Button, i18n::translate("SPOILER"));
      if (part.response.clicked())
        app_.later([id = message_.id, spoiler](App& app) { reveal_spoiler(app, id, spoiler); });
    });
  }

  // Words with a background of their own, which is wider than they are by `margin` on each side.
  void chip(std::string_view text, Format letters, float margin, std::string_view icon = {}) {
    letters.object = line_.new_object();
    Format edge = letters;
    edge.align = Align::Center;
    edge.line_height = line_height();
    line_.add_room(margin, edge);
    if (!icon.empty()) {
      Format picture = letters;
      picture.font = fonts::icons(0.9f * look_.size);
      picture.ascent = ascent_in_middle(picture.font, letters.font);
      const float beside = (look_.size - caption_size(ui_.painter(), icon, picture.font).x) / 2;
      line_.add_room(beside, edge);
      line_.add(icon, picture);
      line_.add_room(beside + 2, edge);
    }
    line_.add(shown_line(text), letters);
    line_.add_room(margin, edge);
  }

  // The ascent that centres an icon vertically beside letters.
  float ascent_in_middle(const FontSpec& sign, const FontSpec& letters) const {
    Context& ctx = ui_.ctx();
    const float top = ascent_ - ctx.fonts().ascent(letters);
    return top + (ctx.row_height(letters) - ctx.row_height(sign)) / 2 + ctx.fonts().ascent(sign);
  }

  // The part of a row that letters of that font take.
  Rect behind_letters(const Rect& row, const FontSpec& font) const {
    const float top = row.center().y - line_height() / 2 + ascent_ - ui_.ctx().fonts().ascent(font);
    return {{row.min.x, top}, {row.max.x, top + ui_.ctx().row_height(font)}};
  }

  void code(const markdown::Text& span, Colour colour) {
    constexpr float MARGIN = 3;
    const std::string text = shown_line(without_variation_selectors(span.text));
    const FontSpec font{std::round(0.85f * look_.size), {.kind = FontFamily::Monospace}};
    const bool hidden = is_hidden(span.style);
    chip(text, {.font = font, .colour = hidden ? Colour() : colour}, MARGIN);
    if (hidden) return end_cover(*span.style.spoiler);
    line_.end_part(Sense::hover(), [this, font, text](const Placed& code) {
      code.response.describe(WidgetNode::Label, text);
      for (const Rect& row : code.boxes) {
        Rect box = behind_letters(row, font).grown(0, 1);
        if (&row != &code.boxes.front()) box.min.x -= MARGIN;
        if (&row != &code.boxes.back()) box.max.x += MARGIN;
        ui_.painter().rect(box, CornerRadii::same(4), CODE_FILL, {1, palette::faint(51)});
      }
    });
  }

  // A tall picture makes its row higher. Others may reach beyond the line without changing its height.
  void picture(std::string address, std::string name) {
    const float side = look_.emoji_size;
    const float height = side > 1.5f * look_.size ? side : line_height();
    line_.add_room(side, {.line_height = height, .align = Align::Center});
    line_.end_part(Sense::hover(),
                   [this, side, address = std::move(address), name = std::move(name)](const Placed& at) {
                     Image{.uri = address}.paint(ui_, Rect::around(at.boxes.front().center(), {side, side}));
                     if (!name.empty()) at.response.tooltip(name);
                   });
  }

  void pill(Pill pill) {
    const float size = look_.size;
    const FontSpec font = fonts::medium(size);
    const Colour ink = pill.colour ? palette::legible(*pill.colour) : mention_colour();
    chip(pill.text, {.font = font, .colour = ink, .stays_whole = true}, 2, pill.icon);
    const Sense sense = pill.open ? Sense::clicks() : Sense::hover();
    line_.end_part(sense, [this, font, pill = std::move(pill)](const Placed& part) {
      const bool lit = pill.open && is_lit(part.response);
      const Colour accent = palette::current().accent;
      const Colour fill = pill.colour ? translucent(*pill.colour, lit ? 77 : 26)
                          : lit       ? accent
                                      : translucent(accent, 61);
      for (const Rect& row : part.boxes) {
        Rect box = behind_letters(row, font);
        const float most = std::round(9 * font.size / 7);
        if (font.size < fonts::chat_size() && box.height() > most) box = box.grown(0, (most - box.height()) / 2);
        ui_.painter().rect(box, CornerRadii::same(3), fill);
      }
      if (lit && !pill.colour) line_.recolour(part, palette::WHITE);
      if (pill.open) part.response.hand();
      part.response.describe(pill.open ? WidgetNode::Link : WidgetNode::Label, pill.text);
      if (pill.open && part.response.clicked()) pill.open(part.response);
    });
  }

  App& app_;
  Ui& ui_;
  const Message& message_;
  const LineLook& look_;
  SpoilerCovers covers_;
  const float ascent_;
  TextLine line_;
};

}

bool draw_spans(App& app, Ui& ui, const Message& message, std::span<const markdown::Span> spans, const LineLook& look,
                bool is_edited) {
  const Response row = ui.wrapping_row([&](Ui& ui) {
    SpanWriter writer(app, ui, message, look, ui.max_rect().width());
    for (const markdown::Span& span : spans) std::visit(writer, span);
    if (is_edited) writer.edited_marker();
    writer.place();
  });
  return row.rect.height() > 1.5f * look.line_height.value_or(NATURAL_LINE * look.size);
}

float spans_width(App& app, Ui& ui, const Message& message, std::span<const markdown::Span> spans,
                  const LineLook& look) {
  SpanWriter writer(app, ui, message, look, std::numeric_limits<float>::infinity());
  for (const markdown::Span& span : spans) std::visit(writer, span);
  return writer.width();
}

void draw_edited_marker(Ui& ui, const Message& message) {
  const Text marker = Text(i18n::translate("(edited)")).size(MARKER_SIZE).colour(palette::current().text_muted);
  tell_earlier_versions(ui.label(marker), message);
}

Colour mention_colour() {
  const palette::Palette& colours = palette::current();
  if (colours.light) return colours.text_link;  // the pale colours below can't be seen there
  return colours.gradient ? MENTION_ON_GRADIENT : MENTION;
}

}
