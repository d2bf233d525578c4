/*
 * Looks after the one draft of the open settings page and draws the bar that warns of it.
 * save_draft has the draft send its edits; note_save_answered counts the answers down and, after
 * the last, either takes the sent copy as saved or leaves the edits standing. put_draft_away moves
 * a draft to the login's waiting list when its page is left, and take_waiting hands it back when
 * the same page asks for the same type and subject. keep_above_bar runs after the page's controls,
 * since it needs to know which was used last.
 */
#include "ui/settings_frame/draft.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/account/login_state.h"
#include "local/prefs/applied.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/hand.h"
#include "ui/settings_frame/open_window.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"

namespace ui::settings_frame {
namespace {

constexpr double ALARM_SECONDS = 0.9;

float shake(double seconds) {
  // With reduced motion the bar still turns red but stays in its place.
  if (prefs::applied().reduces_motion()) return 0;
  // The swing fades evenly: at most 7 to either side at the start, 3.5 after 0.45 seconds and
  // nothing at 0.9. The sine makes about seven swings a second.
  return float((1 - seconds / ALARM_SECONDS) * 7 * std::sin(45 * seconds));
}

void draw_buttons(App& app, Ui& ui, bool alarmed) {
  const bool saving = draft_slot(app)->is_saving();
  ui.spacing().x = 12;
  // The width is measured for "Save Changes" even while the button says "Saving…", so it doesn't
  // shrink during a save.
  const ButtonLook look{.kind = ButtonKind::Confirm,
                        .enabled = !saving && may_use_page(app),
                        .min_size = {button_width(ui, "Save Changes"), 36}};
  const Response saves = button(ui, saving ? "Saving…" : "Save Changes", look);
  const palette::Palette& colours = palette::current();
  Response resets;
  // No reset during a save: it would empty the slot while answers to the draft's requests are
  // still due.
  ui.enabled_if(!saving, [&](Ui& ui) {
    resets = alarmed ? text_link(ui, "Reset", palette::WHITE, 14, colours.danger)
                     : text_link(ui, "Reset", colours.text_normal);
  });
  app.state<OpenWindow>().bar_buttons = {saves.id, resets.id};
  if (saves.clicked()) app.later(save_draft);
  if (resets.clicked()) discard_draft(app);
}

std::string_view warning_of(const AnyDraft& draft) {
  return draft.came_back.empty() ? i18n::translate("Careful — you have unsaved changes!")
                                 : std::string_view(draft.came_back);
}

// In a narrow window or a language with long words the warning takes two smaller lines.
void paint_warning(Ui& ui, const Rect& room, std::string_view warning, Colour ink) {
  const bool fits = caption_size(ui.painter(), warning, fonts::bold(15)).x < room.width();
  // The buttons may leave no room at all, so the width is kept at 1 or more.
  TextJob job{.max_width = std::max(room.width(), 1.f), .max_rows = 2};
  job.append(warning, 0, {.font = fonts::bold(fits ? 15 : 13), .colour = ink});
  const GalleyRef lines = ui.painter().layout(job);
  ui.painter().galley({room.min.x, std::round(room.center().y - lines->rect.height() / 2)}, lines, ink);
}

}

void save_draft(App& app) {
  auto& open = app.state<OpenWindow>();
  if (!open.draft || open.draft->is_saving()) return;
  open.draft->is_refused = false;
  open.draft->came_back.clear();
  // Set only while save() runs, so that the requests sent from there are known as this draft's and
  // an unrelated one later isn't.
  open.draft_being_sent = open.draft;
  open.draft->save(app);
  open.draft_being_sent.reset();
}

void discard_draft(App& app) {
  // Put off, since the page being drawn may still hold the reference into the draft that draft()
  // returned. The next call of draft() starts a new one from what is saved.
  app.later([](App& app) { draft_slot(app).reset(); });
}

std::shared_ptr<AnyDraft>& draft_slot(App& app) {
  return app.state<OpenWindow>().draft;
}

std::shared_ptr<AnyDraft> take_waiting(App& app, const char* type, Snowflake subject) {
  const auto& open = app.state<OpenWindow>();
  auto& waiting = app::login_state<WaitingPages>(app).all;
  const auto is_wanted = [&](const WaitingPages::Waiting& one) {
    // An entry may wait with states alone, hence the test for null. Types are compared by the
    // address of their key, not by its text.
    return one.draft && one.is_of(open) && one.draft->type() == type && one.draft->subject == subject;
  };
  const auto found = std::ranges::find_if(waiting, is_wanted);
  if (found == waiting.end()) return nullptr;
  auto draft = std::move(found->draft);
  waiting.erase(found);
  return draft;
}

void put_draft_away(App& app) {
  auto& open = app.state<OpenWindow>();
  // A draft without edits or a running save isn't worth keeping and is just dropped.
  if (open.draft && (open.draft->is_changed() || open.draft->is_saving()))
    app::login_state<WaitingPages>(app).all.emplace_back(open.window, open.target, open.page, open.draft);
  open.draft.reset();
}

void note_save_answered(App& app, const std::shared_ptr<AnyDraft>& draft, const base::Error* error) {
  // One refusal marks the whole save. With three requests of which the second fails, the count
  // goes 2, 1, 0 and the flag is still set at the end, so save_succeeded isn't called and the
  // edits stay unsaved.
  draft->is_refused |= error != nullptr;
  if (error) draft->came_back = error->text;
  if (--draft->unanswered > 0) return;
  if (!draft->is_refused) return draft->save_succeeded();
  // The error text is kept only for a user who has left the page; the bar shows it when the draft
  // comes back.
  if (draft == app.state<OpenWindow>().draft) draft->came_back.clear();
}

void draw_unsaved_bar(App& app, Ui& ui, const Rect& place) {
  const auto& open = app.state<OpenWindow>();
  if (!open.draft || (!open.draft->is_changed() && !open.draft->is_saving())) return;
  const palette::Palette& colours = palette::current();
  // If leaving was never refused, the time counts as run out and there is no alarm.
  const double since = open.refused_at ? ui.input().time - *open.refused_at : ALARM_SECONDS;
  const bool alarmed = since < ALARM_SECONDS;
  // The shaking needs a new pass for each step, also when there is no input.
  if (alarmed) ui.ctx().request_redraw();

  const Frame frame{.inner = {16, 10, 8, 8},
                    .corners = CornerRadii::same(8),
                    .fill = alarmed ? colours.danger : colours.bg_secondary,
                    .line = {1, colours.border},
                    .shadow = {.offset = {0, 6}, .blur = 20, .colour = palette::black(120)}};
  const Rect bar = place.moved({alarmed ? shake(since) : 0, 0});
  // Rows below the bar get no clicks. After a refusal to leave the page the bar has the focus: a screen reader says the
  // warning, and Tab goes on to the buttons.
  ui.interact(bar, UNSAVED_BAR, {.click = true, .focusable = ui.ctx().has_focus(UNSAVED_BAR)})
      .describe(WidgetNode::Other, warning_of(*open.draft));
  ui.child({.rect = bar, .id = Id::of("unsaved_bar_contents")}, [&](Ui& ui) {
    frame.show(ui, [&](Ui& ui) {
      ui.sized(ui.available(), Layout::row_from_right(), [&](Ui& ui) {
        // The row fills from the right, so the buttons come first. The cursor then stands at their
        // left edge, which is where the warning has to end.
        draw_buttons(app, ui, alarmed);
        paint_warning(ui, {{bar.min.x + 16, bar.min.y}, {ui.cursor().x - 4, bar.max.y}}, warning_of(*open.draft),
                      alarmed ? palette::WHITE : colours.header_primary);
      });
    });
  });
}

// The control on the page that last got the keyboard or a click. A choice in an open list doesn't count: its select box
// does.
Id control_in_use(OpenWindow& open, const Ui& page) {
  const Id now[]{page.ctx().focused().value_or(Id{}), last_clicked(page.ctx())};
  // The click is looked at last, so it wins if focus and click both change in one pass.
  for (size_t i = 0; i < std::size(now); ++i) {
    if (!now[i].value || open.used[i] == now[i]) continue;
    open.used[i] = now[i];
    const auto control = page.ctx().last_response(now[i]);
    if (control && control->layer == page.layer()) open.in_use = now[i];
  }
  return open.in_use;
}

// The bar may cover the control that was just used. The toolkit scrolls a focused control only as far as the window's
// edge, which is behind the bar.
void keep_above_bar(App& app, Ui& page, const Rect& bar) {
  constexpr float GAP = 12;
  auto& open = app.state<OpenWindow>();
  const Id in_use = control_in_use(open, page);
  const Id kept = open.draft && open.draft->is_changed() ? in_use : Id{};
  // Scrolls once for each control. Otherwise the user couldn't scroll away from it while the bar
  // shows.
  if (open.kept_above_bar == kept) return;
  open.kept_above_bar = kept;
  if (!kept.value) return;
  const auto control = page.ctx().last_response(kept);
  const bool is_on_bar = kept == UNSAVED_BAR || std::ranges::count(open.bar_buttons, kept) > 0;
  if (!control || is_on_bar || (!control->has_focus() && !control->rect.intersects(page.clip_rect()))) return;
  if (control->rect.max.y <= bar.min.y || control->rect.min.x < bar.min.x) return;
  // Asks for room below the control as well. If the view ends at 800 and the bar starts at 740, 72
  // is added: a control that ends at 760 asks for 832, moves up by 32 and ends at 728, which is 12
  // above the bar.
  page.scroll_to({control->rect.min, control->rect.max + Vec2{0, page.clip_rect().max.y - bar.min.y + GAP}});
}

}
