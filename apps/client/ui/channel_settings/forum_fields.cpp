/*
 * Lays out the settings of a forum-like channel from top to bottom. The sections change the given
 * ChannelEdit in place, apart from the tags themselves, which are edited in a dialog of their own.
 * lead_to leaves a request in the page's state, and the next drawing that is not a sizing pass
 * takes it and hands it to the section concerned. Controls run before the preview beside them, so
 * the preview shows a change in the same pass.
 */
#include "ui/channel_settings/forum_fields.h"

#include <algorithm>

#include "discord/model/flags.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/channel_settings/emoji_choice.h"
#include "ui/channel_settings/forum_previews.h"
#include "ui/channel_settings/forum_tags.h"
#include "ui/channel_settings/guidelines.h"
#include "ui/settings_frame/page.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/label.h"

namespace ui::channel_settings {
namespace {

using settings_frame::state;
using Part = wishes::OpenChannelSettings::Part;

constexpr uint8_t LIST = 1, GALLERY = 2;
constexpr Choice<uint8_t> LAYOUTS[] = {{LIST, "List View"}, {GALLERY, "Gallery View"}};
constexpr Choice<uint8_t> SORT_ORDERS[] = {{0, "Recent Activity"}, {1, "Creation Time"}};
constexpr Choice<bool> TAG_MATCHING[] = {{false, "Match Some"}, {true, "Match All"}};

// The part that the next drawing should bring forward. Top stands for no request.
struct Wanted {
  Part part = Part::Top;
};

// In a narrow window, the preview is below the controls.
void beside_preview(Ui& ui, float preview_width, Body controls, Body preview) {
  constexpr float GAP = 24, NARROWEST = 200;
  // What is left for the controls. The layout preview is 272 wide, so the two stand side by side
  // from 272 + 24 + 200 = 496 upwards.
  const float width = ui.available_width() - preview_width - GAP;
  if (width < NARROWEST) {
    controls(ui);
    ui.space(16);
    return preview(ui);
  }
  ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
    ui.spacing().x = GAP;
    ui.column([&](Ui& ui) {
      ui.set_width(width);
      controls(ui);
    });
    preview(ui);
  });
}

void draw_tags(App& app, Ui& ui, const Channel& channel, ChannelEdit& edit, bool is_wanted) {
  begin_field(ui, "TAGS", "Help people organize their posts into subcategories by creating a tag.");
  draw_forum_tags(app, ui, channel, is_wanted);
  ui.space(20);
  // The check box needs a bool of its own, as the setting is one bit of flags. A change means that
  // the bit differs from the box, so flipping it brings them together and leaves the other bits
  // alone.
  bool is_required = edit.flags & channel_flag::POST_NEEDS_TAG;
  if (check_box(ui, is_required, "Require people to select tags when posting").changed())
    edit.flags ^= channel_flag::POST_NEEDS_TAG;
}

void draw_default_reaction(App& app, Ui& ui, EmojiChoice& reaction, bool is_wanted) {
  // Taken before anything is drawn, so that the Remove link and the preview already know the new
  // emoji.
  if (const auto picked = take_picked_emoji(app, EmojiFor::DefaultReaction)) reaction = choice_of(*picked);
  begin_field(ui, "DEFAULT REACTION",
              "Pick a default emoji that your members will use to react to a post from this channel.");
  const auto draw_buttons = [&](Ui& ui) {
    ui.spacing().x = 8;
    const Response select = button(ui, "Select emoji");
    if (is_wanted) select.scroll_to_me(Align::Center);
    // A request from lead_to opens the picker as a click would, 8 to the right of the button and
    // 120 above its top.
    if (select.clicked() || is_wanted)
      pick_emoji(app, EmojiFor::DefaultReaction, {select.rect.max.x + 8, select.rect.min.y - 120});
    if (!reaction.empty() && text_link(ui, "Remove", palette::current().danger).clicked()) reaction = {};
  };
  // A little over half the width, within limits: 600 gives 330 and leaves 246 for the controls,
  // while 400 gives the minimum of 240, leaves 136, and so puts the preview below.
  const float width = std::clamp(ui.available_width() * 0.55f, 240.f, 364.f);
  beside_preview(
      ui, width, [&](Ui& ui) { ui.row(draw_buttons); }, [&](Ui& ui) { draw_reaction_preview(ui, reaction, width); });
}

