#include "ui/settings_frame/draft.h"

#include <cmath>

#include "local/prefs/applied.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/settings_frame/open_window.h"
#include "ui/widgets/buttons.h"

namespace ui::settings_frame {
namespace {

constexpr double ALARM_SECONDS = 0.9;

void save(App& app) {
  auto& open = app.state<OpenWindow>();
  if (!open.draft || open.draft->unanswered > 0) return;
  open.draft->is_refused = false;
  open.is_starting_save = true;
  open.draft->save(app);
  open.is_starting_save = false;
}

float shake(double seconds) {
  if (prefs::applied().reduces_motion()) return 0;
  return float((1 - seconds / ALARM_SECONDS) * 7 * std::sin(45 * seconds));
}

void draw_buttons(App& app, Ui& ui, bool alarmed) {
  const bool saving = draft_slot(app)->unanswered > 0;
  ui.spacing().x = 4;
  if (button(ui, saving ? "Saving…" : "Save Changes", {.kind = ButtonKind::Confirm, .enabled = !saving}).clicked())
    app.later(save);
  if (text_link(ui, "Reset", alarmed ? palette::WHITE : palette::current().text_normal).clicked() && !saving)
    discard_draft(app);
}

}

void discard_draft(App& app) {
  app.later([](App& app) { draft_slot(app).reset(); });
}

std::shared_ptr<AnyDraft>& draft_slot(App& app) {
  return app.state<OpenWindow>().draft;
}

void note_save_answered(AnyDraft& draft, bool failed) {
  draft.is_refused |= failed;
  if (--draft.unanswered == 0 && !draft.is_refused) draft.save_succeeded();
}

void draw_unsaved_bar(App& app, Ui& ui, const Rect& place) {
  const auto& open = app.state<OpenWindow>();
  if (!open.draft || !open.draft->is_changed()) return;
  const palette::Palette& colours = palette::current();
  const double since = open.refused_at ? ui.input().time - *open.refused_at : ALARM_SECONDS;
  const bool alarmed = since < ALARM_SECONDS;
  if (alarmed) ui.ctx().request_redraw();

  const Frame frame{.inner = {16, 10, 8, 8},
                    .corners = CornerRadii::same(8),
                    .fill = alarmed ? colours.danger : colours.bg_secondary,
                    .line = {1, colours.border},
                    .shadow = {.offset = {0, 6}, .blur = 20, .colour = palette::black(120)}};
  const Rect bar = place.moved({alarmed ? shake(since) : 0, 0});
  ui.interact(bar, Id::of("unsaved_bar"), {.click = true});  // covers the rows below it
  ui.child({.rect = bar, .id = Id::of("unsaved_bar_contents")}, [&](Ui& ui) {
    frame.show(ui, [&](Ui& ui) {
      ui.sized(ui.available(), Layout::row_from_right(), [&](Ui& ui) {
        draw_buttons(app, ui, alarmed);
        ui.painter_at({bar.min, {ui.cursor().x, bar.max.y}})
            .text({bar.min.x + 16, bar.center().y}, LEFT_CENTER, i18n::translate("Careful — you have unsaved changes!"),
                  fonts::bold(15), alarmed ? palette::WHITE : colours.header_primary);
      });
    });
  });
}

}
