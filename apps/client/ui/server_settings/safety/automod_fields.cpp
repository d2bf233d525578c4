/*
 * Draws the fields with which an AutoMod rule is edited: its trigger, the responses and the exempt
 * roles and channels. The widgets write straight into the form that the caller owns, and nothing
 * is saved from here. Word lists, patterns and the mention limit stay text in the form, just as
 * they were typed. The trigger decides which fields appear and whether a time out is offered.
 * begin_rule_fields puts the focus into one of these fields through ids that it shares with the
 * drawing code.
 */
#include "ui/server_settings/safety/automod_fields.h"

#include <algorithm>
#include <functional>

#include "base/text/strings.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "toolkit/groups.h"
#include "ui/moderation/timeouts.h"
#include "ui/server_settings/channel_choices.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/focus_at_end.h"
#include "ui/widgets/label.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

using namespace automod_trigger;
using IdChoice = Choice<std::optional<Snowflake>>;

constexpr float DENSE = 14;  // around a separator
constexpr size_t LONGEST_LIST = 60'000;

// The numbers are what the rule's presets hold, so they are values of the rule and not positions
// in this list.
constexpr Choice<uint8_t> WORD_LIST_PRESETS[] = {{1, "Profanity"}, {2, "Sexual Content"}, {3, "Slurs"}};

// The texts and the limit in which the two lists of exemptions differ. `add` is also the id of the
// select box, so it must be different for each kind; `gone` stands in for an id without a name.
struct Exemptions {
  const char *caption, *add, *gone;
  size_t most;
};
constexpr Exemptions ROLES{"EXEMPT ROLES", "Add a role", "deleted role", 20};
constexpr Exemptions CHANNELS{"EXEMPT CHANNELS", "Add a channel", "deleted channel", 50};

// The fields' ids don't contain the rule's id: a new rule gets its id while the user may still be typing.
Id field_id(const char* field) {
  // Doesn't depend on a Ui either, so begin_rule_fields can name a field from outside the drawing
  // code.
  return Id::of("automod_rule", field);
}

void draw_explained_field(Ui& ui, const Caption& explanation, const TextField& field) {
  // The caption is drawn apart from the field, so that the explanation fits between the two. That
  // is why the callers mark the field's own label as only heard.
  field_label(ui, field.label.caption);
  description(ui, explanation);
  ui.space(8);
  text_field(ui, field);
  ui.space(12);
}

void draw_custom_words(Ui& ui, AutoModRuleForm& form) {
  text_field(ui, {.text = form.rule.name, .id = field_id("name"), .label = "RULE NAME", .limit = 100});
  draw_explained_field(ui, "Separate words with commas. Use * at the start or end of a word to match parts of words.",
                       {.text = form.keywords,
                        .id = field_id("words"),
                        .label = only_heard("BLOCK WORDS"),
                        .hint = "e.g. spoiler, *bad*",
                        .rows = 3,
                        .limit = LONGEST_LIST});
  // Unlike the words, the patterns are split by line, as a comma can be part of a pattern.
  draw_explained_field(ui, "One pattern per line (up to 10).",
                       {.text = form.patterns,
                        .id = ui.id().with("patterns"),
                        .label = only_heard("REGEX PATTERNS"),
                        .rows = 3,
                        .limit = 2700});
}

void draw_word_lists(Ui& ui, std::vector<uint8_t>& presets) {
  field_label(ui, "WORD LISTS");
  for (const auto& preset : WORD_LIST_PRESETS) {
    bool is_chosen = std::ranges::count(presets, preset.value);
    if (!toggle_row(ui, preset.text, is_chosen)) continue;
    // Erased in both cases and added again if chosen, so a preset can't be in the list twice.
    // Turning on 2 makes {1, 3} into {1, 3, 2}; turning off 1 then leaves {3, 2}.
    std::erase(presets, preset.value);
    if (is_chosen) presets.push_back(preset.value);
  }
}

