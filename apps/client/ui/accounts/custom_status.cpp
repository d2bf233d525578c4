/*
 * Runs the dialog for editing the custom status. `edit_custom_status` fills the editor's text, and
 * from then on `draw_custom_status` shows the dialog in each frame until the text is reset. The
 * field and the buttons don't act themselves: they say a `Wish`, which `draw_custom_status` hears
 * after the body was drawn and turns into a queued status change.
 */
#include "ui/accounts/custom_status.h"

#include <optional>
#include <string>

#include "app/account/own_status.h"
#include "base/text/characters.h"
#include "store/custom_status.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/remote_image.h"

namespace ui::accounts {
namespace {

// The text is also the open flag: an empty string is an open dialog with a blank field.
struct Editor {
  std::optional<std::string> text;  // none: closed
};

enum class Wish : uint8_t { Save, Clear, Cancel };

std::string current_text(App& app) {
  const auto& status = app.store()->own_custom_status;
  return status ? status->text : "";
}

// The emoji stays; the time at which the old status would have ended doesn't.
std::optional<CustomStatus> edited(const std::optional<CustomStatus>& old, std::string_view typed) {
  const std::string text(text::trim(typed));
  const bool has_emoji = old && (old->emoji_id || old->emoji_name);
  // None means no status at all. Blank text with an old emoji isn't that case: it gives a status
  // with the emoji alone.
  if (text.empty() && !has_emoji) return {};
  CustomStatus status{.text = text};
  if (old) {
    status.emoji_id = old->emoji_id;
    status.emoji_name = old->emoji_name;
  }
  return status;
}

void draw_emoji(App& app, Ui& ui) {
  const Rect box = ui.allocate({22, 22}).rect;
  // Without a known user there is nobody to look up, and the plain icon is painted, as it is for a
  // status without an image.
  const auto status = app.store()->me ? store::custom_status(app.store(), app.store()->me->id) : std::nullopt;
  const auto address =
      status ? emoji_image_url(status->emoji.id, status->emoji.name, status->emoji.animated) : std::nullopt;
  if (address)
    Image{.uri = *address}.paint(ui, box);
  else
    paint_icon(ui.painter(), box.center(), icons::EMOJI, 18, palette::current().interactive_normal);
}

void draw_field(App& app, Ui& ui, std::string& text) {
  constexpr size_t MOST_CHARACTERS = 128;
  const auto& colours = palette::current();
  const Frame box{.inner = Margin::xy(10, 6),
                  .corners = CornerRadii::same(8),
                  .fill = colours.input_bg,
                  .line = {1, colours.border}};
  box.show(ui, [&](Ui& ui) {
    ui.row([&](Ui& ui) {
      draw_emoji(app, ui);
      const TextEdit field{.text = text,
                           .name = i18n::translate("Set a custom status"),
                           .id = Id::of("custom_status"),
                           .width = ui.available_width() - 28,
                           .font = fonts::plain(14),
                           .hint = Text(i18n::translate("Support has arrived!")).colour(colours.text_muted),
                           .char_limit = MOST_CHARACTERS};
      const Response response = field.show(ui);
      // Losing the focus isn't enough, because a click elsewhere does that too. Only together with
      // Enter does it save.
      if (response.lost_focus() && ui.input().key_pressed(Key::Enter)) open_layers::say(ui, Wish::Save);
      // Takes the focus whenever nothing else has it, so typing works as soon as the dialog is up.
      if (!ui.ctx().focused()) response.request_focus();
      if (icon_button(ui, icons::CLOSE, {.size = {20, 20}, .glyph = 10, .tooltip = "Clear status"}).clicked())
        open_layers::say(ui, Wish::Clear);
    });
  });
}

void draw_editor(App& app, Ui& ui, std::string& text) {
  const auto& colours = palette::current();
  const auto& me = app.store()->me;
  ui.spacing().y = 0;
  label(ui, "Set a custom status", fonts::bold(20), colours.header_primary);
  ui.space(14);
  label(ui, i18n::translate_format("What's cookin', {name}?", {{"name", me ? display_name(*me) : ""}}),
        fonts::plain(13), colours.header_secondary);
  ui.space(6);
  draw_field(app, ui, text);
  ui.space(18);
  ui.sized({ui.available_width(), 36}, Layout::row_from_right(), [&](Ui& ui) {
    ui.spacing().x = 16;
    if (button(ui, "Save", {.min_size = {96, 36}}).clicked()) open_layers::say(ui, Wish::Save);
    if (text_link(ui, "Cancel", colours.header_primary).clicked()) open_layers::say(ui, Wish::Cancel);
  });
}

}

// Starts from the present status each time, so text left from an earlier edit doesn't return.
void edit_custom_status(App& app) {
  app.state<Editor>().text = current_text(app);
}

void draw_custom_status(App& app, Context& ctx) {
  constexpr std::string_view ID = "custom_status_editor";
  constexpr uint8_t DIM = 150;
  auto& text = app.state<Editor>().text;
  if (!text) return;
  Frame frame = frames::dialog();
  frame.inner = Margin::xy(20, 18);
  const popout::Popout place{.id = ID, .side = popout::Side::Centre, .width = 440, .frame = frame, .dim = DIM};
  const bool is_changed = *text != current_text(app);
  const bool stays = popout::show(ctx, place, [&](Ui& ui) { draw_editor(app, ui, *text); });
  // Must use the same id as the popout above, in whose layer the wishes are said.
  const auto wish = open_layers::heard<Wish>(ctx, Id::of(ID));
  if (wish && *wish != Wish::Cancel) {
    const auto& old = app.store()->own_custom_status;
    // The new status is worked out now and captured as a value, since `text` may be reset below
    // before the function runs. Clear passes none.
    app.later([status = *wish == Wish::Save ? edited(old, *text) : std::nullopt](App& app) {
      app::set_custom_status(app, status);
    });
  }
  // A stray click beside the dialog doesn't lose what was typed.
  const bool was_clicked = ctx.input().pointer.any_released();
  // Any wish closes, even Cancel. If the popout wants to close without one, changed text and a
  // released pointer keep the dialog open; Escape with changed text, or a click with unchanged
  // text, closes it.
  if (wish || (!stays && !(is_changed && was_clicked))) text.reset();
}

}
