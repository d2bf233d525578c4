/*
 * Shows one dialog for new and for saved sounds, with its state kept in an `Editor` of the
 * settings window. `open` fills that state, `draw` shows it in each frame, and `submit` sends
 * either an upload or a change, depending on whether `saved` is set. File choice and requests
 * answer later through callbacks that are given the editor. `close` resets the whole state, so
 * nothing of one sound reaches the next.
 */
#include "ui/server_settings/expression/sound_dialog.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "app/file_choice.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/expression/form_widgets.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/settings_frame/requests.h"
#include "ui/soundboard/sounds.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings::sound_dialog {
namespace {

using settings_frame::target;

struct Editor {
  bool is_open = false;
  // Also what the form is compared with to see whether there is anything to save.
  std::optional<SoundboardSound> saved{};  // none: a new one
  SoundForm form{};
  std::optional<media::ExpressionUpload> file{};
  Opening opening{};
  auto kept() { return std::tie(form); }
};

void pick_file(App& app) {
  const auto take = [](App& app, Editor& editor, const app::Paths& paths) {
    auto file = media::read_sound_upload(paths.front());
    // A file that is refused leaves the earlier file and name as they were.
    if (!file) return app::toast_error(app, file.error().text);
    // Fills in a blank name only, so a typed one survives the choice of another file.
    if (text::trim(editor.form.name).empty())
      editor.form.name = suggested_name(paths.front().stem().string(), LONGEST_SOUND_NAME);
    editor.file = std::move(*file);
  };
  // Returns before a file is chosen; `take` runs later, and is tied to the editor for that reason.
  app::choose_files(app, "Upload Sound", settings_frame::while_open<Editor>(app, take),
                    {.several = false, .kind = std::string(i18n::translate("Sounds")), .extensions = {"mp3", "ogg"}});
}

void submit(App& app, const Editor& editor) {
  const auto taken = [](App& app, Editor* editor, const SoundboardSound& sound) {
    // The list takes the sound even if there is no editor any more. If there is one, the sound
    // becomes its `saved`, so submitting again would send a change and not a second upload.
    put_loaded(app, routes::guild_sounds(target(app)), sound);
    if (editor) editor->saved = sound;
  };
  // Starts from the saved sound, so whatever the form doesn't show is carried along.
  const SoundboardSound sound = with_form(editor.saved.value_or(SoundboardSound{}), editor.form, custom_emoji(app));
  // A new sound relies on `file` being set, which `draw` ensures by disabling the button without
  // it.
  if (!editor.saved)
    settings_frame::send_form<Editor>(app, routes::upload_sound(target(app), sound, editor.file->data_address()),
                                      "Couldn't upload the sound: {e}", taken);
  else if (editor.form != form_of(*editor.saved, custom_emoji(app)))
    settings_frame::send_form<Editor>(app, routes::change_sound(target(app), *editor.saved, sound),
                                      "Couldn't save the sound: {e}", taken);
  else
    close(app);
}

void draw_preview_link(App& app, Ui& ui, const Editor& editor) {
  if (!editor.saved && !editor.file) return;
  const bool is_clicked = text_link(ui, "Play a Preview").clicked();
  ui.space(12);
  if (!is_clicked) return;
  // Uses the slider as it stands, so a new volume can be heard before it is saved.
  const float volume = editor.form.volume_percent / 100;
  if (editor.saved)
    soundboard::play_sound(app, editor.saved->id, volume);
  else
    soundboard::play_file(app, editor.file->bytes, volume);
}

void draw_volume(Ui& ui, float& percent) {
  field_label(ui, "Sound Volume");
  ui.row([&](Ui& ui) {
    // Leaves 56 for the percentage beside the slider, but keeps the slider at least 80 wide in a
    // narrow window.
    ui.style().slider_width = std::max(ui.available_width() - 56, 80.f);
    Slider{percent}.show(ui).describe(WidgetNode::Slider, i18n::translate("Sound Volume"));
    // Rounds as `form_of` does; a fraction left here would make an unchanged form look edited.
    percent = std::round(percent);
    label(ui, fmt::format("{:.0f}%", percent), fonts::plain(14), palette::current().text_normal);
  });
}

// True: Enter was pressed in a field.
bool draw_fields(Ui& ui, SoundForm& form, CustomEmoji custom) {
  const TextField name{.text = form.name,
                       .id = Id::of("sound_name"),
                       .label = "Sound Name*",
                       .limit = LONGEST_SOUND_NAME,
                       .takes_focus = true};
  bool is_submitted = text_field(ui, name).submitted;
  // `|=` evaluates its right side in any case. With `||` the emoji field would vanish in the frame
  // in which Enter is pressed in the name.
  is_submitted |= emoji_field(ui, "Related Emoji", form.emoji, custom);
  draw_volume(ui, form.volume_percent);
  return is_submitted;
}

}

void open(App& app, std::optional<SoundboardSound> edited) {
  // Must come before `edited` is moved into the editor.
  const SoundForm form = edited ? form_of(*edited, custom_emoji(app)) : SoundForm{};
  // Replaces the whole editor, so a file picked earlier is dropped.
  settings_frame::state<Editor>(app) = {.is_open = true, .saved = std::move(edited), .form = form};
}

void close(App& app) {
  settings_frame::state<Editor>(app) = {};
}

bool is_uploading(App& app) {
  // The sound and the file are left blank because the route serves just to find the running
  // request.
  return settings_frame::is_sending(app, routes::upload_sound(target(app), {}, {}));
}

void draw(App& app, Context& ctx) {
  auto& editor = settings_frame::state<Editor>(app);
  if (!editor.is_open) return;
  const auto& saved = editor.saved;
  const bool is_busy = editor.opening.is_sending();
  const modal::Dialog dialog{.id = "sound",
                             .title = saved ? "Edit Sound" : "Upload Sound",
                             .confirm = saved ? (is_busy ? "Saving…" : "Save") : (is_busy ? "Uploading…" : "Upload"),
                             .foot = modal::Foot::Strip,
                             .enabled = !is_busy && (saved || editor.file) && is_valid(editor.form, custom_emoji(app))};
  const auto answer = modal::show(ctx, dialog, [&](Ui& ui) {
    ui.spacing().y = 0;
    // The file of a saved sound can't be exchanged, so its field is left out.
    if (!saved && file_field(ui, editor.file, "MP3 or OGG, up to 512 KB and 5.2 seconds long.")) pick_file(app);
    draw_preview_link(app, ui, editor);
    // Enter has to pass the same conditions as the button, or it could submit a form that isn't
    // valid.
    if (draw_fields(ui, editor.form, custom_emoji(app)) && dialog.enabled) modal::confirm(ui);
  });
  // Done after the dialog is drawn, since submitting or closing can reset the editor that the
  // drawing refers to.
  if (answer == modal::Confirmed) submit(app, editor);
  if (answer == modal::Dismissed) close(app);
}

}
