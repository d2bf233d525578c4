#include "ui/embeds/select_menu.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/embeds/component_controls.h"
#include "ui/interactions/interactions.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/waiting_dots.h"

namespace ui::embeds {
namespace {

using interactions::Waiting;

constexpr float WIDEST = 400, HEIGHT = 40;
constexpr float ROW = 40, ROW_WITH_DESCRIPTION = 56, HIGHEST_LIST = 280;

struct OpenList {
  std::optional<Id> menu;
  std::vector<std::string> before{};  // when it was opened
  std::vector<std::string> chosen{};  // of a list that takes several: sent together when it closes
  static constexpr auto lives = app::Lives::Channel;
};

// The last choices sent from lists that take several. The next choice starts with them, since an application may undo
// what is left out. After a message is edited, its lists start empty, since a shop's list would buy the last things
// again.
struct TakenChoices {
  std::map<Id, std::vector<std::string>> by_list;
};

float row_height(const SelectOption& option) {
  return option.description.empty() ? ROW : ROW_WITH_DESCRIPTION;
}

class SelectMenu {
 public:
  SelectMenu(App& app, const Message& message, const Component& menu, Id layer)
      : app_(app),
        message_(message),
        menu_(menu),
        id_(layer.with("select_list", message.id, menu.custom_id)),
        open_(app.state<OpenList>()) {}

  void draw(Ui& ui) {
    const Waiting waiting = interactions::waiting(app_, message_.id, menu_.custom_id);
    const bool enabled = !menu_.disabled && waiting == Waiting::No;
    const Response field =
        ui.allocate({std::min(ui.available_width(), WIDEST), HEIGHT}, enabled ? Sense::clicks() : Sense::hover());
    field.cursor(enabled ? CursorShape::PointingHand : CursorShape::NotAllowed);
    const bool is_open = enabled && open_.menu == id_;
    draw_field(ui, field, enabled ? 1 : 0.5f, is_open, waiting == Waiting::ForThis);
    const bool is_escaped = ui.input().key_pressed(Key::Escape);
    if (is_open && (!draw_list(ui.ctx(), field.rect) || field.clicked())) {
      open_.menu.reset();
      if (!is_escaped && is_enough() && open_.chosen != open_.before) use(open_.chosen);
    } else if (field.clicked()) {
      open_ = {id_, chosen_before(), chosen_before()};
    }
  }

 private:
  bool takes_several() const { return menu_.max_values.value_or(1) > 1 && !menu_.options.empty(); }
  bool is_enough() const { return open_.chosen.size() >= menu_.min_values.value_or(1); }

  Id edition() const { return Id::of(message_.id, message_.edited_timestamp, menu_.custom_id); }

  std::vector<std::string> chosen_before() const {
    const auto& taken = app_.state<TakenChoices>().by_list;
    if (const auto found = taken.find(edition()); takes_several() && found != taken.end()) return found->second;
    std::vector<std::string> values;
    for (const SelectOption& option : menu_.options)
      if (option.is_default) values.push_back(option.value);
    return values;
  }

  const SelectOption* chosen() const {
    const auto found = std::ranges::find(menu_.options, true, &SelectOption::is_default);
    return found == menu_.options.end() ? nullptr : &*found;
  }

  std::string_view shown_text() const {
    if (const SelectOption* option = chosen()) return option->label;
    return menu_.placeholder.empty() ? i18n::translate("Make a selection") : menu_.placeholder;
  }

  void draw_field(Ui& ui, const Response& field, float strength, bool is_open, bool is_waiting) const {
    const palette::Palette& colours = palette::current();
    const Rect& rect = field.rect;
    field.describe(WidgetNode::Select, shown_text());
    ui.painter().rect(rect.grown(-1), CornerRadii::same(7), palette::black(31).scaled(strength),
                      {1, (is_open ? colours.accent : palette::faint(51)).scaled(strength)});
    if (is_waiting) {
      paint_waiting_dots(ui, rect.center(), colours.text_normal);
    } else {
      float left = rect.min.x + 12;
      const std::string emoji = chosen() ? emoji_picture(chosen()->emoji) : "";
      if (!emoji.empty()) {
        Image{.uri = emoji}.paint(ui, Rect::from_size({left, rect.center().y - 11}, {22, 22}));
        left += 30;
      }
      const Colour colour = chosen() ? colours.text_normal : colours.text_muted;
      paint_line(ui, {left, rect.center().y}, shown_text(), fonts::medium(16), colour.scaled(strength),
                 rect.max.x - 34 - left);
    }
    const Vec2 tip{rect.max.x - 17, rect.center().y};
    const float down = is_open ? -3 : 3;
    ui.painter().polyline({tip + Vec2{-5, -down}, tip + Vec2{0, down}, tip + Vec2{5, -down}},
                          {1.8f, colours.interactive_normal.scaled(strength)});
  }

