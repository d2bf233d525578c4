/*
 * Edits a guild's Server Tag as a draft, with a live preview beside or below the editor. The tab
 * loads the managed profile, takes a draft of its settings from the settings frame, and lets the
 * editor's steps change that draft in place. The frame gets save_tag to send it and merge_tag to
 * reconcile it with newer settings. The preview paints the draft, while adopting the tag works on
 * the saved one. Guilds without the tag feature get a short explanation and a button instead.
 */
#include <algorithm>

#include "app/pages.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "base/merged.h"
#include "base/text/characters.h"
#include "discord/addresses.h"
#include "discord/routes/guilds.h"
#include "discord/routes/server_tags.h"
#include "store/guilds.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/tabs.h"
#include "ui/server_settings/tag/badge_chooser.h"
#include "ui/server_settings/ways_out.h"
#include "ui/server_tag/adopt_dialog.h"
#include "ui/server_tag/badge_art.h"
#include "ui/server_tag/chat_preview.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/link_sentence.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::server_settings {
namespace {

using server_tag::DEFAULT_BADGE, settings_frame::state, settings_frame::target;

constexpr std::string_view SAMPLE_TAG = "WUMP";

struct NameField {
  bool was_focused = false;  // the field takes the focus once each time the window opens
};

void tell_refusal(App& app, const app::ApiError& error) {
  // Either sign is enough: the status, or the words in the text in whatever case. Other errors
  // keep their cause in the message.
  if (error.status == 429 || text::lower(error.text).contains("rate limit"))
    return app::toast_error(app, "Too many server tag updates. Please try again later.");
  app::toast_failure(app, "Couldn't save the Server Tag: {e}", error);
}

void save_tag(App& app, const TagSettings& before, const TagSettings& edited) {
  close_custom_colours(app);
  settings_frame::send(app, routes::change_tag_settings(target(app), before, edited), tell_refusal,
                       [](App& app, ManagedProfile answer) {
                         // This copy must come before the move below, which may leave
                         // answer.profile empty. Two loaded records hold the profile, and both are
                         // brought up to date if present.
                         if (GuildProfile* shown = app::find_loaded(app, routes::guild_profile(target(app))))
                           *shown = answer.profile;
                         if (auto* shown = app::find_loaded(app, routes::managed_profile(target(app))))
                           *shown = std::move(answer);
                       });
}

// Merges field by field from the old saved settings, the draft and the new saved settings. A field
// added to TagSettings has to be listed here as well to take part.
TagSettings merge_tag(const TagSettings& before, const TagSettings& edited, const TagSettings& now) {
  return base::merged_fields(before, edited, now, &TagSettings::tag, &TagSettings::badge, &TagSettings::colours);
}

void draw_locked_face(App& app, Ui& ui) {
  const palette::Palette& colours = palette::current();
  label(ui,
        "Create a tag that your server members can display next to their name! Anyone outside your server can view "
        "your Server Profile through the Server Tag and, if applications are enabled, they can apply to join.",
        fonts::medium(14), colours.header_secondary);
  ui.space(16);
  label(ui, "Server Tags are a Boost perk.", fonts::medium(14), colours.text_normal);
  ui.space(10);
  if (button(ui, "Unlock with Boosting").clicked()) leave_for_boosts(app);
}

void draw_introduction(App& app, Ui& ui) {
  const auto clicked = link_sentence(
      ui,
      "Create a tag that your server members can display next to their name! Anyone outside your server can "
      "view your {profile} through the Server Tag and, if applications are enabled, they can {apply}.",
      {{"profile", "Server Profile"}, {"apply", "apply to join"}}, fonts::medium(14),
      palette::current().header_secondary);
  // The answer is the key of the clicked link's gap, so these keys must match those in the
  // sentence.
  if (clicked) settings_frame::go_to(app, clicked == "profile" ? "PROFILE" : "ACCESS");
}

// The sentence's one gap is the link. True: it was clicked.
bool draw_notice(Ui& ui, const char* sentence, const char* link) {
  constexpr Colour BLUE{136, 184, 247, 255};
  const palette::Palette& colours = palette::current();
  const Frame frame{
      .inner = {43, 9, 9, 9}, .corners = CornerRadii::same(4), .fill = BLUE.scaled(0.08f), .line = {1, BLUE}};
  // Set from inside the frame's callback, because show() itself answers with the box.
  bool is_clicked = false;
  const Response box = frame.show(ui, [&](Ui& ui) {
    ui.set_min_width(ui.available_width());
    is_clicked = link_sentence(ui, sentence, {{"link", link}}, fonts::medium(12), colours.text_normal).has_value();
  });
  // Painted after the box, whose height depends on how the sentence wraps. The circle spans 10 to
  // 32 from the left edge, within the inner margin of 43.
  const Vec2 mark{box.rect.min.x + 21, box.rect.center().y};
  ui.painter().circle(mark, 11, BLUE);
  ui.painter().circle(mark + Vec2{0.3f, -4.7f}, 1.3f, colours.bg_primary);
  ui.painter().segment(mark + Vec2{0, -1.2f}, mark + Vec2{-0.7f, 4.4f}, {2, colours.bg_primary});
  return is_clicked;
}

void draw_enable_card(Ui& ui, TagSettings& edited) {
  const palette::Palette& colours = palette::current();
  const Rect card = ui.allocate({ui.available_width(), 48}).rect;
  const std::string_view title = i18n::translate("Enable Server Tag");
  ui.painter().rect(card, CornerRadii::same(4), colours.bg_secondary);
  // The width leaves 16 before the title and 60 at the right for the switch.
  paint_line(ui, {card.min.x + 16, card.center().y}, title, fonts::bold(16), colours.header_primary, card.width() - 76);
  ui.child({.rect = card.grown(-16, 0), .layout = Layout::row_from_right()}, [&](Ui& ui) {
    // The optional is the switch: nullopt is off, while an empty string is on with no name typed
    // yet.
    bool is_on = edited.tag.has_value();
    if (!toggle_switch(ui, is_on).describe(WidgetNode::Checkbox, title, is_on ? "on" : "off").changed()) return;
    // Only the name is dropped. Badge and colours stay in the draft and are there again if the tag
    // is switched back on.
    if (!is_on) return edited.tag.reset();
    edited.tag.emplace();
    if (!edited.badge) edited.badge = DEFAULT_BADGE;
  });
}

void draw_name_box(App& app, Ui& ui, const Rect& box, TagSettings& edited) {
  const palette::Palette& colours = palette::current();
  ui.painter().rect(box, CornerRadii::same(4), colours.bg_tertiary);
  server_tag::paint_tag_badge(ui, Rect::from_size(box.min + Vec2{15, 15}, {40, 40}),
                              edited.badge.value_or(DEFAULT_BADGE), edited.colours);
  // Gives the field a string to work on while the tag is off; the field isn't interactive then.
  std::string none;
  const TextEdit edit{.text = edited.tag ? *edited.tag : none,
                      .name = i18n::translate("Choose Name"),
                      .id = Id::of("tag_name"),
                      .width = 100,
                      .font = fonts::plain(24),
                      .colour = colours.text_normal,
                      .hint = Text(SAMPLE_TAG).size(24).colour(colours.text_muted.scaled(0.6f)),
                      .char_limit = 4,
                      .interactive = edited.tag.has_value()};
  ui.child({.rect = Rect{box.min + Vec2{61, 0}, box.max}, .layout = Layout::row()}, [&](Ui& ui) {
    const Response field = edit.show(ui);
    const bool has_appeared = edited.tag && !ui.sizing_pass();
    // has_appeared is tested first, so a sizing pass or a tag that is off doesn't use up the one
    // time. exchange then sets the flag and answers with its old value.
    if (has_appeared && !std::exchange(state<NameField>(app).was_focused, true)) field.request_focus();
    // Focus goes before the pointer, and the pointer counts over the whole box, badge included,
    // but only while the tag is on.
    const Colour line = field.has_focus()                    ? colours.text_link
                        : edited.tag && ui.pointer_over(box) ? palette::faint(112)
                                                             : colours.border;
    ui.painter().rect(box.grown(-1), CornerRadii::same(3), {}, {1, line});
  });
}

// The rule is beside the box, or below it in a narrow column.
void draw_name_rule(Ui& ui, const Rect& box) {
  const Caption rule = "You may use max. 4 characters, alphabet and numbers.";
  const Colour muted = palette::current().text_muted;
  // In a column of 352 the box of 166 and the gap of 12 leave 174, enough for the rule. In one of
  // 200 only 22 are left, so it goes below.
  const float left = box.max.x + 12, room = ui.max_rect().max.x - left;
  if (room < 100) {
    ui.space(8);
    label(ui, rule, fonts::medium(12), muted);
    return;
  }
  const GalleyRef lines = ui.painter().layout(rule.shown(), fonts::medium(12), muted, room);
  // The text may wrap to several lines; taking off half its height centres it on the box.
  ui.painter().galley({left, box.center().y - lines->rect.height() / 2}, lines, muted);
}

void draw_name_chooser(App& app, Ui& ui, const TagSettings& saved, TagSettings& edited) {
  draw_tag_step_title(ui, "Choose Name");
  const Rect box = ui.allocate({166, 70}).rect;
  draw_name_box(app, ui, box, edited);
  draw_name_rule(ui, box);
  if (saved.tag == edited.tag.value_or("")) return;
  ui.space(12);
  if (draw_notice(ui,
                  "Updating your Server Tag will require all your members to manually reapply the tag to their "
                  "profile. We do this to prevent abuse. {link}",
                  "Learn more"))
    ui.ctx().open_url(std::string(discord::addresses::SUPPORT) + "/hc/en-us/articles/31444248479639");
}

void draw_editor(App& app, Ui& ui, const Guild& guild, const ManagedProfile& saved, TagSettings& edited) {
  draw_introduction(app, ui);
  if (!saved.is_public) {
    ui.space(16);
    if (draw_notice(ui, "Your Server Profile is private. Users will not be able to see it from a Server Tag. {link}",
                    "Edit Setting"))
      app::toast(app, "TalVerno can't change a Server Profile's visibility yet.");
  }
  ui.space(24);
  // Stays outside the disabled part below, or a tag that is off could never be switched on. It
  // also comes first, so the steps follow a flip in the same frame.
  draw_enable_card(ui, edited);
  ui.enabled_if(edited.tag.has_value(), [&](Ui& ui) {
    // The steps remain visible but faint while the tag is off.
    if (!edited.tag) ui.painter().set_opacity(0.3f);
    ui.scope([&](Ui& ui) { draw_name_chooser(app, ui, saved.settings, edited); });
    draw_badge_chooser(app, ui, guild, edited);
    draw_colour_chooser(app, ui, edited);
  });
}

void paint_tag_preview(Ui& ui, Vec2 left_center, const TagSettings& settings) {
  // The sample stands in both when the tag is off and when its name is still empty, so the chip is
  // never blank.
  const std::string_view text = settings.tag && !settings.tag->empty() ? *settings.tag : SAMPLE_TAG;
  // The 24 is the room around the text: a badge of 12 starting at 4, the text from 20 on, and 4 at
  // the end.
  const Rect chip = Rect::anchored(left_center, {text_width(ui, text, fonts::bold(12)) + 24, 16}, LEFT_CENTER);
  ui.painter().rect(chip, CornerRadii::same(4), palette::faint(51));
  server_tag::paint_tag_badge(ui, Rect::from_size(chip.min + Vec2{4, 2}, {12, 12}),
                              settings.badge.value_or(DEFAULT_BADGE), settings.colours);
  paint_line(ui, left_center + Vec2{20, 0}, text, fonts::bold(12), palette::current().text_normal);
}

// Shows the user's own message with the saved tag and offers to adopt it. saved.settings.tag must
// have a value, since the button's action dereferences it; draw_preview checks that.
void draw_adopt_card(App& app, Ui& ui, const User& me, const ManagedProfile& saved) {
  const palette::Palette& colours = palette::current();
  const Snowflake guild = target(app);
  const bool is_worn = server_tag::wears_tag_of(app.store(), guild);
  ui.set_min_width(ui.available_width());
  label(ui,
        is_worn ? "You're currently using this Server Tag. This is how people will see you."
                : "You don't have this Server Tag on your own profile yet. Would you like to adopt it?",
        fonts::medium(12), colours.text_muted);
  // Takes a strip 25 high but paints a line of 1, as 12 is cut from above and below. The 16 at
  // each side carry it across the card's inner margin.
  ui.painter().rect(ui.allocate({ui.available_width(), 25}).rect.grown(16, -12), {}, colours.bg_primary);

  const Rect row = ui.allocate({ui.available_width(), 40}).rect, avatar = Rect::from_size(row.min, {40, 40});
  paint_avatar(ui, avatar, me);
  paint_avatar_decoration(ui, avatar, me);
  // The answer is the point just after the name, where the tag goes.
  const Vec2 behind_name = server_tag::paint_preview_message(ui, row, store::name_in(app.store(), guild, {}, me),
                                                             colours.text_normal, "wow, this looks so cool");
  paint_tag_preview(ui, behind_name, saved.settings);
  ui.space(12);

  const ButtonLook look{.enabled = !is_worn && !server_tag::is_adopting(app),
                        .min_size = {ui.available_width(), 40},
                        .text_size = 16,
                        .bold = false};
  // Adopting is put off with app.later, so the guild and the tag are captured as copies and don't
  // depend on what this frame has loaded.
  if (button(ui, "Adopt Tag", look).clicked())
    app.later([guild, tag = GuildTag{*saved.settings.tag, saved.profile.badge_hash}](App& app) {
      server_tag::adopt_tag(app, guild, tag);
    });
}

void draw_preview(App& app, Ui& ui, const ManagedProfile& saved, const TagSettings& edited) {
  server_tag::paint_chat_preview(ui, ui.allocate({ui.available_width(), server_tag::PREVIEW_HEIGHT}).rect,
                                 [&](Vec2 at) { paint_tag_preview(ui, at, edited); });
  const auto& me = app.store()->me;
  // The card needs a known user and a saved tag. It also goes away as soon as the draft switches
  // the tag off, before that is saved.
  if (!me || !edited.tag || !saved.settings.tag) return;
  ui.space(16);
  const Frame card{.inner = Margin::same(16), .corners = CornerRadii::same(4), .fill = palette::current().bg_tertiary};
  card.show(ui, [&](Ui& ui) { draw_adopt_card(app, ui, *me, saved); });
}

void draw_tag_tab(App& app, Ui& ui) {
  constexpr float NARROWEST = 200, WIDEST = 352, GAP = 40, PREVIEW = 288;
  page_title(ui, "Server Tag");
  const Guild* guild = store::guild(app.store(), target(app));
  if (!guild) return;
  // Checked before the profile is loaded, so a guild without the feature causes no request for it.
  if (!has_feature(*guild, "GUILD_TAGS")) return draw_locked_face(app, ui);
  const auto saved = settings_frame::load(app, routes::managed_profile(guild->id));
  if (not_loaded(ui, saved)) return;
  // A reference into the frame's draft: what the widgets write here is what save_tag later gets as
  // edited.
  TagSettings& edited = settings_frame::draft(app, saved->settings, save_tag, merge_tag);

  const float width = ui.available_width(), beside_preview = width - GAP - PREVIEW;
  // Side by side needs 200 + 40 + 288 = 528. A width of 700 leaves 372 for the editor, capped at
  // 352; a width of 500 leaves 172, so the preview goes below.
  const bool is_side_by_side = beside_preview >= NARROWEST;
  ui.with_layout({is_side_by_side ? Direction::LeftToRight : Direction::TopDown}, [&](Ui& ui) {
    // Without the usual spacing, GAP is the whole distance between the two columns.
    ui.spacing() = {};
    ui.column([&](Ui& ui) {
      ui.set_width(std::min(is_side_by_side ? beside_preview : width, WIDEST));
      draw_editor(app, ui, *guild, *saved, edited);
    });
    ui.space(GAP);
    ui.column([&](Ui& ui) {
      ui.set_width(std::min(width, PREVIEW));
      draw_preview(app, ui, *saved, edited);
    });
  });
}

}

// The picker's open flag is kept between frames, so the page also names the function that clears
// it.
constexpr settings_frame::Page TAG_TAB{.key = "TAG",
                                       .title = "Server Tag",
                                       .is_allowed = has_any<MANAGE_GUILD>,
                                       .draw = draw_tag_tab,
                                       .left = close_custom_colours};

}