void draw_mention_limit(Ui& ui, AutoModRuleForm& form) {
  draw_explained_field(ui, "The number of unique role and user mentions allowed in a message (up to 50).",
                       {.text = form.mention_limit,
                        .id = field_id("mentions"),
                        .label = only_heard("MENTION LIMIT"),
                        .hint = "20",
                        .limit = 2,
                        .width = 120});
  // Runs after the field was drawn, so letters that were typed or pasted are gone within the same
  // frame: "2x" becomes "2".
  form.mention_limit = text::keep(form.mention_limit, [](char32_t typed) { return typed >= '0' && typed <= '9'; });
  toggle_row(ui, "Mention raid protection", form.rule.protects_from_mention_raids,
             "Restrict members who send unusually many mentions across messages.");
}

void draw_trigger(Ui& ui, AutoModRuleForm& form) {
  switch (form.rule.trigger) {
  case CUSTOM_WORDS:
    draw_custom_words(ui, form);
    break;
  case FLAGGED_WORDS:
    draw_word_lists(ui, form.rule.presets);
    break;
  case MENTION_SPAM:
    // Returns, as the allow list below belongs to the two triggers that look for words.
    return draw_mention_limit(ui, form);
  default:
    // The cast drops the value of description, so that it can stand in the return of a void
    // function.
    return void(description(ui, "Discord detects the spam: there's nothing to set up."));
  }
  draw_explained_field(ui, "Separate with commas. These never trigger the rule.",
                       {.text = form.allow_list,
                        .id = ui.id().with("allowed"),
                        .label = only_heard("ALLOW WORDS OR PHRASES"),
                        .rows = 2,
                        .limit = LONGEST_LIST});
}

void draw_responses(Ui& ui, const store::Store& store, Snowflake guild, AutoModRuleForm& form) {
  field_label(ui, "RESPONSES");
  toggle_row(ui, "Block message", form.blocks_message,
             "Stops the message from being sent. Members see a notice in the channel.");
  // Turning a response off hides its fields but doesn't clear them, so the text, the channel or
  // the duration is back when it is turned on again.
  if (form.blocks_message) {
    text_field(ui, {.text = form.custom_message,
                    .id = ui.id().with("message"),
                    .label = in_field("Custom message (optional)"),
                    .limit = 150});
    ui.space(12);
  }
  toggle_row(ui, "Send alert", form.sends_alert, "Sends an alert with the flagged message to a channel.");
  if (form.sends_alert) {
    select_box(ui, Id::of("rule_alert_channel"), form.alert_channel,
               channel_choices(store, guild, {ChannelType::Text}, form.alert_channel, "Select a channel"),
               {.placeholder = "Select a channel"});
    ui.space(12);
  }
  // Not every rule can time members out, and for those that can't the switch isn't drawn at all.
  if (!can_time_out(form.rule)) return;
  toggle_row(ui, "Time out member", form.times_out, "Keeps the member from chatting or joining voice for a while.");
  if (!form.times_out) return;
  // The select box has no visible label, so it is given a name here, right before it is drawn.
  name_next(ui, i18n::translate("Duration"));
  // The placeholder spells out the present duration, for a rule whose length isn't among those on
  // offer.
  select_box<uint32_t>(ui, Id::of("rule_timeout"), form.timeout_seconds, moderation::TIMEOUTS,
                       {.width = 200, .placeholder = format::duration(form.timeout_seconds)});
}

// True: its cross was clicked.
bool draw_chip(Ui& ui, Id id, std::string_view name, float widest) {
  // 8 before the name, 4 after it, the cross of 16 and 4 at the end make 32. A name of 70 gives a
  // chip of 102; if there is room for 90, the chip gets 90 and the name is cut to 58.
  constexpr float CROSS = 16, AROUND_NAME = 8 + 4 + CROSS + 4;
  const FontSpec font = fonts::plain(13);
  const Rect chip = ui.allocate({std::min(text_width(ui, name, font) + AROUND_NAME, widest), 24}).rect;
  ui.painter().rect(chip, CornerRadii::same(6), palette::faint(31));
  paint_line(ui, {chip.min.x + 8, chip.center().y}, name, font, palette::current().text_normal, widest - AROUND_NAME);
  const Rect cross = Rect::around({chip.max.x - 4 - CROSS / 2, chip.center().y}, {CROSS, CROSS});
  // The crosses all look alike, so the spoken name says whom or what this one removes.
  const IconLook look{.glyph = 9, .name = i18n::translate_format("Remove {name}", {{"name", name}}), .fill = NO_FILL};
  return close_button_at(ui, cross, id, look).clicked();
}

