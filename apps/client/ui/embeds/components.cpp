#include "ui/embeds/components.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "discord/model/type_numbers.h"
#include "style/colour_math.h"
#include "style/palette.h"
#include "text/format/file_names.h"
#include "toolkit/groups.h"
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

// Numbers the spoiler covers of components and of their items in the order in which they are drawn.
class SpoilerNumbers {
 public:
  uint64_t take(const Component& component) { return std::exchange(next_, next_ + 1 + component.items.size()); }

 private:
  uint64_t next_ = rich_text::FIRST_COMPONENT_SPOILER;
};

bool is_covered(App& app, const Message& message, uint64_t spoiler, bool is_marked) {
  return is_marked && !rich_text::is_revealed(app, message.id, spoiler);
}

class Texts {
 public:
  Texts(App& app, const Message& message) : app_(app), message_(message) {}

  void add(const Component& component, bool is_hidden = false) {
    is_hidden |= is_covered(app_, message_, numbers_.take(component), component.spoiler);
    if (component.type == component_type::TEXT_DISPLAY && !is_hidden) found.push_back(component.content);
    for (const Component& inside : component.components) add(inside, is_hidden);
    if (component.accessory) add(*component.accessory, is_hidden);
  }

  std::vector<std::string_view> found;

 private:
  App& app_;
  const Message& message_;
  SpoilerNumbers numbers_;
};

class Components {
 public:
  Components(App& app, const Message& message) : app_(app), message_(message) {}

  void draw(Ui& ui, const Component& component) {
    const uint64_t spoiler = numbers_.take(component);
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
      if (component.media) picture(ui, to_media(*component.media), {85, 85}, {spoiler, component.spoiler});
      break;
    case component_type::MEDIA_GALLERY:
      return gallery(ui, component, spoiler);
    case component_type::FILE:
      return file(ui, component, spoiler);
    case component_type::SEPARATOR:
      return separator(ui, component);
    case component_type::CONTAINER:
      return container(ui, component, spoiler);
    default:
      break;
    }
  }

 private:
  void draw_all(Ui& ui, const std::vector<Component>& components) {
    for (const Component& component : components) draw(ui, component);
  }

  // Draws texts, with one button or picture beside them.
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

  struct Spoiler {
    uint64_t number = 0;
    bool is_marked = false;
  };

  bool is_hidden(const Spoiler& spoiler) const { return is_covered(app_, message_, spoiler.number, spoiler.is_marked); }

  void reveal(uint64_t spoiler) const {
    app_.later([message = message_.id, spoiler](App& app) { rich_text::reveal_spoiler(app, message, spoiler); });
  }

  void picture(Ui& ui, const EmbedMedia& media, Vec2 size, const Spoiler& spoiler) {
    if (!is_hidden(spoiler)) return draw_picture(app_, ui, media, size, 8);
    if (draw_spoiler_cover(ui, size, loaded_address(media))) reveal(spoiler.number);
  }

  void gallery(Ui& ui, const Component& gallery, uint64_t first) {
    constexpr float WIDEST = 520, HIGHEST = 350;
    ui.space(4);
    const float width = std::min(ui.available_width(), WIDEST);
    std::vector<GalleryItem> items;
    for (const auto& [media, description, spoiler] : gallery.items)
      items.push_back(
          {to_media(media), is_video_url(media.url, media.content_type), is_hidden({first + items.size(), spoiler})});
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
    Spoiler spoiler;
  };

  void card(Ui& ui, const Card& card, Body body) {
    constexpr float RADIUS = 8;
    const bool hidden = is_hidden(card.spoiler);
    const Frame frame{.inner = card.inner,
                      .outer = Margin::same(1),  // the line's own room
                      .corners = CornerRadii::same(RADIUS),
                      .fill = palette::current().bg_window,
                      .line = {1, palette::current().border}};
    const auto contents = [&](Ui& ui) {
      if (!hidden) return body(ui);
      const Unseen unseen(ui);
      ui.enabled_if(false, body);
    };
    const Rect shown = frame.show(ui, contents).rect;
    // Cut from the card's own shape: a bar is too narrow for corners that round.
    if (card.accent)
      ui.painter_at({shown.min, {shown.min.x + 4, shown.max.y}})
          .rect(shown, CornerRadii::same(RADIUS), colour_math::from_rgb(*card.accent));
    const uint64_t number = card.spoiler.number;
    if (hidden && draw_card_cover(ui, shown, RADIUS, ui.id().with("component_spoiler", number))) reveal(number);
  }

  void file(Ui& ui, const Component& component, uint64_t spoiler) {
    if (!component.file) return;
    const std::string& address = component.file->url;
    const std::string name = component.name.empty() ? format::file_name_in(address) : format::file_name(component.name);
    const palette::Palette& colours = palette::current();
    card(ui, {.inner = Margin::same(12), .spoiler = {spoiler, component.spoiler}}, [&](Ui& ui) {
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

  void container(Ui& ui, const Component& container, uint64_t spoiler) {
    constexpr float WIDEST = 600, MARGINS = 36;
    ui.space(4);
    const float width = std::min(ui.available_width(), WIDEST);
    const Margin inner{.left = container.accent_color ? 20.f : 16.f, .right = 16, .top = 16, .bottom = 16};
    card(ui, {inner, container.accent_color, {spoiler, container.spoiler}}, [&](Ui& ui) {
      ui.set_width(width - MARGINS);
      ui.spacing().y = 4;
      draw_all(ui, container.components);
    });
  }

  App& app_;
  const Message& message_;
  SpoilerNumbers numbers_;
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

std::vector<std::string_view> texts_in_sight(App& app, const Message& message) {
  Texts texts(app, message);
  for (const Component& component : message.components) texts.add(component);
  return std::move(texts.found);
}

}
