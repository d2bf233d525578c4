/*
 * Asks how long a member may have been away, shows how many would be kicked, and sends the prune
 * request. The dialog's state lives in the app between frames: opening it resets that state, and
 * each drawn frame loads the count for the chosen number of days. That count decides the text,
 * whether the button works, and the number to report if the answer has none.
 */
#include "ui/server_settings/members/prune_dialog.h"

#include <algorithm>

#include "app/toasts.h"
#include "base/json/value.h"
#include "discord/model/lenient.h"
#include "discord/routes/prune.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"

namespace ui::server_settings {
namespace {

using settings_frame::state, settings_frame::target;

constexpr Choice<uint32_t> LAST_SEEN[] = {{1, "1 day"}, {7, "7 days"}, {30, "30 days"}};

// A warning for each choice of LAST_SEEN, since a text can have plural forms for only one of its numbers.
constexpr const char* WARNINGS[] = {
    "{n} members not seen for 1 day and without a role will be kicked. They can join again with a new invite.",
    "{n} members not seen for 7 days and without a role will be kicked. They can join again with a new invite.",
    "{n} members not seen for 30 days and without a role will be kicked. They can join again with a new invite."};

struct PruneDialog {
  bool is_open = false;
  uint32_t days = 7;
  Opening opening{};
};

// Uses the position in LAST_SEEN as the index into WARNINGS, so 7 gives index 1 and the text about
// 7 days. Both lists must keep the same order and length, and `days` must be one of the choices.
const char* warning_for(uint32_t days) {
  return WARNINGS[std::ranges::find(LAST_SEEN, days, &Choice<uint32_t>::value) - std::begin(LAST_SEEN)];
}

void prune(App& app, uint32_t days, uint64_t counted, void (*pruned)(App&)) {
  const auto answered = [=](App& app, PruneDialog*, const json::Value& answer) {
    // The answer's own number wins; the count shown in the dialog stands in when the answer has
    // none.
    const uint64_t count = taken<uint64_t>(answer["pruned"]).value_or(counted);
    const char* told = count == 1 ? "Pruned {count} member" : "Pruned {count} members";
    app::toast(app, i18n::translate_format(told, {{"count", count}}));
    pruned(app);
  };
  settings_frame::send_form<PruneDialog>(app, routes::prune(target(app), days), "Couldn't prune members: {e}",
                                         answered);
}

}

void ask_to_prune(App& app) {
  app::forget(app, routes::prune_count(target(app), 0));
  app.later([](App& app) { state<PruneDialog>(app) = {.is_open = true}; });
}

void draw_prune_dialog(App& app, Context& ctx, void (*pruned)(App&)) {
  auto& dialog = state<PruneDialog>(app);
  if (!dialog.is_open) return;
  // Copied before the chips can change it, so the count, the warning and a confirmed request in
  // this frame all use the same number of days.
  const uint32_t days = dialog.days;
  const auto counted = settings_frame::load(app, routes::prune_count(target(app), days));
  // Stays 0 while loading and after a failure, which keeps the button disabled.
  const uint64_t count = counted ? taken<uint64_t>((*counted)["pruned"]).value_or(0) : 0;
  const Caption status =
      counted         ? i18n::translate_format(warning_for(days), {{"n", count}})
      : counted.error ? i18n::translate_format("Couldn't count them: {e}", {{"e", format::cause(counted.error->text)}})
                      : std::string(i18n::translate("Counting members…"));
  const modal::Dialog frame{.id = "prune",
                            .title = "Prune Members",
                            .confirm = "Prune",
                            .kind = ButtonKind::Danger,
                            .enabled = count > 0,
                            .opening = &dialog.opening,
                            .closes_when_sent = true};
  const auto answer = modal::show(ctx, frame, [&](Ui& ui) {
    field_label(ui, "Last seen");
    chips<uint32_t>(ui, dialog.days, LAST_SEEN);
    ui.space(20);
    label(ui, status, fonts::plain(15), palette::current().text_normal);
  });
  if (answer == modal::Confirmed) prune(app, days, count, pruned);
  if (answer == modal::Dismissed) dialog = {};
}

}
