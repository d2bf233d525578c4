/*
 * Shows a forum's tags as pills and edits one of them at a time in a dialog. A click on a pill or
 * on the add button fills the TagEditor in the page's state, and the dialog is shown for as long
 * as that holds a tag. Saving and removing send requests built from the editor. Their answers go
 * into the store first and then into the editor, if there still is one.
 */
#include "ui/channel_settings/forum_tags.h"

#include "base/json/value.h"
#include "base/text/characters.h"
#include "store/channels.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/channel_settings/emoji_choice.h"
#include "ui/channel_settings/window.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/text_fields.h"

namespace ui::channel_settings {
namespace {

using routes::ForumTagEdit, settings_frame::state, settings_frame::target;

constexpr size_t MOST_TAGS = 20, LONGEST_NAME = 20;

// The draft is in tag, and an id in it tells a change from a creation. The tag as last known from
// the server is in before, which a change request needs along with the draft.
struct TagEditor {
  std::optional<ForumTagEdit> tag;  // none: closed
  ForumTagEdit before{};
  Opening opening{};
  auto kept() { return std::tie(tag); }
};

void save_tag(App& app, const TagEditor& editor) {
  const auto route = editor.tag->id ? routes::change_forum_tag(target(app), editor.before, *editor.tag)
                                    : routes::create_forum_tag(target(app), *editor.tag);
  // Keeps a copy of what was sent, because the draft can be edited or closed before the answer
  // comes.
  const auto saved = [sent = *editor.tag](App& app, TagEditor* editor, const json::Value& answer, AsOf as_of) {
    take_channel(app, answer, as_of);
    // The store takes the answer even when the editor is gone; the rest is for an open editor.
    const Channel* channel = editor ? shown_channel(app) : nullptr;
    if (!channel) return;
    for (const ForumTag& tag : channel->available_tags)
      if (sent.id ? tag.id == sent.id : tag.name == sent.name) {
        editor->before = routes::edit_of(tag);
        editor->tag->id = tag.id;
      }
  };
  settings_frame::send_form<TagEditor>(app, route, "Couldn't save the tag: {e}", saved);
}

// Needs an editor whose tag has an id, as both are dereferenced unchecked. The dialog offers
// removal for such tags alone.
void remove_tag(App& app, const TagEditor& editor) {
  const auto removed = [id = *editor.tag->id](App& app, TagEditor* editor, AsOf as_of) {
    store::remove_forum_tag(app.store(), target(app), id, as_of);
    // Clearing the editor closes the dialog.
    if (editor) *editor = {};
  };
  settings_frame::send_form<TagEditor>(app, routes::delete_forum_tag(target(app), *editor.tag->id),
                                       "Couldn't remove the tag: {e}", removed);
}

void draw_emoji_button(App& app, Ui& ui, EmojiChoice& emoji) {
  if (const auto picked = take_picked_emoji(app, EmojiFor::Tag)) emoji = choice_of(*picked);
  // With an emoji chosen, the button gets no glyph, as the image is painted over its middle.
  const Response button = icon_button(ui, emoji.empty() ? icons::EMOJI : "",
                                      {.size = {32, 32}, .glyph = 18, .tooltip = "Select emoji", .name = "Tag emoji"});
  paint_emoji_choice(ui, Rect::around(button.rect.center(), {18, 18}), emoji);
  if (button.clicked()) pick_emoji(app, EmojiFor::Tag, {button.rect.min.x, button.rect.max.y + 6});
  if (button.secondary_clicked()) emoji = {};
}

void draw_name_row(App& app, Ui& ui, ForumTagEdit& tag) {
  constexpr float CLEAR = 29, GAP = 4;
  ui.sized({ui.available_width(), 36}, Layout::row(), [&](Ui& ui) {
    ui.spacing().x = GAP;
    draw_emoji_button(app, ui, tag.emoji);
    // Decided before the field is drawn, so that the field's width and the button agree within a
    // pass even if typing changes the name. The button takes 29 + 4 = 33 from the field.
    const bool can_clear = !tag.name.empty();
    const FieldAnswer field = text_field(ui, {.text = tag.name,
                                              .id = Id::of("forum_tag_name"),
                                              .label = only_heard("Name"),
                                              .hint = "Relationships, Advice, Art, Gear, Health, Recipes",
                                              .limit = LONGEST_NAME,
                                              .takes_focus = true,
                                              .width = ui.available_width() - (can_clear ? CLEAR + GAP : 0)});
    if (field.submitted) modal::confirm(ui);
    if (!can_clear || !icon_button(ui, icons::CLOSE, {.size = {CLEAR, CLEAR}, .name = "Clear"}).clicked()) return;
    tag.name.clear();
    // The click went to the button, so the field has to ask for the focus again.
    field.response.request_focus();
  });
}

void draw_editor(App& app, Context& ctx) {
  auto& editor = state<TagEditor>(app);
  if (!editor.tag) return;
  ForumTagEdit& tag = *editor.tag;
  // A request under way blocks another, and a name of nothing but blanks cannot be saved.
  const bool busy = editor.opening.is_sending(), can_save = !busy && !text::trim(tag.name).empty();
  const modal::Dialog dialog{
      .id = "forum_tag",
      .title = tag.id ? "Edit Tag" : "Create Tag",
      .confirm = busy ? "Saving…" : "Save",
      .foot = modal::Foot::Halves,
      .enabled = can_save,
      .subtitle = "Create a tag to help people organize their posts into subcategories. Maximum 20 characters.",
      .enter_confirms = true};
  const auto answer = modal::show(ctx, dialog, [&](Ui& ui) {
    draw_name_row(app, ui, tag);
    ui.space(14);
    check_box(ui, tag.moderated, "Only allow moderators to apply tag");
    if (!tag.id) return;
    ui.space(14);
    ui.enabled_if(!busy, [&](Ui& ui) {
      if (text_link(ui, "Remove Tag", palette::current().danger).clicked()) remove_tag(app, editor);
    });
  });
  // Checked here too, because Enter in the name field also asks for confirmation.
  if (answer == modal::Confirmed && can_save) save_tag(app, editor);
  // This ends the life of what tag refers to, so nothing after it may use that reference.
  if (answer == modal::Dismissed) editor = {};
}

void draw_pill(App& app, Ui& ui, const ForumTag& tag) {
  const palette::Palette& colours = palette::current();
  const EmojiChoice emoji{tag.emoji_id, tag.emoji_name};
  // An emoji of 16 centred at 20 reaches from 12 to 28, so the name starts at 32. Without one it
  // starts at 12.
  const float indent = emoji.empty() ? 12 : 32;
  const Response pill = ui.allocate({indent + text_width(ui, tag.name, fonts::bold(14)) + 12, 32}, Sense::clicks());
  pill.hand().describe(WidgetNode::Button, tag.name);
  const Vec2 left{pill.rect.min.x, pill.rect.center().y};
  ui.painter().rect(pill.rect.grown(-1), CornerRadii::same(15), palette::faint(is_lit(pill) ? 51 : 31),
                    {1, colours.border});
  paint_emoji_choice(ui, Rect::around(left + Vec2{20, 0}, {16, 16}), emoji);
  paint_line(ui, left + Vec2{indent, 0}, tag.name, fonts::bold(14), colours.header_primary);
  // Draft and before start out equal, and the assignment also drops what an earlier dialog left in
  // the editor.
  if (pill.clicked()) state<TagEditor>(app) = {routes::edit_of(tag), routes::edit_of(tag)};
}

Response draw_create_button(Ui& ui) {
  const Colour accent = palette::current().accent;
  return icon_button(ui, icons::ADD,
                     {.size = {32, 32},
                      .tooltip = "Create Tag",
                      .fill = Shades{accent, accent.scaled(0.82f)},
                      .ink = Shades{palette::WHITE, palette::WHITE},
                      .radius = 16});
}

}

void draw_forum_tags(App& app, Ui& ui, const Channel& channel, bool begins_new_tag) {
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {8, 8};
    for (const ForumTag& tag : channel.available_tags) draw_pill(app, ui, tag);
    // At 20 tags, this return also ignores a request to begin a new one.
    if (channel.available_tags.size() >= MOST_TAGS) return;
    // The button comes first in the condition, so that it is drawn even when begins_new_tag
    // already decides the outcome.
    if (draw_create_button(ui).clicked() || begins_new_tag) state<TagEditor>(app) = {ForumTagEdit{}};
  });
  // Drawn after the pills, so a click on one opens the dialog in the same pass.
  draw_editor(app, ui.ctx());
}

}
