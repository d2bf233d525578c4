#include "ui/settings/appearance/theme_swatches.h"

#include <cmath>
#include <numbers>
#include <vector>

#include <fmt/format.h>

#include "style/gradients.h"
#include "toolkit/groups.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/theme_gradient.h"
#include "ui/widgets/tooltips.h"

namespace ui::settings {
namespace {

using palette::Gradient;

constexpr float RADIUS = 22;

struct BaseTheme {
  const char *id, *name;
};
constexpr BaseTheme BASE_THEMES[] = {{"light", "Light"}, {"ash", "Ash"}, {"dark", "Dark"}, {"onyx", "Onyx"}};

// The presets' numbers, in the order in which they show.
constexpr size_t PRESET_ORDER[] = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11,
                                   12, 13, 14, 15, 17, 18, 20, 21, 19, 22, 16, 23};

Response swatch_cell(Ui& ui, const Caption& name, bool selected) {
  const Response cell = ui.allocate({48, 48}, Sense::clicks());
  return tooltip(cell.hand().describe(WidgetNode::Radio, name.shown(), selected ? "on" : "off"), name);
}

LineStyle outline(const Response& cell) {
  return {1, is_lit(cell) ? palette::current().interactive_hover : palette::faint(61)};
}

void paint_check(Ui& ui, Vec2 center) {
  ui.painter().circle(center, 9, palette::current().accent);
  paint_icon(ui.painter(), center, icons::CHECK, 10, palette::WHITE);
}

// A disc has colours only at its centre and rim, so smaller ones on top bring out the stops in between.
void paint_gradient_disc(Ui& ui, Vec2 center, const Gradient& gradient) {
  constexpr int POINTS = 40;
  const Rect bounds = Rect::around(center, {2 * RADIUS, 2 * RADIUS});
  for (float radius = RADIUS; radius > 0; radius -= 4) {
    std::vector<Vec2> rim;
    for (int i = 0; i < POINTS; ++i) {
      const float turn = 2 * std::numbers::pi_v<float> * float(i) / POINTS;
      rim.push_back(center + Vec2{std::cos(turn), std::sin(turn)} * radius);
    }
    ui.painter().mesh(smooth_shape(ui, center, rim, [&](Vec2 at) {
      return drawcore::Vertex{.pos = at, .colour = sample_gradient(gradient, bounds, at)};
    }));
  }
}

Response draw_gradient_swatch(Ui& ui, const std::optional<Gradient>& gradient, const Caption& name, bool selected) {
  const Response cell = swatch_cell(ui, name, selected);
  if (!ui.is_visible(cell.rect)) return cell;
  const Vec2 center = cell.rect.center();
  if (gradient)
    paint_gradient_disc(ui, center, *gradient);
  else
    ui.painter().circle(center, RADIUS, palette::current().bg_tertiary);
  if (selected) {
    ui.painter().circle(center, RADIUS + 1.25f, {}, {2.5f, palette::current().accent});
    paint_check(ui, center + Vec2{17, -17});
  } else {
    ui.painter().circle(center, RADIUS, {}, outline(cell));
  }
  return cell;
}

}

const char* theme_swatches(Ui& ui, std::string_view current) {
  const char* picked = nullptr;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    name_next(ui, i18n::translate("Theme"));
    for (const auto& [id, name] : BASE_THEMES) {
      const bool selected = id == current;
      const Response cell = swatch_cell(ui, name, selected);
      ui.painter().rect(cell.rect, CornerRadii::same(8), palette::for_theme(id).bg_primary,
                        selected ? LineStyle{2, palette::current().accent} : outline(cell));
      if (selected) paint_check(ui, {cell.rect.max.x - 2, cell.rect.min.y + 2});
      if (cell.clicked()) picked = id;
    }
  });
  return picked;
}

bool colour_theme_swatches(Ui& ui, std::optional<std::string>& selection, const std::optional<Gradient>& of_account) {
  const std::optional<std::string> before = selection;
  ui.wrapping_row([&](Ui& ui) {
    const auto swatch = [&](std::optional<std::string> key, const std::optional<Gradient>& gradient,
                            const Caption& name) {
      if (draw_gradient_swatch(ui, gradient, name, key == before).clicked()) selection = key;
    };
    ui.spacing() = {10, 10};
    name_next(ui, i18n::translate("Colour"));
    swatch({}, of_account, "Your Discord theme");
    swatch("none", {}, "Default colours (no gradient)");
    for (const size_t number : PRESET_ORDER) {
      const palette::GradientPreset& preset = palette::gradient_presets()[number];
      swatch(fmt::format("preset:{}", number), palette::gradient_of(preset), i18n::translate(preset.name.data()));
    }
  });
  return selection != before;
}

}
