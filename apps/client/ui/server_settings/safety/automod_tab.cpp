/*
 * Draws the AutoMod tab: a card for each kind of trigger with the loaded rules of that kind, and
 * one editor at a time inside the card it belongs to. The `Editor` state holds the form twice, as
 * edited and as opened; the difference tells whether something is unsaved and what a save has to
 * send. Saving checks the form, sends it and puts the answer into the loaded list. Closing leaves
 * the trigger in `ClosedCard`, which `draw_cards` uses up when it next draws that card. The
 * settings frame reaches all this through the functions in `AUTOMOD_TAB`.
 */
#include <algorithm>

#include <fmt/ranges.h>

#include "app/pages.h"
#include "app/toasts.h"
#include "discord/routes/automod.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/server_settings/guild_record.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/safety/automod_fields.h"
#include "ui/server_settings/safety/safety_sections.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::server_settings {
namespace {

using namespace automod_trigger;
using settings_frame::state, settings_frame::target;
using Rules = std::vector<const AutoModRule*>;

// At this count the "Create" button is disabled.
constexpr size_t MOST_CUSTOM_RULES = 6;

struct Card {
  uint8_t trigger;
  const char *title, *text;
};
// The cards appear in this order. A loaded rule whose trigger has no card here isn't drawn.
constexpr Card AUTOMOD_CARDS[] = {
    {MENTION_SPAM, "Block Mention Spam", "Block messages with an excessive # of role and user mentions"},
    {SPAM, "Block Suspected Spam Content",
     "Monitor messages, Forum posts and threads for potentially spammy content or activity. (Support for English "
     "only)"},
    {FLAGGED_WORDS, "Block Commonly Flagged Words",
     "Flag messages that contain profanity and more. (Support for English only)"},
    {CUSTOM_WORDS, "Block Custom Words", "Create your own filter to block specific language from your server."},
};

struct Editor {
  std::optional<AutoModRuleForm> form;  // none: closed
  AutoModRuleForm opened_as{};
  bool asks_to_delete = false;
  Opening opening{};
  auto kept() { return std::tie(form); }
};

// When a long form closes, the page gets much shorter, so the rule's card is scrolled back into view.
struct ClosedCard {
  std::optional<uint8_t> trigger;
};

// Both copies start out equal, so an editor that was just opened has nothing unsaved, even for a
// new rule.
Editor editor_of(const AutoModRuleForm& form) {
  return {form, form};
}

// Assigning a whole `Editor` also takes back a delete question left from before.
void open_editor(Ui& ui, Editor& editor, const AutoModRuleForm& form) {
  editor = editor_of(form);
  begin_rule_fields(ui.ctx(), form);
}

// A new rule has no id, so an empty `rule` matches the form of a new rule. Callers that mean an
// existing rule must check its id first, as `draw_card` does.
bool is_editing(App& app, std::optional<Snowflake> rule, uint8_t trigger) {
  const auto& form = state<Editor>(app).form;
  return form && form->rule.id == rule && form->rule.trigger == trigger;
}

// The state is emptied first and the trigger then read from the old copy. If no form was open, no
// card is marked for scrolling.
void close_editor(App& app) {
  const Editor closed = std::exchange(state<Editor>(app), {});
  if (closed.form) state<ClosedCard>(app).trigger = closed.form->rule.trigger;
}

// The id decides: a rule without one is created, and `before` plays no part. For a change,
// `before` is what the edited rule is compared with.
routes::Route<AutoModRule> save_route(Snowflake guild, const AutoModRule& before, const AutoModRule& edited) {
  return edited.id ? routes::change_automod_rule(guild, before, edited) : routes::create_automod_rule(guild, edited);
}

// A form that fails the check only shows its message, and nothing is sent. The form as opened goes
// through the same check, so that sorting and the order of actions are equal on both sides; if it
// doesn't pass, its rule is used as it was loaded.
void save_rule(App& app, const Editor& editor) {
  const auto rule = checked_rule(*editor.form);
  if (!rule) return app::toast(app, rule.error());
  // The form sorts some lists, which doesn't count as a change.
  const AutoModRule before = checked_rule(editor.opened_as).value_or(editor.opened_as.rule);
  // The form is captured as it was sent. Whatever is typed while the request is under way then
  // still differs from `opened_as` and counts as unsaved.
  const auto taken = [sent = *editor.form](App& app, Editor* editor, const AutoModRule& saved) {
    put_loaded(app, routes::automod_rules(target(app)), saved);
    // Without an editor to bring up to date, only the card is marked for scrolling.
    if (!editor) return void(state<ClosedCard>(app).trigger = saved.trigger);
    editor->opened_as = sent;
    // Both copies get the id. The form of a rule that was just created thus becomes one of an
    // existing rule, so the next save changes it instead of creating a second, and the id alone
    // doesn't count as an edit.
    editor->opened_as.rule.id = editor->form->rule.id = saved.id;
  };
  settings_frame::send_form<Editor>(app, save_route(target(app), before, *rule), "Couldn't save the rule: {e}", taken);
}

// The id and trigger come by value: the answer arrives later, and `deleted` empties the editor
// that held them before it marks the card.
void delete_rule(App& app, Snowflake id, uint8_t trigger) {
  const auto deleted = [=](App& app, Editor* editor) {
    remove_loaded(app, routes::automod_rules(target(app)), id);
    if (editor) *editor = {};
    state<ClosedCard>(app).trigger = trigger;
  };
  settings_frame::send_form<Editor>(app, routes::delete_automod_rule(target(app), id), "Couldn't delete the rule: {e}",
                                    deleted);
}

void draw_delete_controls(App& app, Ui& ui, Editor& editor, bool busy) {
  const Colour ink = palette::current().text_normal;
  const ButtonLook look{.kind = ButtonKind::Danger, .enabled = !busy};
  // The first click only raises the question, which replaces the button from the next frame on.
  if (!editor.asks_to_delete) return void(editor.asks_to_delete = button(ui, "Delete Rule", look).clicked());
  label(ui, "Delete this rule?", fonts::plain(14), ink);
  // The id can be dereferenced because `draw_editor` shows these controls only for a rule that has
  // one.
  if (button(ui, "Delete", look).clicked()) delete_rule(app, *editor.form->rule.id, editor.form->rule.trigger);
  if (text_link(ui, "Keep", ink).clicked()) editor.asks_to_delete = false;
}

void draw_editor(App& app, Ui& ui) {
  Editor& editor = state<Editor>(app);
  const std::optional<Snowflake> id = editor.form->rule.id;
  const bool busy = editor.opening.is_sending();
  ui.scope(Id::of("automod_editor"), [&](Ui& ui) {
    draw_rule_fields(ui, app.store(), target(app), *editor.form);
    ui.row([&](Ui& ui) {
      ui.spacing().x = 8;
      if (id) ui.scope([&](Ui& ui) { draw_delete_controls(app, ui, editor, busy); });
      // Laid out from the right, so "Save" stands at the edge and "Cancel" to its left.
      ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
        if (button(ui, busy ? "Saving…" : "Save", {.enabled = !busy}).clicked()) save_rule(app, editor);
        // Closing is put off with `later`, since the functions that are still drawing hold a
        // reference to this editor and would find its form gone. While a save or deletion is being
        // sent the click does nothing.
        if (text_link(ui, "Cancel", palette::current().text_normal).clicked() && !busy) app.later(close_editor);
      });
    });
  });
}

