#include "ui/embeds/components.h"

#include <algorithm>
#include <cmath>

#include "discord/model/type_numbers.h"
#include "style/colour_math.h"
#include "style/palette.h"
#include "text/format/file_names.h"
#include "ui/embeds/component_controls.h"
#include "ui/embeds/gallery.h"
#include "ui/embeds/media_overlays.h"
#include "ui/embeds/pictures.h"
#include "ui/embeds/select_menu.h"
#include "ui/embeds/video_box.h"
#include "ui/rich_text/markdown_blocks.h"
#include "ui/rich_text/spoilers.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"

namespace ui::embeds {
namespace {

bool is_select(uint8_t type) {
  return type == component_type::STRING_SELECT ||
         (type >= component_type::USER_SELECT && type <= component_type::CHANNEL_SELECT);
}

class Components {
 public:
  Components(App& app, const Message& message) : app_(app), message_(message) {}

  void draw(Ui& ui, const Component& component) {
    if (is_select(component.type)) return draw_select_menu(app_, ui, message_, component);
    switch (component.type) {
    case component_type::ACTION_ROW:
      ui.wrapping_row([&](Ui& ui) {
        ui.spacing() = {8, 8};
        draw_all(ui, component.components);
      });
      break;
    case component_type::BUTTON:
      return draw_component_button(app_, ui, message_, component);
    case component_type::SECTION:
      return section(ui, component);
    case component_type::TEXT_DISPLAY:
      rich_text::draw_markdown(app_, ui, message_, component.content, {.size = 16, .line_height = 21});
      break;
    case component_type::THUMBNAIL:
      if (component.media) picture(ui, to_media(*component.media), {85, 85}, component.spoiler);
      break;
    case component_type::MEDIA_GALLERY:
      return gallery(ui, component);
    case component_type::FILE:
      return file(ui, component);
    case component_type::SEPARATOR:
      return separator(ui, component);
    case component_type::CONTAINER:
      return container(ui, component);
    default:
      break;
    }
  }

 private:
  void draw_all(Ui& ui, const std::vector<Component>& components) {
    for (const Component& component : components) draw(ui, component);
  }

  // Texts, and beside them one button or picture.
  void section(Ui& ui, const Component& section) {
    constexpr float WIDEST = 560, NARROWEST_TEXT = 120, GAP = 16;
    ui.space(4);
    const Component* accessory = section.accessory.get();
    const float reserved = !accessory                                     ? 0
                           : accessory->type == component_type::BUTTON    ? 140
                           : accessory->type == component_type::THUMBNAIL ? 101
                                                                          : 0;
    const float width = std::max(std::min(ui.available_width(), WIDEST) - reserved, NARROWEST_TEXT);
    ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
      ui.spacing().x = 0;
      ui.with_layout(Layout::column(), [&](Ui& ui) {
        ui.set_width(width);
        draw_all(ui, section.components);
      });
      if (!accessory) return;
      ui.space(GAP);
      draw(ui, *accessory);
    });
  }

  bool is_hidden(uint64_t spoiler, bool is_marked) const {
    return is_marked && !rich_text::is_revealed(app_, message_.id, spoiler);
  }

  void reveal(uint64_t spoiler) const {
    app_.later([message = message_.id, spoiler](App& app) { rich_text::reveal_spoiler(app, message, spoiler); });
  }

  void picture(Ui& ui, const EmbedMedia& media, Vec2 size, bool is_spoiler) {
    const uint64_t spoiler = next_spoiler_++;
    if (!is_hidden(spoiler, is_spoiler)) return draw_picture(app_, ui, media, size, 8);
    if (draw_spoiler_cover(ui, size, loaded_address(media))) reveal(spoiler);
  }

