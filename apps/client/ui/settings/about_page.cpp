#include "platform/product.h"
#include "style/accent.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/settings/pages.h"
#include "ui/settings/updates.h"
#include "ui/widgets/app_logo.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"

namespace ui::settings {
namespace {

void about_header(Ui& ui) {
  const auto& colours = palette::current();
  ui.row([&](Ui& ui) {
    const Rect badge = ui.allocate({64, 64}).rect;
    ui.painter().rect(badge, CornerRadii::same(16), palette::ACCENT);
    paint_app_logo(ui, badge.grown(-12), palette::WHITE);
    ui.space(12);
    ui.column([&](Ui& ui) {
      ui.space(10);
      label(ui, std::string_view("Talvern"), fonts::bold(24), colours.header_primary);
      description(ui, i18n::translate_format("Version {version}", {{"version", product::VERSION}}));
    });
  });
}

void draw_about(App& app, Ui& ui) {
  about_header(ui);
  separator(ui);
  draw_update_rows(app, ui);
}

bool names_updates(const text::SearchText& query) {
  return query.is_in(i18n::translate("Check for Updates"));
}

}

constexpr settings_frame::Page ABOUT_PAGE{
    .key = "ABOUT", .title = "About", .icon = icons::HELP, .draw = draw_about, .holds = names_updates};

}
