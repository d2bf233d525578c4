#include "ui/shop/quest_card.h"

#include <cmath>

#include "base/text/characters.h"
#include "discord/addresses.h"
#include "media/video/animation_loader.h"
#include "store/nitro.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "toolkit/groups.h"
#include "ui/media_viewer/video_window.h"
#include "ui/shop/page_frame.h"
#include "ui/shop/quest_texts.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/quest_pieces.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/tooltips.h"
#include "ui/widgets/whole_image.h"

namespace ui::shop {
namespace {

constexpr float MARGIN = 16;

media_viewer::WatchedVideo video_to_watch(const Quest& quest, const QuestVideo& video) {
  constexpr double WORTH_RESUMING = 2;  // seconds before the end
  const double seconds = double(video.seconds);
  media_viewer::WatchedVideo watched{.title = quest.config.messages.quest_name,
                                     .address = video.url,
                                     .seconds = seconds,
                                     .start = video.watched + WORTH_RESUMING < seconds ? video.watched : 0,
                                     .quest = quest.id};
  if (video.width && video.height) watched.size = {float(video.width), float(video.height)};
  return watched;
}

// Darkens the lower part of the picture, behind the white text.
void paint_shade(Painter& painter, const Rect& rect) {
  drawcore::Mesh shade;
  shade.add_textured_rect(rect, {}, {});
  for (drawcore::Vertex& corner : shade.vertices)
    if (corner.pos.y == rect.max.y) corner.colour = palette::black(200);
  painter.mesh(std::move(shade));
}

void paint_hero(Ui& ui, const Rect& hero, const Quest& quest) {
  constexpr Colour INK{220, 220, 220, 220};
  constexpr CornerRadii CORNERS{.nw = 12, .ne = 12};
  Painter& painter = ui.painter();
  if (const std::string picture = hero_url(quest); picture.empty() || !paint_image_fit(ui, hero, picture, CORNERS))
    painter.rect(hero, CORNERS, palette::current().bg_tertiary);
  paint_shade(painter, {hero.min + Vec2{0, 50}, hero.max});
  paint_whole_image(ui, Rect::from_size(hero.min + Vec2{14, 70}, {0.4f * hero.width(), 44}), logotype_url(quest),
                    palette::WHITE, LEFT_CENTER);

  const Vec2 left = hero.min + Vec2{14, 126};
  const Rect expiry = painter.text({hero.max.x - 14, left.y}, RIGHT_CENTER, expiry_line(quest, ::format::now_ms()),
                                   fonts::plain(12), INK);
  if (const std::string& publisher = quest.config.messages.game_publisher; !publisher.empty())
    paint_line(ui, left, i18n::translate_format("Promoted by: {publisher}", {{"publisher", publisher}}),
               fonts::plain(12), INK, expiry.min.x - left.x - 8);
}

void paint_reward_picture(Ui& ui, const Rect& tile, const Quest& quest) {
  ui.painter().rect(tile, CornerRadii::same(8), palette::current().bg_tertiary);
  const auto& rewards = quest.config.rewards_config.rewards;
  if (rewards.empty()) return;
  if (rewards[0].type == ORBS_REWARD) return paint_orb(ui.painter(), tile.center(), 18);
  std::string picture = reward_picture_url(quest, rewards[0]);
  if (picture.ends_with(".mp4")) picture = video::current_frame(ui.ctx(), picture, true).value_or("");
  if (!picture.empty()) paint_image_fit(ui, tile, picture, CornerRadii::same(8));
}

// Returns the part of the box that the text covers.
Rect paint_wrapped(Ui& ui, const Rect& box, std::string_view text, const FontSpec& font, Colour colour) {
  const GalleyRef galley = ui.painter().layout(text, font, colour, box.width());
  ui.painter_at(box).galley(box.min, galley, colour);
  return Rect::from_size(box.min, galley->rect.size()).intersect(box);
}

void paint_reward_texts(Ui& ui, Vec2 corner, float width, const RewardTexts& texts) {
  const auto& colours = palette::current();
  const Rect title =
      paint_wrapped(ui, Rect::from_size(corner, {width, 42}), texts.title, fonts::bold(16), colours.header_primary);
  paint_wrapped(ui, Rect::from_size({corner.x, title.max.y + 4}, {width, 36}), texts.task, fonts::plain(13),
                colours.text_muted);
  if (texts.multiplier.empty()) return;
  const Rect chip = Rect::from_size({title.max.x + 6, corner.y + 2},
                                    caption_size(ui.painter(), texts.multiplier, fonts::bold(11)) + Vec2{10, 4});
  if (chip.max.x > corner.x + width) return;
  ui.painter().rect(chip, CornerRadii::same(4), NITRO_PINK_FAINT);
  ui.painter().text(chip.center(), CENTER, texts.multiplier, fonts::bold(11), nitro_pink());
}

void paint_progress(Painter& painter, const Rect& track, const Quest& quest) {
  const auto& colours = palette::current();
  if (!is_enrolled(quest) && is_mobile_only(quest))
    painter.text(track.max, RIGHT_CENTER, i18n::translate("Complete on mobile"), fonts::plain(12), colours.text_muted);
  if (!is_enrolled(quest) || is_claimed(quest)) return;
  const float fraction = is_completed(quest) ? 1 : progress_fraction(quest);
  const Caption line =
      is_completed(quest)
          ? Caption("Completed!")
          : Caption(i18n::translate_format("{percent}% complete", {{"percent", std::lround(fraction * 100)}}));
  painter.text(track.min - Vec2{0, 10}, LEFT_CENTER, line.shown(), fonts::bold(12), colours.header_primary);
  paint_quest_progress(painter, track, fraction);
}

void paint_contents(Ui& ui, const Rect& card, const Quest& quest, bool has_nitro) {
  const float inner = card.width() - 2 * MARGIN;
  paint_card(ui.painter(), card);
  paint_hero(ui, Rect::from_size(card.min, {card.width(), 140}), quest);
  const std::string name = text::upper(text::trim(quest.config.messages.quest_name));
  paint_line(ui, card.min + Vec2{MARGIN, 158}, i18n::translate_format("{name} QUEST", {{"name", name}}),
             fonts::bold(12), quest_title_colour(), inner);
  paint_reward_picture(ui, Rect::from_size(card.min + Vec2{MARGIN, 174}, {56, 56}), quest);
  paint_reward_texts(ui, card.min + Vec2{84, 174}, card.width() - 100, reward_texts(quest, has_nitro));
  paint_progress(ui.painter(), Rect::from_size(card.min + Vec2{MARGIN, 260}, {inner, 6}), quest);
}

void draw_publisher_button(Ui& ui, const Rect& rect, const Quest& quest) {
  const QuestCta cta = quest.config.cta_config.value_or(QuestCta{});
  const Caption caption =
      cta.button_label.empty() ? Caption(is_video_quest(quest) ? "Learn More" : "Play Now") : Caption(cta.button_label);
  const ButtonLook look{.kind = ButtonKind::Neutral, .fill = Shades{palette::faint(41), palette::faint(61)}};
  const Response response = button_at(ui, rect, Id::of("quest_cta", quest.id), caption, look);
  if (!tooltip(response, "Opens in your browser").clicked()) return;
  const std::string& link = cta.link.empty() ? quest.config.application.link : cta.link;
  ui.ctx().open_url(link.empty() ? page_url(quest) : link);
}

void draw_main_button(App& app, Ui& ui, const Rect& rect, const Quest& quest) {
  const auto show = [&](const char* caption, const ButtonLook& look = {}) {
    return button_at(ui, rect, Id::of("quest_main", quest.id), caption, look);
  };
  const ButtonLook done{.kind = ButtonKind::Neutral, .enabled = false};
  if (is_claimed(quest)) {
    show("Claimed", done);
  } else if (is_completed(quest)) {
    const std::string where =
        i18n::translate_format("Claiming opens on {host}", {{"host", discord::addresses::WEB_HOST}});
    if (tooltip(show("Claim Reward"), where).clicked()) ui.ctx().open_url(page_url(quest));
  } else if (const auto video = quest_video_url(quest)) {
    const Response watch = show("Watch Video");
    if (!is_enrolled(quest)) tooltip(watch, "Accepts the quest and plays the video here");
    if (!watch.clicked()) return;
    app.later([watched = video_to_watch(quest, *video)](App& app) {
      app::accept_quest(app, *watched.quest);
      media_viewer::open_video_window(app, watched);
    });
  } else if (is_enrolled(quest)) {
    tooltip(show("Quest Accepted", done), "Progress counts while you play with Discord's desktop app running");
  } else {
    const bool is_asked = app::is_accepting_quest(app, quest.id);
    if (show("Accept Quest", {.busy = is_asked}).clicked())
      app.later([id = quest.id](App& app) { app::accept_quest(app, id); });
  }
}

}

void draw_quest_card(App& app, Ui& ui, const Rect& card, const Quest& quest) {
  constexpr float BETWEEN_BUTTONS = 10;
  const Group part(ui, WidgetNode::Group, quest.config.messages.quest_name, Id::of("quest", quest.id));
  if (ui.is_visible(card)) paint_contents(ui, card, quest, store::has_nitro(app.store()));
  const float width = (card.width() - 2 * MARGIN - BETWEEN_BUTTONS) / 2;
  const Rect first = Rect::from_size(card.min + Vec2{MARGIN, 280}, {width, 36});
  draw_publisher_button(ui, first, quest);
  draw_main_button(app, ui, first.moved({width + BETWEEN_BUTTONS, 0}), quest);
}

}