// The words get the room that the control at their right leaves.
void draw_split_row(Ui& ui, Body words, Body control) {
  constexpr float CONTROL_ROOM = 110;
  ui.row([&](Ui& ui) {
    ui.column([&](Ui& ui) {
      // With 400 available the words get 290. With 200 they would get 90, so the minimum of 120
      // applies and the control has less room.
      ui.set_width(std::max(ui.available_width() - CONTROL_ROOM, 120.f));
      words(ui);
    });
    ui.with_layout(Layout::row_from_right(), control);
  });
}

// With an editor open, the card buttons are all disabled, so opening another can't discard what
// was typed.
void draw_card_button(Ui& ui, Editor& editor, const Card& card, const Rules& rules) {
  name_next(ui, i18n::translate(card.title), i18n::translate(card.title));
  if (card.trigger == CUSTOM_WORDS) {
    if (!button(ui, "Create", {.enabled = !editor.form && rules.size() < MOST_CUSTOM_RULES}).clicked()) return;
    // The first rule is suggested the plain title; with two rules there, the next is "Block Custom
    // Words 3".
    open_editor(
        ui, editor,
        new_rule_form(rules.empty() ? card.title : fmt::format("{} {}", card.title, rules.size() + 1), card.trigger));
  } else if (rules.empty()) {
    if (button(ui, "Set Up", {.enabled = !editor.form}).clicked())
      open_editor(ui, editor, new_rule_form(card.title, card.trigger));
  } else if (button(ui, "Edit", {.kind = ButtonKind::Neutral, .enabled = !editor.form}).clicked()) {
    open_editor(ui, editor, rule_form(*rules.front()));
  }
}

// The parts follow the order of the rule's actions, so a rule with two alerts says "Send alert"
// twice. Kinds of action without a text here are left out, and the result may be empty.
std::string rule_summary(const AutoModRule& rule) {
  std::vector<std::string_view> parts;
  if (!rule.enabled) parts.push_back(i18n::translate("Disabled"));
  for (const AutoModAction& action : rule.actions) {
    if (action.type == automod_action::BLOCK_MESSAGE) parts.push_back(i18n::translate("Block message"));
    if (action.type == automod_action::SEND_ALERT) parts.push_back(i18n::translate("Send alert"));
    if (action.type == automod_action::TIME_OUT) parts.push_back(i18n::translate("Time out member"));
  }
  return fmt::to_string(fmt::join(parts, " · "));
}

