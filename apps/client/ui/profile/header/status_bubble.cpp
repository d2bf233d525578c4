#include "ui/profile/header/status_bubble.h"

#include <algorithm>

#include "app/wishes/people.h"
#include "store/custom_status.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "ui/profile/header/status_answer.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"

namespace ui::profile {
namespace {

constexpr float ROW = 18, PADDING = 13, RADIUS = 16;
constexpr float EMOJI = 16, EMOJI_ALONE = 32;

struct Room {
  Vec2 origin;
  float width = 0;
};

Room room_for(const ShownPerson& shown, const BannerPlaces& places) {
  switch (shown.surface) {
  case Surface::Popout:
    return {places.banner.min + Vec2{105, 98}, 181};
  case Surface::Conversation:
    return {places.banner.min + Vec2{109, 98}, 181};
  case Surface::Full:
    return {places.all.min + Vec2{172, 132}, places.all.width() - 188};
  case Surface::Own:
    break;
  }
  return {{places.avatar.max.x + 14, places.all.max.y - 10}, places.all.width() - places.avatar.width() - 46};
}

struct Ink {
  Colour fill, text;
  LineStyle outline;
};

Ink ink_for(const ShownPerson& shown, bool lit) {
  const auto& colours = palette::current();
  Ink ink{palette::WHITE, shown.colours.header_primary, {1, colours.border}};
  if (shown.theme) {
    const bool dark = shown.theme->dark;
    const auto [r, g, b] = colour_math::channels_of(colour_math::hue_tint(shown.theme->primary, dark));
    const auto base = dark ? colour_math::Channels{29.333f, 30, 33.333f} : colour_math::Channels{170, 170, 170};
    ink = {colour_math::opaque({r / 3 + base.a, g / 3 + base.b, b / 3 + base.c}), ink.text, {1, {66, 66, 70, 112}}};
  } else if (!colours.light) {
    const auto [r, g, b] = colour_math::channels_of(colours.bg_floating);
    ink.fill = colour_math::opaque({r + 5, g + 5, b + 6});
  }
  if (lit) {
    const float target = shown.colours.light ? 0 : 255 * 0.04f;
    const auto [r, g, b] = colour_math::channels_of(ink.fill);
    ink.fill = colour_math::opaque({r * 0.96f + target, g * 0.96f + target, b * 0.96f + target});
  }
  return ink;
}

// Two small circles lead from the picture to the bubble.
void paint_bubble(Painter& painter, const Rect& bubble, const Ink& ink) {
  const auto round = CornerRadii::same(RADIUS);
  painter.shadow(bubble.moved({0, 1}), round, {.blur = 4, .colour = palette::black(36)});
  painter.circle(bubble.min + Vec2{2, -10}, 4.5f, ink.fill, ink.outline);
  painter.rect(bubble.grown(-0.5f), round, ink.fill, ink.outline);
  painter.circle(bubble.min + Vec2{20, 2}, 9.5f, ink.fill, ink.outline);
  painter.rect(bubble.grown(-1), CornerRadii::same(RADIUS - 1), ink.fill);
}

struct Words {
  std::optional<std::string> emoji{};  // the address of its picture
  float emoji_side = 0, indent = 0;    // of the text behind it
  GalleyRef text{};
  float height = 0;
};

// At most two rows; an emoji that stands alone is larger.
Words lay_out(Ui& ui, const std::optional<store::StatusLine>& status, Colour colour, float most_width) {
  Words words;
  if (status) words.emoji = emoji_image_url(status->emoji.id, status->emoji.name, status->emoji.animated);
  const bool emoji_alone = words.emoji && status->text.empty();
  if (words.emoji) {
    words.emoji_side = emoji_alone ? EMOJI_ALONE : EMOJI;
    words.indent = emoji_alone ? EMOJI_ALONE : EMOJI + 4;
  }
  auto job = TextJob::single(status ? status->text : std::string(i18n::translate("Add Status")), fonts::plain(14),
                             colour, std::max(40.f, most_width - 2 * PADDING - words.indent));
  job.max_rows = 2;
  words.text = ui.painter().layout(std::move(job));
  words.height = emoji_alone ? EMOJI_ALONE : ROW * std::max(1.f, float(words.text->rows.size()));
  return words;
}

void paint_words(Ui& ui, Vec2 at, const Words& words, Colour colour) {
  if (words.emoji) {
    const Vec2 middle = at + Vec2{words.emoji_side, std::max(ROW, words.emoji_side)} / 2;
    Image{.uri = *words.emoji}.paint(ui, Rect::around(middle, {words.emoji_side, words.emoji_side}));
  }
  ui.painter().galley(at + Vec2{words.indent, (words.height - words.text->rect.height()) / 2}, words.text, colour);
}

bool answer_button(Ui& ui, const ShownPerson& shown, const Ink& ink, const Rect& rect, const char* icon,
                   const char* caption) {
  const IconLook look{.glyph = 16,
                      .tooltip = caption,
                      .fill = Shades{.lit = palette::faint(41)},
                      .ink = Shades{ink.text, ink.text},
                      .radius = 8};
  return icon_button_at(ui, rect, Id::of("status_answer", shown.id(), shown.surface, icon), icon, look).clicked();
}

// The buttons to answer, over the bubble's corner while the pointer is near.
void draw_answers(App& app, Ui& ui, const ShownPerson& shown, const Rect& bubble, const Ink& ink,
                  const std::string& status) {
  if (shown.is_me || shown.is_app()) return;
  constexpr Vec2 BUTTON{26, 24};
  const Rect pill = Rect::from_size({bubble.max.x - 68, bubble.min.y - 16}, {60, 30});
  if (!ui.pointer_over(bubble.united(pill))) return;
  ui.painter().rect(pill.grown(-0.5f), CornerRadii::same(15), ink.fill, ink.outline);
  const Rect first = Rect::from_size(pill.min + Vec2{3, 3}, BUTTON), second = first.moved({28, 0});
  const Snowflake user = shown.id();
  if (answer_button(ui, shown, ink, first, icons::EMOJI, "React to status"))
    app.later(
        [status, user, at = Vec2{first.min.x, first.max.y}](App& app) { react_to_status(app, user, status, at); });
  if (answer_button(ui, shown, ink, second, icons::REPLY, "Reply to status"))
    app.later([status, user, in_popout = shown.surface == Surface::Popout](App& app) {
      in_popout ? start_status_reply(app, user, status) : quote_status_in_dm(app, user, status);
    });
}

}

void draw_status_bubble(App& app, Ui& ui, const ShownPerson& shown, const BannerPlaces& places) {
  constexpr float LEAST_WIDTH = 42, ABOVE = 9;
  const auto status = store::custom_status(app.store(), shown.id());
  const auto [origin, most_width] = room_for(shown, places);
  if ((!status && !shown.is_me) || most_width < LEAST_WIDTH) return;

  const Id id = Id::of("status_bubble", shown.id(), shown.surface);
  const auto before = ui.ctx().last_response(id);
  const bool lit = shown.is_me && before && (before->hovered() || before->has_focus());
  const Colour colour = status || lit ? shown.colours.text_normal : shown.colours.text_muted;
  const Words words = lay_out(ui, status, colour, most_width);
  const float width = std::clamp(words.text->rect.width() + words.indent + 2 * PADDING, LEAST_WIDTH, most_width);
  const Rect bubble = Rect::from_size(origin, {width, words.height + 2 * ABOVE});
  const Ink ink = ink_for(shown, lit);
  paint_bubble(ui.painter(), bubble, ink);
  paint_words(ui, bubble.min + Vec2{PADDING, ABOVE}, words, colour);

  if (shown.is_me) {
    const Response own = ui.interact(bubble, id, Sense::clicks());
    own.hand().describe(WidgetNode::Button, i18n::translate(status ? "Edit Custom Status" : "Add Status"));
    if (own.clicked()) app.later(wishes::EditCustomStatus{});
  } else if (status) {
    draw_answers(app, ui, shown, bubble, ink, status->text);
  }
}

}