void draw_slowmodes(Ui& ui, ChannelEdit& edit) {
  const auto draw = [&](const char* title, uint32_t& seconds, const char* hint) {
    label(ui, title, fonts::plain(16), palette::current().header_primary);
    ui.space(8);
    // The title is part of the id, which keeps the two boxes on this page apart.
    slowmode_box(ui, Id::of("slowmode", std::string_view(title)), seconds);
    field_hint(ui, hint);
  };
  begin_field(ui, "SLOWMODE");
  draw("Posts", edit.rate_limit_per_user,
       "Members will be restricted to creating one post per this interval, unless they have the Bypass Slowmode "
       "permission.");
  ui.space(20);
  draw("Messages", edit.default_thread_rate_limit_per_user,
       "Members will be limited to one message per this interval for any new posts, unless they have the Bypass "
       "Slowmode permission.");
}

void draw_default_layout(Ui& ui, uint8_t& layout) {
  const auto draw_controls = [&](Ui& ui) {
    field_label(ui, "DEFAULT LAYOUT");
    description(ui,
                "Set the default layout view to a media-focused gallery or a text-focused list. Members will still be "
                "able to toggle between these options.");
    ui.space(8);
    const uint8_t shown = layout == GALLERY ? GALLERY : LIST;  // 0, "not set", stays until another is chosen
    uint8_t chosen = shown;
    // With layout at 0, picking List View writes nothing, because it is what was shown, and
    // picking Gallery View writes 2.
    if (select_box<uint8_t>(ui, Id::of("forum_layout"), chosen, LAYOUTS) && chosen != shown) layout = chosen;
  };
  separator(ui);
  beside_preview(ui, LAYOUT_PREVIEW.x, draw_controls, [&](Ui& ui) { draw_layout_preview(ui, layout == GALLERY); });
}

void draw_sorting(Ui& ui, ChannelEdit& edit) {
  begin_field(ui, "SORT ORDER",
              "Set the default sort order for new posts. Members will still be able to toggle between these options.");
  // The placeholder names the first order, for an edit whose value is not among the choices.
  select_box<uint8_t>(ui, Id::of("forum_default_sort"), edit.default_sort_order, SORT_ORDERS,
                      {.placeholder = SORT_ORDERS[0].text});
  ui.space(24);
  field_label(ui, "TAG MATCHING");
  description(ui,
              "Set the default tag matching behaviour. Members will still be able to toggle between these options.");
  ui.space(8);
  select_box<bool>(ui, Id::of("forum_tag_matching"), edit.matches_all_tags, TAG_MATCHING);
}

}

// There is one slot, so a second call before the next drawing replaces the first.
void lead_to(App& app, Part part) {
  state<Wanted>(app).part = part;
}

void draw_forum_fields(App& app, Ui& ui, const Channel& channel, ChannelEdit& edit) {
  // A sizing pass must leave the request alone, or it would be used up before the pass that can
  // act on it. Resetting it to Top makes it act once; otherwise the emoji picker would be asked
  // for again at every drawing.
  const Part wanted = ui.sizing_pass() ? Part::Top : std::exchange(state<Wanted>(app).part, Part::Top);
  begin_field(ui, "POST GUIDELINES");
  draw_guidelines(app, ui, edit.topic, wanted == Part::Guidelines);
  draw_tags(app, ui, channel, edit, wanted == Part::Tags);
  draw_default_reaction(app, ui, edit.default_reaction_emoji, wanted == Part::DefaultReaction);
  draw_slowmodes(ui, edit);
  // Other channel types that share these fields have no choice of layout, and their value is left
  // untouched.
  if (channel.type == ChannelType::Forum) draw_default_layout(ui, edit.default_forum_layout);
  draw_sorting(ui, edit);
  draw_content_visibility(ui, edit);
  draw_archive_duration(ui, edit,
                        "New posts will not show in the channel list after being inactive for the specified duration.");
}

}