// Only rules with custom words have names and a button each. There is one rule of each other kind, which the card's
// button opens.
void draw_rule_row(Ui& ui, Editor& editor, const AutoModRule& rule, bool is_open) {
  const palette::Palette& colours = palette::current();
  const bool is_custom = rule.trigger == CUSTOM_WORDS;
  const auto words = [&](Ui& ui) {
    if (is_custom) label(ui, rule.name, fonts::bold(14), colours.header_primary);
    label(ui, rule_summary(rule), fonts::plain(13), colours.text_muted);
  };
  draw_split_row(ui, words, [&](Ui& ui) {
    if (!is_custom || is_open) return;
    // While some other rule is being edited the link stays visible but can't be clicked.
    ui.enabled_if(!editor.form, [&](Ui& ui) {
      if (text_link(ui, "Edit", colours.text_link).clicked()) open_editor(ui, editor, rule_form(rule));
    });
  });
}

void draw_card(App& app, Ui& ui, const Card& card, const Rules& rules) {
  Editor& editor = state<Editor>(app);
  const auto words = [&](Ui& ui) {
    label(ui, card.title, fonts::bold(16), palette::current().header_primary);
    ui.space(4);
    description(ui, card.text);
  };
  draw_split_row(ui, words, [&](Ui& ui) { draw_card_button(ui, editor, card, rules); });
  // Tells whether this card still has to draw the editor. It is read after the card's button, so a
  // click there shows the editor in the same frame. It stays true past the loop if no listed rule
  // has the form's id, and the editor then comes below the rules.
  bool has_editor = editor.form && editor.form->rule.trigger == card.trigger;
  for (const AutoModRule* rule : rules) {
    // Without the check of the id, a listed rule that has none would pass for the new rule being
    // edited.
    const bool is_open = rule->id && is_editing(app, rule->id, card.trigger);
    ui.space(12);
    draw_rule_row(ui, editor, *rule, is_open);
    // The exchange keeps the editor from being drawn twice, should two entries have the same id.
    if (is_open && std::exchange(has_editor, false)) draw_editor(app, ui);
  }
  if (has_editor) draw_editor(app, ui);  // of a new rule
}

void draw_cards(App& app, Ui& ui, const std::vector<AutoModRule>& all) {
  const Frame frame{
      .inner = Margin::same(16), .corners = CornerRadii::same(8), .fill = palette::current().bg_secondary};
  for (const Card& card : AUTOMOD_CARDS) {
    // These point into `all`, which must stay unchanged while the card is drawn.
    Rules rules;
    for (const AutoModRule& rule : all)
      if (rule.trigger == card.trigger) rules.push_back(&rule);
    const Response shown = frame.show(ui, [&](Ui& ui) { draw_card(app, ui, card, rules); });
    // A sizing pass leaves the mark for the pass that really draws. The reset makes the scroll
    // happen once; otherwise the page would be pulled back to the card on each frame.
    if (std::optional<uint8_t>& closed = state<ClosedCard>(app).trigger; closed == card.trigger && !ui.sizing_pass()) {
      shown.scroll_to_me();
      closed.reset();
    }
    ui.space(12);
  }
}

void draw_automod_tab(App& app, Ui& ui) {
  page_title(ui, "AutoMod");
  description(ui, "Give your mods a break while keeping your server safe! Set up filters to moderate content and "
                  "automate a custom response when they're found and AutoMod will make it happen.");
  ui.space(20);
  // The rules and the content filter load separately, so either can be shown while the other is
  // still missing.
  if (const auto rules = settings_frame::load(app, routes::automod_rules(target(app))); !not_loaded(ui, rules))
    draw_cards(app, ui, *rules);
  separator(ui);
  if (const auto guild = load_guild_settings(app); !not_loaded(ui, guild)) draw_content_filter_section(app, ui, *guild);
}

// Compares contents, so typing something and taking it back leaves nothing unsaved.
bool has_unsaved_rule(App& app) {
  const Editor& editor = state<Editor>(app);
  return editor.form && *editor.form != editor.opened_as;
}

// An answer may still come in after this, which is why the handlers in `save_rule` and
// `delete_rule` test their editor for null.
void leave_automod_tab(App& app) {
  state<Editor>(app) = {};
  app::forget(app, routes::automod_rules(target(app)));
}

}

constexpr settings_frame::Page AUTOMOD_TAB{.key = "GUILD_AUTOMOD",
                                           .title = "AutoMod",
                                           .is_allowed = has_any<MANAGE_GUILD>,
                                           .draw = draw_automod_tab,
                                           .is_unsaved = has_unsaved_rule,
                                           .left = leave_automod_tab};

}