  void gallery(Ui& ui, const Component& gallery) {
    constexpr float WIDEST = 520, HIGHEST = 350;
    ui.space(4);
    const float width = std::min(ui.available_width(), WIDEST);
    const uint64_t first = next_spoiler_;
    std::vector<GalleryItem> items;
    for (const auto& [media, description, spoiler] : gallery.items)
      items.push_back(
          {to_media(media), is_video_url(media.url, media.content_type), is_hidden(next_spoiler_++, spoiler)});
    if (items.size() != 1) {
      if (const auto clicked = draw_gallery(app_, ui, items, {width, std::round(0.6f * width)}))
        reveal(first + *clicked);
      return;
    }
    const auto& [media, is_video, is_covered] = items.front();
    const Vec2 size = fitted(natural_size(media, {WIDEST, 300}), {width, HIGHEST});
    if (is_covered) {
      if (draw_spoiler_cover(ui, size, loaded_address(media))) reveal(first);
    } else if (is_video) {
      draw_posted_video(app_, ui, media, size);
    } else {
      draw_picture(app_, ui, media, size, 8);
    }
  }

  struct Card {
    Margin inner;
    std::optional<uint32_t> accent{};  // at its left edge
    bool is_spoiler = false;
  };

  void card(Ui& ui, const Card& card, Body body) {
    constexpr float RADIUS = 8;
    const uint64_t spoiler = next_spoiler_++;
    const bool hidden = is_hidden(spoiler, card.is_spoiler);
    const Frame frame{.inner = card.inner,
                      .outer = Margin::same(1),  // the line's own room
                      .corners = CornerRadii::same(RADIUS),
                      .fill = palette::current().bg_window,
                      .line = {1, palette::current().border}};
    const Rect shown = frame.show(ui, [&](Ui& ui) { ui.enabled_if(!hidden, body); }).rect;
    // Cut from the card's own shape: a bar is too narrow for corners that round.
    if (card.accent)
      ui.painter_at({shown.min, {shown.min.x + 4, shown.max.y}})
          .rect(shown, CornerRadii::same(RADIUS), colour_math::from_rgb(*card.accent));
    if (hidden && draw_card_cover(ui, shown, RADIUS, ui.id().with("component_spoiler", spoiler))) reveal(spoiler);
  }

  void file(Ui& ui, const Component& component) {
    if (!component.file) return;
    const std::string& address = component.file->url;
    const std::string name = component.name.empty() ? format::file_name_in(address) : format::file_name(component.name);
    const palette::Palette& colours = palette::current();
    card(ui, {.inner = Margin::same(12), .is_spoiler = component.spoiler}, [&](Ui& ui) {
      ui.row([&](Ui& ui) {
        const Rect icon = ui.allocate({22, 22}).rect;
        paint_icon(ui.painter(), icon.center(), icons::DOCUMENT, 22, colours.interactive_normal);
        ui.column([&](Ui& ui) { ui.hyperlink(Text(name).size(15).colour(colours.text_link), address); });
      });
    });
  }

  static void separator(Ui& ui, const Component& separator) {
    constexpr float WIDEST = 560;
    const float gap = separator.spacing == 2 ? 16 : 8;
    ui.space(gap);
    const float width = std::min(ui.available_width(), WIDEST);
    if (separator.divider.value_or(false))
      ui.painter().rect(Rect::from_size(ui.cursor(), {width, 1}), {}, palette::current().border);
    ui.space(gap);
  }

  void container(Ui& ui, const Component& container) {
    constexpr float WIDEST = 600, MARGINS = 36;
    ui.space(4);
    const float width = std::min(ui.available_width(), WIDEST);
    const Margin inner{.left = container.accent_color ? 20.f : 16.f, .right = 16, .top = 16, .bottom = 16};
    card(ui, {inner, container.accent_color, container.spoiler}, [&](Ui& ui) {
      ui.set_width(width - MARGINS);
      ui.spacing().y = 4;
      draw_all(ui, container.components);
    });
  }

  App& app_;
  const Message& message_;
  uint64_t next_spoiler_ = rich_text::FIRST_COMPONENT_SPOILER;  // every picture and card takes a number
};

}

void draw_components(App& app, Ui& ui, const Message& message) {
  Components components(app, message);
  for (const Component& component : message.components) {
    const bool is_first = &component == &message.components.front();
    if (is_first)
      ui.space(1);
    else if (component.type == component_type::ACTION_ROW || is_select(component.type))
      ui.space(3);
    components.draw(ui, component);
  }
}

}
