/*
 * Draws the dialogs that ask or tell something in a few paragraphs above a row of buttons:
 * disabling a perk, a perk that was enabled, too few boosts, and applying a Boost. In each frame
 * open_question reads BoostDialog and builds a Question as plain data, which draw_question lays
 * out in the same way for all of them. The buttons call into actions.cpp, which changes the state
 * that the next frame reads. Their callbacks refer to the app, the catalogue and the perk, so a
 * Question must not be kept beyond its frame.
 */
#include "ui/boosts/choice_dialogs.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <vector>

#include <fmt/format.h>

#include "app/pages.h"
#include "discord/addresses.h"
#include "discord/routes/billing.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "text/format/service_labels.h"
#include "ui/boosts/actions.h"
#include "ui/boosts/perk_art.h"
#include "ui/boosts/perk_cards.h"
#include "ui/widgets/modal.h"

namespace ui::boosts {
namespace {

using discord::commerce::BoostSlot, i18n::translate_format;

struct Choice {
  Caption label;
  ButtonKind kind = ButtonKind::Neutral;
  std::function<void()> act{};  // none: it closes the dialog
  bool enabled = true;
};

// The id tells the modal dialogs apart. Choices are listed from left to right, with the main one
// last.
struct Question {
  std::string_view id;
  Caption title;
  std::vector<Caption> paragraphs;
  std::vector<Choice> choices;
};

// Both values are always passed, and a sentence uses those that it names.
std::string naming(const PowerUp& perk, const char* sentence) {
  return translate_format(sentence, {{"title", perk_title(perk)}, {"cost", cost_label(perk.boost_price)}});
}

// Null if there is nothing to add to the general question. The sentences may contain {title}, so
// they have to go through naming.
const char* what_disabling_loses(Snowflake perk) {
  if (perk == sku::SERVER_TAG) return "If you choose to disable this perk, {title} will be removed from all members.";
  if (is_badge_pack(perk)) return "If this perk is disabled, your Server Tag will be reset to a default badge.";
  if (perk == sku::INVITE_LINK)
    return "You will immediately lose access to your Custom Invite Link, but the URL will be reserved for you for 30 "
           "days.";
  return nullptr;
}

Question disable_question(App& app, const BoostCatalogue& catalogue, const PowerUp& perk) {
  Question question{"boost_disable",
                    naming(perk, "Disable {title}?"),
                    {naming(perk, "Are you sure you want to disable {title}?")},
                    {{"Cancel", ButtonKind::Neutral, [&] { show_dialog(app, Dialog::Perk, perk.sku_id); }},
                     {"Disable Perk", ButtonKind::Danger, [&] { disable_perk(app, catalogue, perk); },
                      !app.state<PendingRequests>().is_toggling}}};
  if (const char* loss = what_disabling_loses(perk.sku_id)) question.paragraphs.push_back(naming(perk, loss));
  question.paragraphs.push_back(naming(perk, "Get {cost} back."));
  return question;
}

Question enabled_notice(App& app, const Guild& guild, const PowerUp& perk) {
  // A level has no settings of its own to open, so its notice can only be closed.
  if (perk.is_level)
    return {"boost_enabled",
            naming(perk, "You've reached {title}"),
            {naming(perk, "Congrats! Your server now has full access to all of the {title} perks.")},
            {{"Close", ButtonKind::Primary}}};
  return {"boost_enabled",
          naming(perk, "{title} enabled!"),
          {naming(perk, "In your server, go to Server Settings to start customizing {title}")},
          {{"Close"}, {"Configure", ButtonKind::Primary, [&] { open_perk_settings(app, guild.id, perk.sku_id); }}}};
}

Question not_enough_notice(App& app, uint32_t available, const PowerUp& perk) {
  // The dialog is rebuilt in each frame, so boosts may have become available since it opened.
  // Taking the smaller number keeps the difference at 0 instead of wrapping. A price of 3 with 1
  // available leaves 2 missing.
  const uint32_t missing = perk.boost_price - std::min(available, perk.boost_price);
  const char* sentence = missing == 1 ? "{title} costs {cost} and this server has {available} available. It needs "
                                        "{missing} more Boost before {title} can be enabled."
                                      : "{title} costs {cost} and this server has {available} available. It needs "
                                        "{missing} more Boosts before {title} can be enabled.";
  return {"boost_need",
          "Not enough Boosts",
          {translate_format(sentence, {{"title", perk_title(perk)},
                                       {"cost", cost_label(perk.boost_price)},
                                       {"available", available},
                                       {"missing", missing}})},
          {{"Cancel"}, {"Boost This Server", ButtonKind::Primary, [&] { open_apply_dialog(app); }}}};
}

bool is_usable(const BoostSlot& slot) {
  // A slot has to have an id, not be in use on a server, and be past its cooldown. A cooldown
  // without a readable time also counts as past, since an empty optional compares as less than any
  // number.
  return slot.id.value && !slot.premium_guild_subscription &&
         format::unix_ms_of(slot.cooldown_ends_at) <= format::now_ms();
}

Question no_boosts_notice(App& app, const Guild& guild) {
  const auto open_checkout = [&] {
    // Closes the dialog first, as the purchase goes on in the browser and nothing here waits for
    // it.
    show_dialog(app, Dialog::None);
    app.ctx().open_url(fmt::format("{}/channels/{}/boosts", discord::addresses::WEB, guild.id.value));
  };
  return {"boost_apply",
          "No unused Boosts",
          {"You have no unused Boosts to give this server.",
           "Buying another Boost is a purchase, and Discord only takes payment on its own checkout."},
          {{"Close"}, {"Open Discord's checkout", ButtonKind::Primary, open_checkout}}};
}

Question apply_question(App& app, const Guild& guild) {
  // Asked for in each frame, so the dialog moves on by itself from checking to the result.
  // open_apply_dialog has dropped the old answer, so opening the dialog again after an error makes
  // a new attempt.
  const auto slots = app::load(app, routes::boost_slots());
  if (slots.error)
    return {"boost_apply",
            "Boost This Server",
            {translate_format("Couldn't look up your Boosts: {e}", {{"e", format::cause(slots.error->text)}})},
            {{"Close"}}};
  if (!slots) return {"boost_apply", "Boost This Server", {"Checking your Boosts…"}, {{"Cancel"}}};
  // Slots that are in use or cooling down don't count, so a user who owns Boosts can still be told
  // that none are unused.
  const auto usable = std::ranges::count_if(*slots, is_usable);
  if (usable == 0) return no_boosts_notice(app, guild);
  // The search can't come up empty, because a count of 0 has returned above. The slot's id is
  // copied, so the click doesn't depend on the loaded list.
  const auto apply = [&, slot = std::ranges::find_if(*slots, is_usable)->id] { apply_boost(app, guild.id, slot); };
  return {"boost_apply",
          translate_format("Boost {name}?", {{"name", guild.name}}),
          {translate_format(usable == 1 ? "You have {n} unused Boost. Boosting {name} uses one of them."
                                        : "You have {n} unused Boosts. Boosting {name} uses one of them.",
                            {{"n", usable}, {"name", guild.name}}),
           "A Boost can't be moved to another server for 7 days after it's applied."},
          {{"Cancel"}, {"Boost", ButtonKind::Primary, apply, !app.state<PendingRequests>().is_applying}}};
}

std::optional<Question> open_question(App& app, const BoostCatalogue& catalogue) {
  const BoostDialog& dialog = app.state<BoostDialog>();
  // Comes before the search because this dialog is about the server and has no sku, so no perk
  // would be found.
  if (dialog.kind == Dialog::Apply) return apply_question(app, catalogue.guild);
  const PowerUp* perk = find_powerup(catalogue, dialog.sku);
  // The perk can be missing if a newly loaded listing no longer has it. Nothing is drawn then.
  if (!perk) return {};
  if (dialog.kind == Dialog::Disable) return disable_question(app, catalogue, *perk);
  if (dialog.kind == Dialog::Enabled) return enabled_notice(app, catalogue.guild, *perk);
  if (dialog.kind == Dialog::NotEnough) return not_enough_notice(app, available_boosts(catalogue), *perk);
  // The other kinds aren't questions, so this file draws nothing for them.
  return {};
}

void draw_paragraph(Ui& ui, const GalleyRef& text) {
  ui.label(text);
  ui.space(8);
}

void draw_question(Ui& ui, const Question& question) {
  // Keeps the title's lines clear of the close button in the corner; the paragraphs below use the
  // full width.
  constexpr float CLOSE_ROOM = 32;
  const auto& colours = palette::current();
  const float width = ui.available_width();
  // No vertical spacing is added between items, so the gaps are exactly those given by the calls
  // of space.
  ui.spacing() = {8, 0};
  draw_paragraph(
      ui, layout_text(ui, question.title.shown(), fonts::bold(20), colours.header_primary, width - CLOSE_ROOM, 24));
  ui.space(4);
  for (const Caption& paragraph : question.paragraphs)
    draw_paragraph(ui, layout_text(ui, paragraph.shown(), fonts::plain(16), colours.text_normal, width, 20));
  ui.space(16);
  ui.sized({width, 40}, Layout::row_from_right(), [&](Ui& ui) {
    // The row fills from the right, so the choices are placed in reverse: for Cancel and Boost,
    // Boost goes to the right edge first and Cancel then lands to its left.
    for (auto choice = question.choices.rbegin(); choice != question.choices.rend(); ++choice) {
      const ButtonLook look{
          .kind = choice->kind, .enabled = choice->enabled, .min_size = {96, 40}, .text_size = 16, .bold = false};
      // A choice without an action takes the same way out as dismissing the dialog, so the state
      // is reset in one place, in draw_choice_dialogs.
      if (button(ui, choice->label, look).clicked()) choice->act ? choice->act() : modal::dismiss(ui);
    }
  });
  ui.space(4);
}

}

void draw_choice_dialogs(App& app, Context& ctx, const BoostCatalogue& catalogue) {
  const auto question = open_question(app, catalogue);
  if (!question) return;
  const modal::Dialog look{.id = question->id, .width = 438, .foot = modal::Foot::None};
  // Without this reset, the state would still name the dialog and the next frame would open it
  // again. A button with an action changes the state itself.
  if (modal::show(ctx, look, [&](Ui& ui) { draw_question(ui, *question); }) == modal::Dismissed)
    show_dialog(app, Dialog::None);
}

}
