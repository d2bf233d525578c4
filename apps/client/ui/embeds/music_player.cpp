#include "ui/embeds/music_player.h"

#include <algorithm>

#include "media/media_addresses.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/embeds/inline_video.h"
#include "ui/embeds/player_icons.h"
#include "ui/embeds/web_player.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"

namespace ui::embeds {
namespace {

constexpr Colour veil(uint8_t alpha) {
  return {alpha, alpha, alpha, alpha};
}

void paint_cover(Ui& ui, const Rect& square, const MediaPlan& plan, float radius) {
  const EmbedMedia* cover = plan.thumbnail ? plan.thumbnail : plan.large;
  const std::string address = cover ? media::proxy_image_url(*cover, square.size(), ui.ctx().pixels_per_point()) : "";
  const auto corners = CornerRadii::same(radius);
  if (!cover || !paint_image_fit(ui, square, address, corners)) ui.painter().rect(square, corners, veil(20));
}

void paint_words(Ui& ui, Vec2 at, float width, const Embed& embed) {
  const std::string_view description = embed.description;
  paint_line(ui, at + Vec2{0, -22}, embed.provider->name, fonts::plain(11), veil(150), width);
  paint_line(ui, at + Vec2{0, -4}, embed.title, fonts::bold(14), palette::WHITE, width);
  paint_line(ui, at + Vec2{0, 15}, description.substr(0, description.find_first_of("\r\n")), fonts::plain(12),
             veil(170), width);
}

void paint_placeholder(Ui& ui, const Response& card, const Embed& embed, const MediaPlan& plan) {
  constexpr float TALLEST_COMPACT = 100, TO_WORDS = 12, BUTTON_ROOM = 56;
  const Rect& all = card.rect;
  const bool is_compact = all.height() <= TALLEST_COMPACT;
  const float inset = is_compact ? 8 : 16, side = is_compact ? all.height() - 16 : 120;
  const Rect cover = Rect::from_size(all.min + Vec2{inset, inset}, {side, side});
  paint_cover(ui, cover, plan, is_compact ? 6 : 8);

  const Vec2 words{cover.max.x + TO_WORDS, is_compact ? all.center().y : cover.min.y + 36};
  paint_words(ui, words, all.max.x - BUTTON_ROOM - words.x, embed);
  if (!is_compact)
    paint_line(ui, {cover.min.x, cover.max.y + 24},
               i18n::translate_format("Press play to load the {provider} player", {{"provider", embed.provider->name}}),
               fonts::plain(13), veil(120), all.width() - 2 * inset);

  const Vec2 button{all.max.x - 32, cover.center().y};
  ui.painter().circle(button, is_lit(card) ? 17 : 16, palette::WHITE);
  paint_play_icon(ui.painter(), button, 16, palette::black(255));
}

}

std::optional<MusicPlayer> music_player_of(const Embed& embed) {
  const std::string_view provider = embed.provider ? std::string_view(embed.provider->name) : "";
  if (provider == "Spotify" && embed.type == "link")
    if (auto page = web::spotify_player(embed.url)) return MusicPlayer{std::move(*page), 400, 12, 0x282828};
  if (provider == "Apple Music" && (embed.type == "link" || embed.type == "article"))
    if (auto page = web::apple_music_player(embed.url)) return MusicPlayer{std::move(*page), 660, 10, 0x1C1C1E};
  return {};
}

void draw_music_player(App& app, Ui& ui, web::EmbedKey key, const Embed& embed, const MediaPlan& plan,
                       const MusicPlayer& player) {
  const bool is_playing = web::has_player(app, key);
  const Vec2 size{std::min(player.widest, ui.available_width()), player.page.height};
  const Response card = ui.allocate(size, is_playing ? Sense{} : Sense::clicks());
  ui.painter().rect(card.rect, CornerRadii::same(player.radius), colour_math::from_rgb(player.colour));
  if (draw_web_player(app, ui, card, key)) return;
  if (!ui.is_visible(card.rect)) return;

  card.hand().describe(WidgetNode::Button, i18n::translate("Play"));
  if (card.hovered()) web::point_at_play_button(app);
  paint_placeholder(ui, card, embed, plan);
  const Rect corner = Rect::around({card.rect.max.x - 14, card.rect.min.y + 14}, {20, 20});
  const IconLook look{
      .glyph = 12, .tooltip = "Open in Browser", .fill = NO_FILL, .ink = Shades{veil(140), palette::WHITE}};
  if (icon_button_at(ui, corner, card.id.with("music_open"), icons::OPEN_OUTSIDE, look).clicked())
    ui.ctx().open_url(embed.url);
  else if (card.clicked())
    app.later([=](App& app) { play_in_web_view(app, key, player.page.address, player.colour); });
}

}