void draw_exemptions(Ui& ui, const Exemptions& kind, std::vector<Snowflake>& exempt, std::vector<IdChoice> offered,
                     FunctionRef<std::string_view(Snowflake)> name_of) {
  field_label(ui, kind.caption);
  if (!exempt.empty()) {
    const float widest = ui.available_width();
    // Kept until the row is done, since erasing while the loop runs over the same list would break
    // the loop.
    std::optional<Snowflake> removed;
    ui.wrapping_row([&](Ui& ui) {
      ui.spacing() = {6, 6};
      for (const Snowflake id : exempt) {
        // An id stays in the rule after its role or channel was deleted. It still gets a chip, so
        // that it can be removed.
        const std::string_view name = name_of(id);
        if (draw_chip(ui, ui.id().with(id.value), name.empty() ? i18n::translate(kind.gone) : name, widest))
          removed = id;
      }
    });
    // Without a click this is null, which equals no id, so nothing is erased.
    std::erase(exempt, removed);
    ui.space(8);
  }
  // What is already exempt isn't offered again, which also keeps the list free of duplicates.
  std::erase_if(offered, [&](const IdChoice& choice) { return std::ranges::count(exempt, choice.value); });
  // Starts empty in each frame, so the box shows its placeholder again after a choice instead of
  // the role or channel that was just added.
  std::optional<Snowflake> added;
  // Closed at the limit of 20 roles or 50 channels, and when there is nothing left to add.
  select_box(ui, Id::of(std::string_view(kind.add)), added, offered,
             {.width = 220, .placeholder = kind.add, .enabled = exempt.size() < kind.most && !offered.empty()});
  if (added) exempt.push_back(*added);
}

// The roles that can be exempt, the highest first.
std::vector<IdChoice> role_choices(const store::Store& store, Snowflake id) {
  // Pointers into the store's guild, used just within this call. An unknown guild gives no
  // choices.
  std::vector<const Role*> roles;
  if (const Guild* guild = store::guild(store, id))
    for (const Role& role : guild->roles)
      if (role.id != id && !role.managed) roles.push_back(&role);
  // Roles in the same position keep the order that they have in the guild.
  std::ranges::stable_sort(roles, std::greater(), &Role::position);
  std::vector<IdChoice> choices;
  for (const Role* role : roles) choices.push_back({role->id, role->name});
  return choices;
}

}

// Picks the field to type in first. A rule about mentions starts at its limit; the triggers
// without a main text field get no focus.
void begin_rule_fields(Context& ctx, const AutoModRuleForm& form) {
  if (form.rule.trigger == MENTION_SPAM) focus_at_end(ctx, field_id("mentions"), form.mention_limit);
  if (form.rule.trigger != CUSTOM_WORDS) return;
  // A rule with an id exists already, so the cursor goes behind its words to add more. A new one
  // has a name that is meant to be typed over.
  if (form.rule.id)
    focus_at_end(ctx, field_id("words"), form.keywords);
  else
    focus_to_replace(ctx, field_id("name"), form.rule.name);
}

// Runs in each frame, from the top down. A switch changes the form at once, so the fields that
// depend on it follow in the same frame.
void draw_rule_fields(Ui& ui, const store::Store& store, Snowflake guild, AutoModRuleForm& form) {
  using enum ChannelType;
  separator(ui, DENSE);
  toggle_row(ui, "Enabled", form.rule.enabled);
  draw_trigger(ui, form);
  separator(ui, DENSE);
  draw_responses(ui, store, guild, form);
  separator(ui, DENSE);
  draw_exemptions(ui, ROLES, form.rule.exempt_roles, role_choices(store, guild),
                  [&](Snowflake role) { return store::role_name(store, guild, role); });
  ui.space(12);
  draw_exemptions(
      ui, CHANNELS, form.rule.exempt_channels,
      channel_choices(store, guild, {Text, Voice, Category, Announcement, Stage, Directory, Forum, Media}, {}),
      [&](Snowflake id) {
        // An empty name makes draw_exemptions show "deleted channel" instead.
        const Channel* channel = store::channel(store, id);
        return channel ? store::channel_display_name(store, *channel) : std::string_view();
      });
  separator(ui, DENSE);
}

}
