#include "ui/request_log/window.h"

#include "app/keyboard.h"
#include "app/toasts.h"
#include "local/prefs/experiments.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/context.h"
#include "toolkit/keyboard.h"
#include "ui/request_log/chart.h"
#include "ui/request_log/request_list.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/text_fields.h"

namespace ui::request_log {
namespace {

namespace reqlog = discord::reqlog;

struct LogWindow {
  bool open = false;
  Filter filter;
  static constexpr auto lives = app::Lives::Program;
};

void draw_count(Ui& ui, uint64_t count, const char* label, std::optional<Colour> colour = {}) {
  const auto& colours = palette::current();
  TextJob text;
  text.append(std::to_string(count), 0, {.font = fonts::bold(15), .colour = colour.value_or(colours.header_primary)});
  text.append(i18n::translate(label), 4, {.font = fonts::plain(13), .colour = colours.text_muted});
  Label{.text = std::move(text), .fit = Label::OneLine}.show(ui);
}

void draw_summary(Ui& ui, const reqlog::RequestLogMinute& minute) {
  constexpr Colour RED{242, 63, 67, 255};
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {14, 2};
    draw_count(ui, minute.finished_total, "to Discord's API");
    draw_count(ui, minute.one_step_total, "pictures & media");
    draw_count(ui, minute.rate_limited, "rate limited (429)", minute.rate_limited ? std::optional(RED) : std::nullopt);
    draw_count(ui, minute.waited, "held back by TalVerno");
    const Text when = Text(i18n::translate("last minute")).size(13).colour(palette::current().text_muted);
    Label{.text = when, .fit = Label::OneLine}.show(ui);
  });
}

Id filter_id() {
  return Id::of("request_log_filter");
}

void draw_field(Ui& ui, std::string& text, float width) {
  take_words(ui.ctx(), filter_id());
  text_field(ui,
             {.text = text, .id = filter_id(), .label = in_field("Filter by method, path or status"), .width = width});
}

Response draw_pause(Ui& ui, bool is_paused) {
  const std::string_view caption = i18n::translate(is_paused ? "Paused" : "Pause");
  const GalleyRef text = Text(caption).layout(ui, ui.available_width());
  const Response pause = ui.allocate(text->rect.size(), Sense::clicks());
  const palette::Palette& colours = palette::current();
  const Colour lit = pause.down() || pause.has_focus() ? colours.accent : colours.bg_selected;
  if (is_paused || pause.hovered())
    ui.painter().rect(pause.rect, CornerRadii::same(3), is_paused ? colours.accent.scaled(0.7f) : lit);
  ui.painter().galley(pause.rect.min, text, colours.text_normal);
  return pause.describe(WidgetNode::Button, caption);
}

void draw_filter(Ui& ui, Filter& filter) {
  constexpr float FIELD = 260, ONE_ROW = 700;
  const bool is_narrow = ui.available_width() < ONE_ROW;
  if (is_narrow) {
    draw_field(ui, filter.text, ui.available_width());
    ui.space(8);
  }
  bool clear = false;
  ui.row([&](Ui& ui) {
    ui.spacing() = {12, 0};
    if (!is_narrow) draw_field(ui, filter.text, FIELD);
    check_box(ui, filter.api, std::string_view("API"));
    check_box(ui, filter.media, "Pictures & media");
    ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
      ui.spacing() = {8, 0};
      const bool paused = filter.latest.has_value();
      if (draw_pause(ui, paused).clicked())
        filter.latest = paused ? std::nullopt : std::optional(reqlog::latest_number());
      clear = button(ui, "Clear", {.kind = ButtonKind::Neutral, .min_size = {0, 28}}).clicked();
    });
  });
  if (!clear) return;
  reqlog::clear();
  filter.latest.reset();
}

void draw_log(App& app, Ui& ui, Filter& filter) {
  ui.spacing() = {};
  reqlog::RequestLogMinute minute;
  reqlog::read([&](const auto& log) { minute = reqlog::minute_stats(log); });
  ui.space(8);
  draw_summary(ui, minute);
  ui.space(6);
  draw_chart(ui, minute);
  ui.space(10);
  draw_filter(ui, filter);
  ui.space(8);
  draw_column_names(ui);
  std::optional<std::string> wanted;
  reqlog::read([&](const auto& log) { wanted = draw_request_list(ui, filter, log); });
  if (!wanted) return;
  ui.ctx().copy_text(*wanted);
  app.later([](App& app) { app::toast(app, "Copied."); });
}

}

void show(App& app, bool open) {
  app.state<LogWindow>().open = open;
  if (open && app::leads_by_keys(app)) app.ctx().request_focus(filter_id());
}

bool is_open(App& app) {
  return app.state<LogWindow>().open;
}

void draw(App& app, Context& ctx) {
  constexpr double CURRENT = 0.5;
  auto& log = app.state<LogWindow>();
  if (!log.open || !app.state<prefs::Advanced>().experiments.request_log) return;
  const Window window{.id = Id::of("request_log_window"),
                      .title = std::string(i18n::translate("Request Log")),
                      .open = log.open,
                      .size = {820, 480},
                      .min_size = {560, 280},
                      .frame = frames::dialog(16)};
  window.show(ctx, [&](Ui& ui) { draw_log(app, ui, log.filter); });
  ctx.request_redraw_after(CURRENT);
}

}