  // False: it was closed.
  bool draw_list(Context& ctx, const Rect& field) {
    float height = 0;
    for (const SelectOption& option : menu_.options) height += row_height(option);
    Frame frame = frames::popout();
    frame.inner = {};
    const popout::Popout list{
        .id = "select_list", .side = popout::Side::Below, .opener = field, .width = field.width(), .frame = frame};
    return popout::show(ctx, list, [&](Ui& ui) {
      name_layer(ui, WidgetDetails::Menu, shown_text());
      ui.spacing() = {};
      ScrollArea{.id = id_, .max_size = {field.width(), std::min(std::max(height, ROW), HIGHEST_LIST)}}.show(
          ui, [&](Ui& ui) {
            for (const SelectOption& option : menu_.options) draw_option(ui, option);
            if (menu_.options.empty()) draw_no_options(ui);
          });
      const ButtonLook done{.enabled = is_enough(), .min_size = {field.width(), ROW}};
      if (takes_several() && button(ui, "Done", done).clicked()) popout::close(ui);
      walk_with_arrows(ctx, ui.layer());
    });
  }

  static void draw_no_options(Ui& ui) {
    const Response row = ui.allocate({ui.available_width(), ROW});
    ui.painter().text({row.rect.min.x + 12, row.rect.center().y}, LEFT_CENTER,
                      i18n::translate("Pick in Discord (user, role and channel menus aren't supported yet)"),
                      fonts::plain(13), palette::current().text_muted);
  }

  void draw_option(Ui& ui, const SelectOption& option) {
    const palette::Palette& colours = palette::current();
    const bool is_chosen = std::ranges::count(open_.chosen, option.value) > 0;
    const Response row = list_row(ui, {.name = option.label,
                                       .height = row_height(option),
                                       .selected = is_chosen,
                                       .kind = takes_several() ? WidgetNode::Checkbox : WidgetNode::Button,
                                       .radius = 0,
                                       .selected_fill = colours.bg_hover});
    const Rect& rect = row.rect;

    float left = rect.min.x + 8;
    if (const std::string emoji = emoji_picture(option.emoji); !emoji.empty()) {
      Image{.uri = emoji}.paint(ui, Rect::from_size({left, rect.center().y - 11}, {22, 22}));
      left += 30;
    }
    Painter text = ui.painter_at({rect.min, {rect.max.x - (is_chosen ? 36 : 8), rect.max.y}});
    const float middle = option.description.empty() ? rect.center().y : rect.min.y + 17;
    text.text({left, middle}, LEFT_CENTER, option.label, fonts::bold(14), colours.header_primary);
    if (!option.description.empty())
      text.text({left, rect.min.y + 39}, LEFT_CENTER, option.description, fonts::plain(14), colours.text_muted);
    if (is_chosen) {
      const Vec2 mark{rect.max.x - 20, rect.center().y};
      ui.painter().circle(mark, 10, colours.accent);
      paint_icon(ui.painter(), mark, icons::CHECK, 10, palette::WHITE);
    }
    if (row.clicked()) choose(option);
  }

  void choose(const SelectOption& option) {
    if (!takes_several()) return use({option.value});
    if (std::erase(open_.chosen, option.value) > 0 || open_.chosen.size() >= *menu_.max_values) return;
    open_.chosen.push_back(option.value);
  }

  void use(std::vector<std::string> values) {
    const auto note_taken = [list = edition(), values](App& app) { app.state<TakenChoices>().by_list[list] = values; };
    app_.later([use = interactions::Use{message_.channel_id, message_.id, menu_.type, menu_.custom_id,
                                        std::move(values), note_taken}](App& app) {
      app.state<OpenList>().menu.reset();
      interactions::use_component(app, use);
    });
  }

  App& app_;
  const Message& message_;
  const Component& menu_;
  const Id id_;
  OpenList& open_;
};

}

void draw_select_menu(App& app, Ui& ui, const Message& message, const Component& menu) {
  SelectMenu(app, message, menu, ui.layer().id).draw(ui);  // the layer: a dialog may show the message, too
}

}
