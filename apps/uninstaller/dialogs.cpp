#include "dialogs.h"

#include <algorithm>
#include <cstdio>
#include <memory>

#include <fmt/format.h>

#include "appshell/shell.h"
#include "media/program_icon.h"
#include "platform/product.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "style/toolkit_style.h"
#include "toolkit/containers.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/label.h"

namespace setup {
namespace {

using namespace ui;

constexpr float WIDTH = 520, MARGIN = 24, ICON = 48, FOOT = 68;

// Estimates the size, since text can't be measured before the window is open.
Vec2 size_for(const DialogSpec& spec) {
  constexpr size_t LETTERS_A_ROW = 54;
  const size_t rows = 1 + spec.content.size() / LETTERS_A_ROW + size_t(std::ranges::count(spec.content, '\n'));
  return {WIDTH, 2 * MARGIN + 40 + 20 * float(rows) + (spec.check_text.empty() ? 0 : 40) + FOOT};
}

class Dialog : public appshell::Application {
 public:
  Dialog(Context ctx, const DialogSpec& spec, DialogAnswer& answer)
      : spec_(spec), answer_(answer), logo_(ctx.make_texture("icon", media::program_icon())) {
    fonts::install_fonts(ctx, "en-US");
    palette::apply(palette::for_theme("dark"), ctx);
  }

  void update(Context& ctx, const appshell::FrameInfo&) override {
    // Handled first, or the check box would take Enter for a click.
    if (ctx.focused() != Id::of("cancel") && ctx.input().consume(Key::Enter)) close(ctx, true);
    if (ctx.input().key_pressed(Key::Escape)) close(ctx, false);
    toolkit::CentralPanel{.frame = Frame{.fill = palette::current().bg_primary}}.show(ctx, [&](Ui& ui) {
      const Rect all = ui.max_rect();
      paint_sign(ui, Rect::from_size(all.min + Vec2{MARGIN, MARGIN}, {ICON, ICON}));
      const Rect text{all.min + Vec2{MARGIN + ICON + 16, MARGIN}, all.max - Vec2{MARGIN, FOOT}};
      ui.child({.rect = text, .layout = Layout::column()}, [&](Ui& ui) { draw_text(ui); });
      draw_buttons(ui, {{all.min.x, all.max.y - FOOT}, all.max});
    });
  }

  std::array<float, 4> clear_colour() const override { return {0, 0, 0, 1}; }
  bool keep_memory() const override { return false; }

 private:
  void close(Context& ctx, bool accepted) {
    answer_.accepted |= accepted;
    ctx.send({WindowCommand::Close});
  }

  void paint_sign(Ui& ui, const Rect& box) const {
    if (spec_.icon == DialogIcon::Application) return ui.painter().image(logo_.key(), box);
    const Colour colour = spec_.icon == DialogIcon::Error ? palette::current().danger : Colour{240, 178, 50, 255};
    ui.painter().rect(box, CornerRadii::same(ICON / 2), colour);
    ui.painter().text(box.center(), CENTER, "!", fonts::bold(28), palette::WHITE);
  }

  void draw_text(Ui& ui) {
    ui.spacing() = {};
    label(ui, spec_.instruction, fonts::bold(20), palette::current().header_primary);
    ui.space(12);
    label(ui, spec_.content, fonts::plain(14), palette::current().text_normal);
    ui.space(16);
    if (!spec_.check_text.empty()) check_box(ui, answer_.checked, spec_.check_text);
  }

  void draw_buttons(Ui& ui, const Rect& foot) {
    constexpr Vec2 BUTTON{96, 36};
    ui.painter().rect(foot, {}, palette::current().bg_secondary);
    const Rect last = Rect::anchored({foot.max.x - MARGIN, foot.center().y}, BUTTON, RIGHT_CENTER);
    const Rect first = spec_.has_cancel ? Rect::from_size(last.min - Vec2{BUTTON.x + 8, 0}, BUTTON) : last;
    if (button_at(ui, first, Id::of("accept"), spec_.accept).clicked()) close(ui.ctx(), true);
    if (spec_.has_cancel && button_at(ui, last, Id::of("cancel"), "Cancel", {.kind = ButtonKind::Neutral}).clicked())
      close(ui.ctx(), false);
  }

  const DialogSpec& spec_;
  DialogAnswer& answer_;
  drawcore::OwnedTexture logo_;
};

}

DialogAnswer show_task_dialog(const DialogSpec& spec) {
  DialogAnswer answer{.checked = spec.checked};
  const appshell::WindowOptions window{.title = fmt::format("{} Setup", DISPLAY_NAME),
                                       .app_id = product::UNINSTALLER,
                                       .size = size_for(spec),
                                       .min_size = size_for(spec),
                                       .icon = media::program_icon()};
  const auto error = appshell::run_application(
      window, [&](const appshell::CreationInfo& info) { return std::make_unique<Dialog>(info.ctx, spec, answer); });
  if (!error) return answer;
  fmt::print(stderr, "{}\n{}\n({}; /S runs without any dialog)\n", spec.instruction, spec.content, *error);
  return {};
}

void show_message(std::string instruction, std::string content) {
  show_task_dialog({DialogIcon::Application, std::move(instruction), std::move(content), "Close"});
}

void show_error(std::string instruction, std::string content) {
  show_task_dialog({DialogIcon::Error, std::move(instruction), std::move(content), "Close"});
}

bool ask_retry(std::string instruction, std::string content) {
  return show_task_dialog({DialogIcon::Warning, std::move(instruction), std::move(content), "Retry", true}).accepted;
}

}
