#include "ui/embeds/embed_card.h"

#include <algorithm>
#include <cmath>

#include "app/messages/mention_names.h"
#include "media/image_addresses.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "toolkit/groups.h"
#include "ui/embeds/card_text.h"
#include "ui/embeds/embed_media.h"
#include "ui/embeds/gallery.h"
#include "ui/embeds/pictures.h"
#include "ui/widgets/emoji_text.h"

namespace ui::embeds {
namespace {

constexpr Margin INSIDE{.left = 16, .right = 17, .top = 3, .bottom = 17};
constexpr float THUMBNAIL = 80, THUMBNAIL_ROOM = 96;

struct Footer {
  std::string text, icon;
};

Footer footer_of(const Embed& embed) {
  Footer footer{.text = app::shown_text(footer_text(embed))};
  if (embed.footer)
    footer.icon = embed.footer->proxy_icon_url.empty() ? embed.footer->icon_url : embed.footer->proxy_icon_url;
  return footer;
}

Colour accent_of(const Embed& embed) {
  constexpr uint32_t WHITE = 0xFFFFFF;  // counts as no colour
  const uint32_t rgb = embed.color.value_or(WHITE);
  return rgb == WHITE ? palette::faint(51) : colour_math::from_rgb(rgb);
}

class CardBody {
 public:
  CardBody(App& app, const Card& card)
      : app_(app),
        card_(card),
        embed_(*card.group.first),
        plan_(card.plan),
        media_(plan_.large ? plan_.large : plan_.video),
        largest_(largest_size(embed_, plan_)),
        is_gallery_(plan_.kind == "rich" && plan_.large && !plan_.video && !card.group.further_images.empty()) {}

  // The width that the media need, else the usual width of cards.
  float widest() const {
    constexpr float CARD = 521, GALLERY = 520, WIDE_PICTURE = 300;
    if (!media_) return CARD;
    const float shown = fitted(natural_size(*media_), largest_).x;
    if (plan_.kind == "video" || shown >= WIDE_PICTURE) return std::max(shown, plan_.video ? 150.f : 0.f) + 32;
    return is_gallery_ ? GALLERY : CARD;
  }

  void draw(Ui& ui, float width) {
    ui.set_max_width(width - INSIDE.left - INSIDE.right);
    ui.spacing() = {};
    const float room = ui.available_width();
    const Footer footer = footer_of(embed_);
    const float least = std::min(std::max(footer_width(ui, footer), media_width(room)), room);
    const EmbedMedia* thumbnail = side_thumbnail();
    ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
      const float taken = thumbnail ? THUMBNAIL_ROOM : 0;
      ui.with_layout(Layout::column(), [&](Ui& ui) {
        ui.set_max_width(std::max(room - taken, 120.f));
        draw_card_text(app_, ui, card_.message, embed_, std::max(least - taken, 0.f));
      });
      if (thumbnail) draw_thumbnail(ui, *thumbnail);
    });
    draw_media(ui, room);
    if (!footer.text.empty()) draw_footer(ui, footer);
  }

 private:
  static FontSpec footer_font() { return fonts::medium(12); }

  static float footer_width(Ui& ui, const Footer& footer) {
    if (footer.text.empty()) return 0;
    return std::ceil(text_width(ui, footer.text, footer_font()) + (footer.icon.empty() ? 0 : 28));
  }

  float media_width(float room) const {
    if (is_gallery_) return room;
    const EmbedMedia* media = plan_.video ? plan_.video : plan_.large;
    if (!media) return 0;
    const float width = fitted(natural_size(*media), {std::min(room, largest_.x), largest_.y}).x;
    return plan_.video ? std::max(width, 150.f) : width;
  }

  const EmbedMedia* side_thumbnail() const {
    const bool has_large = plan_.large && plan_.kind != "audio" && plan_.kind != "rich";
    return plan_.video || has_large ? nullptr : plan_.thumbnail;
  }

  void draw_thumbnail(Ui& ui, const EmbedMedia& thumbnail) {
    ui.space(THUMBNAIL_ROOM - THUMBNAIL);
    ui.with_layout(Layout::column(), [&](Ui& ui) {
      ui.space(8);
      const Vec2 size = fitted(natural_size(thumbnail, {THUMBNAIL, THUMBNAIL}), {THUMBNAIL, THUMBNAIL});
      draw_picture(app_, ui, thumbnail, size, 4);
    });
  }

  void draw_media(Ui& ui, float room) {
    if (!plan_.video && !plan_.large) return;
    ui.space(16);
    if (plan_.video)
      return draw_embed_video(app_, ui, {card_.message.id, card_.group.index}, embed_, plan_, largest_, 4);
    if (!is_gallery_) return draw_embed_picture(app_, ui, *plan_.large, largest_, 4);
    std::vector<GalleryItem> pictures{GalleryItem{*plan_.large}};
    for (const EmbedMedia* further : card_.group.further_images) pictures.push_back({*further});
    draw_gallery(app_, ui, pictures, {room, largest_.y});
  }

  void draw_footer(Ui& ui, const Footer& footer) {
    constexpr float ICON = 20;
    ui.space(8);
    ui.row([&](Ui& ui) {
      ui.spacing().x = 8;
      if (!footer.icon.empty())
        Image{.uri = media::still_image_url(footer.icon), .size = {ICON, ICON}, .corners = CornerRadii::same(ICON / 2)}
            .show(ui);
      const Colour colour = palette::current().text_normal;
      const float width = std::ceil(text_width(ui, footer.text, footer_font()));
      if (width > ui.available_width()) {
        ui.with_layout(Layout::column(),
                       [&](Ui& ui) { ui.label(Text(footer.text).font(footer_font()).colour(colour).line_height(16)); });
        return;
      }
      const Response line = ui.allocate({width, footer.icon.empty() ? 16 : ICON});
      paint_line(ui, {line.rect.min.x, line.rect.center().y}, footer.text, footer_font(), colour);
    });
  }

  App& app_;
  const Card& card_;
  const Embed& embed_;
  const MediaPlan& plan_;
  const EmbedMedia* media_;
  const Vec2 largest_;
  const bool is_gallery_;
};

}

std::string footer_text(const Embed& embed) {
  std::string text = embed.footer ? embed.footer->text : "";
  if (const std::string time = format::timestamp_label(embed.timestamp); !time.empty())
    text += (text.empty() ? "" : " • ") + time;
  return text;
}

Response draw_card(App& app, Ui& ui, const Card& card) {
  const palette::Palette& colours = palette::current();
  const Frame frame{.inner = INSIDE,
                    .corners = CornerRadii::same(4),
                    .fill = colours.gradient ? colours.bg_hover : colours.bg_window,
                    .line = {1, colours.border}};
  CardBody body(app, card);
  const float width = std::min(body.widest(), ui.available_width());
  const Response shown = frame.show(ui, [&](Ui& ui) {
    if (!card.hidden) return body.draw(ui, width);
    // The keyboard and screen readers can't reach what is behind a cover either.
    const Unseen unseen(ui);
    ui.enabled_if(false, [&](Ui& ui) { body.draw(ui, width); });
  });
  if (!card.hidden)
    ui.painter().rect({shown.rect.min, {shown.rect.min.x + 4, shown.rect.max.y}}, {.nw = 4, .sw = 4},
                      accent_of(*card.group.first));
  return shown;
}

}
