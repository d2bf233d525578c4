/*
 * Shows how people join a guild and its rules, and saves the edits. On every frame the loaded
 * guild settings and screening form become one AccessState, and the sections edit the draft of it
 * in place. A save turns the difference into a plan and sends up to two requests: the guild's
 * features first, then the form once they are accepted. The rule being typed and the questions
 * kept for a new application live outside the draft, so saving and leaving handle them separately.
 */
#include <algorithm>

#include "app/pages.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "discord/model/guild_features.h"
#include "discord/routes/guild_settings.h"
#include "discord/routes/screening.h"
#include "ui/server_settings/community/join_application.h"
#include "ui/server_settings/community/server_rules.h"
#include "ui/server_settings/guild_record.h"
#include "ui/server_settings/headings.h"
#include "ui/server_settings/option_cards.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/tooltips.h"

namespace ui::server_settings {
namespace {

using settings_frame::state, settings_frame::target;

// Used both when the form's own request fails and when the form is lost before its turn comes.
constexpr char FORM_FAILURE[] = "Couldn't save the join settings: {e}";

// Text in the field for a new rule. The draft doesn't contain it, so has_unsaved_rule reports it
// and save_access adds it.
struct NewRule {
  std::string typed;
};

// "Apply to Join" begins with these questions. If the user ends an application here, its questions take their place, so
// that a user who changes their mind finds them again.
struct FirstQuestions {
  std::vector<FormQuestion> questions{{.label = std::string(i18n::translate("Why do you want to join our server?"))}};
};

// The service changes the guild's features when the form is saved. We expect the same until the guild is loaded again.
void form_saved(App& app, ScreeningForm form, bool is_enabled) {
  const auto route = routes::guild_settings(target(app));
  if (GuildSettings* guild = app::find_loaded(app, route)) {
    set_feature(*guild, feature::RULES_GATE, is_enabled);
    // A form that is on with rules alone sets just RULES_GATE; a question adds MANUAL_APPROVAL. A
    // form that is off clears both, even if it still has questions.
    set_feature(*guild, feature::MANUAL_APPROVAL, is_enabled && !form.questions.empty());
  }
  app::reload(app, route);
  // The loaded copy can be replaced on the spot. A guild that had no form has no copy to replace,
  // so its form is requested.
  if (auto* loaded = app::find_loaded(app, routes::screening_form(target(app))))
    *loaded = form;
  else
    app::reload(app, routes::screening_form(target(app)));
  std::string& typed = state<NewRule>(app).typed;
  // Empties the field once its rule is among the saved ones, or the next save would add it again.
  // Text that was typed while the request was under way isn't in the form and stays.
  if (std::ranges::count(form.rules, text::trim(typed))) typed.clear();
}

void send_form(App& app, const AccessState& before, const AccessSavePlan& plan) {
  if (!plan.form) return;
  // Without a value in the plan the switch isn't touched, so its earlier position still holds.
  const auto saved = [enabled = plan.form_enabled.value_or(before.rules_required)](App& app, ScreeningForm form) {
    form_saved(app, std::move(form), enabled);
  };
  settings_frame::send(app, routes::save_screening_form(target(app), before.form, *plan.form, plan.form_enabled),
                       FORM_FAILURE, saved);
}

// A rule that is typed but not yet added is saved, too.
void save_access(App& app, const AccessState& before, const AccessState& edited) {
  // The typed rule goes into a copy, so a refused plan leaves both the draft and the field as they
  // were.
  AccessState wanted = edited;
  add_typed_rule(wanted.form.rules, state<NewRule>(app).typed);
  const auto plan = plan_access_save(before, wanted);
  if (!plan) return app::toast_error(app, plan.error());
  // choose_join_mode leaves the user's own questions in the draft after a change of mode. This
  // save ends the application, so they are kept for the next click on "Apply to Join".
  if (edited.join_mode != JoinMode::ApplyToJoin && !edited.form.questions.empty())
    state<FirstQuestions>(app).questions = edited.form.questions;
  // With nothing to send, no answer will come that could end the draft, so it is dropped here.
  if (!plan->discoverable && !plan->form) return settings_frame::discard_draft(app);
  if (!plan->discoverable) return send_form(app, before, *plan);
  // The form is sent from the success callback, so refused features hold it back and the draft
  // survives whole. The callback runs after this function has returned and therefore owns copies
  // of `before` and the plan.
  change_guild_settings(
      app, [&](GuildSettings& changed) { set_feature(changed, feature::DISCOVERABLE, *plan->discoverable); },
      "Couldn't change how people join: {e}",
      {[before, plan = *plan](App& app) { send_form(app, before, plan); },
       plan->form ? settings_frame::rest_is_lost(FORM_FAILURE) : nullptr});
}

void choose_join_mode(App& app, AccessState& access, const AccessState& saved, JoinMode mode) {
  const std::vector<FormQuestion>& first = state<FirstQuestions>(app).questions;
  std::vector<FormQuestion>& questions = access.form.questions;
  access.join_mode = mode;
  // Fills an empty list only. Questions that were loaded or written are not replaced.
  if (mode == JoinMode::ApplyToJoin && questions.empty()) questions = first;
  // Otherwise a mere look at "Apply to Join" would count as an unsaved change.
  if (mode != JoinMode::ApplyToJoin && questions == first) questions = saved.form.questions;
}

// Returns the mode that was clicked.
std::optional<JoinMode> draw_join_mode(Ui& ui, JoinMode current, bool is_community) {
  std::optional<JoinMode> clicked;
  const auto draw_card = [&](JoinMode mode, const Option& option) {
    const Response card = radio_card(ui, option, current == mode);
    if (card.clicked()) clicked = mode;
    return card;
  };
  subsection_title(ui, "How can people join your server?");
  description(ui, "Keep your server private or open it up for more people to join.");
  ui.space(12);
  draw_card(JoinMode::InviteOnly, {"Invite Only", "People can join your server directly with an invite"});
  draw_card(JoinMode::ApplyToJoin, {"Apply to Join", "People must submit an application and be approved to join"});
  // The third value enables the card. Its response is kept because the tooltip has to explain why
  // the card can't be clicked.
  const Response discover =
      draw_card(JoinMode::Discoverable,
                {"Discoverable", "Anyone can join your server directly through Server Discovery", is_community});
  if (!is_community) tooltip(discover, "Only Community servers can be discoverable. Enable Community first.");
  return clicked;
}

void draw_access_tab(App& app, Ui& ui) {
  constexpr int NEVER_HAD_ONE = 404;
  page_title(ui, "Access");
  const auto guild = load_guild_settings(app);
  const auto form = settings_frame::load(app, routes::screening_form(target(app)));
  // A 404 means that the guild has no form yet. That is a normal start for this page, which then
  // works with an empty form.
  const bool has_none = form.error && form.error->status == NEVER_HAD_ONE;
  const bool is_asked_again = settings_frame::draft_slot(app) != nullptr;
  // While a draft is open, a form that is being loaded again doesn't replace the page and the
  // user's edits with a placeholder.
  if (not_loaded(ui, guild) || (!has_none && !is_asked_again && not_loaded(ui, form))) return;

  const AccessState saved = read_access_state(*guild, form ? *form : ScreeningForm{});
  // The reference points into the draft, so the sections below change it directly. merge_access
  // carries the edits over when somebody else changes the saved state.
  AccessState& access = settings_frame::draft(app, saved, save_access, merge_access);
  // Either request of a save locks the page, so nothing is edited between the features and the
  // form.
  const bool is_saving =
      is_changing_guild(app) || settings_frame::is_sending(app, routes::save_screening_form(target(app), {}, {}, {}));
  ui.enabled_if(!is_saving, [&](Ui& ui) {
    if (const auto mode = draw_join_mode(ui, access.join_mode, has_feature(*guild, feature::COMMUNITY)))
      choose_join_mode(app, access, saved, *mode);
    // Without rules the form is switched off, and then the service approves all applications.
    if (saved.join_mode == JoinMode::ApplyToJoin && access.join_mode != saved.join_mode && !access.rules_required)
      description(ui, "When you save this, everyone whose application is still waiting is let in.");
    if (access.join_mode == JoinMode::ApplyToJoin) {
      separator(ui);
      draw_join_application(ui, access.form.questions);
    }
    separator(ui);
    draw_server_rules(ui, access, state<NewRule>(app).typed);
  });
}

// Covers what a comparison of draft and saved state would miss. Blanks alone don't count.
bool has_unsaved_rule(App& app) {
  return !text::trim(state<NewRule>(app).typed).empty();
}

// Forgetting the form makes the next visit load it afresh. FirstQuestions is not reset, so the
// questions of an ended application are still there on return.
void leave_access_tab(App& app) {
  state<NewRule>(app) = {};
  app::forget(app, routes::screening_form(target(app)));
}

}

constexpr settings_frame::Page ACCESS_TAB{.key = "ACCESS",
                                          .title = "Access",
                                          .is_allowed = has_any<MANAGE_GUILD>,
                                          .draw = draw_access_tab,
                                          .is_unsaved = has_unsaved_rule,
                                          .left = leave_access_tab};

}
