/*
 * Runs the modal form that uploads a new sticker or edits one the server already has. Its state is
 * one Editor held by the settings frame: `open` fills it, `draw` shows it and acts on the user's
 * answer, and `close` puts an empty one in its place. Whether `saved` is set decides between an
 * upload and a change. Answers from the server may come when the form is gone, so they bring the
 * guild's loaded list up to date first and touch the editor only if there still is one.
 */
#include "ui/server_settings/expression/sticker_dialog.h"

#include "app/creations.h"
#include "app/file_choice.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "media/picture_preview.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/expression/form_widgets.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/sticker_picture.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings::sticker_dialog {
namespace {

using settings_frame::target;

// `saved` sets the mode of the whole dialog. `file` and `preview` are filled together by
// pick_file, which is offered for a new sticker only.
struct Editor {
  bool is_open = false;
  std::optional<UploadedSticker> saved{};  // none: a new one
  StickerForm form{};
  std::optional<media::ExpressionUpload> file{};
  std::unique_ptr<media::PicturePreview> preview{};
  Opening opening{};
  // A tuple of references into this editor, so it mustn't outlive it. The picked file and its
  // preview are not part of it.
  auto kept() { return std::tie(form); }
};

// The choice arrives later, so `take` is handed the editor at that time instead of capturing one
// here.
void pick_file(App& app) {
  const auto take = [](App& app, Editor& editor, const app::Paths& paths) {
    auto file = media::read_sticker_upload(paths.front());
    // An unreadable file is reported and leaves an earlier pick, its preview and the name as they
    // were.
    if (!file) return app::toast_error(app, file.error().text);
    // A name that was typed stays. A blank one, or one of spaces, is suggested from the file's
    // stem: "teapot" for teapot.png.
    if (text::trim(editor.form.name).empty())
      editor.form.name = suggested_name(paths.front().stem().string(), LONGEST_STICKER_NAME);
    // The preview must read the bytes before the next line moves the file away.
    editor.preview = std::make_unique<media::PicturePreview>(app.ctx(), *file->bytes);
    editor.file = std::move(*file);
  };
  app::choose_files(
      app, "Upload Sticker", settings_frame::while_open<Editor>(app, take),
      {.several = false, .kind = std::string(i18n::translate("Stickers")), .extensions = {"png", "apng", "gif"}});
}

// Makes a function that lists the guild's stickers as the store knows them at the time of the
// call. It captures the id and looks the guild up then; an unknown guild gives an empty list.
app::ListCreated stickers_in(Snowflake guild) {
  return [=](App& app) {
    std::vector<app::Created> stickers;
    if (const Guild* known = store::guild(app.store(), guild))
      for (const Sticker& sticker : known->stickers) stickers.push_back({sticker.id, sticker.name});
    return stickers;
  };
}

// Needs a picked file, which it dereferences unchecked; the dialog can't be confirmed for a new
// sticker without one.
void upload(App& app, const Editor& editor) {
  const Snowflake guild = target(app);
  const routes::StickerFields fields = fields_of(editor.form);
  const routes::StickerFile file{editor.file->file_name, editor.file->media_type, editor.file->bytes};
  // `sent` is a copy of the form as uploaded, to tell later whether the user went on typing.
  // `guild` is fixed here too, so the reload below is for the guild that got the sticker.
  const auto answered = [guild, sent = editor.form](App& app, Editor* editor, const ApiResult<json::Value>& answer) {
    if (app::failed(app, answer, "Couldn't upload the sticker: {e}")) return;
    app::reload(app, routes::guild_stickers(guild));
    if (!editor) return;
    // An untouched form is finished. One changed during the upload stays open and takes the answer
    // as its saved sticker, so the next submit sends a change and not a second upload.
    if (editor->form == sent) return close(app);
    json::Reader made = json::lenient(*answer);
    read(made, editor->saved.emplace());
  };
  app::create(app, routes::upload_sticker(guild, fields, file), fields.name, stickers_in(guild),
              app::for_form(app, settings_frame::form_of_page<Editor>, answered));
}

void submit(App& app, const Editor& editor) {
  if (!editor.saved) return upload(app, editor);
  // The list is updated even if the form has gone. Otherwise `saved` moves on too, and the next
  // change is measured against what the server accepted.
  const auto taken = [](App& app, Editor* editor, const UploadedSticker& sticker) {
    put_loaded(app, routes::guild_stickers(target(app)), sticker);
    if (editor) editor->saved = sticker;
  };
  const routes::StickerFields fields = fields_of(editor.form);
  const routes::StickerFields before = fields_of(form_of(*editor.saved));
  // Both sides went through fields_of, so this compares what would be sent. With no difference
  // there is no request.
  if (fields == before) return close(app);
  settings_frame::send_form<Editor>(app, routes::change_sticker(target(app), editor.saved->id, before, fields),
                                    "Couldn't save the sticker: {e}", taken);
}

// A saved sticker goes before a picked file: after an upload that left the form open both are set.
// The picture gets 144 of the 160 square, 8 being kept free on each side.
void draw_preview(Ui& ui, const Editor& editor) {
  const Rect box = Rect::around(ui.allocate({ui.available_width(), 176}).rect.center(), {160, 160});
  ui.painter().rect(box, CornerRadii::same(8), palette::faint(15));
  if (editor.saved)
    paint_sticker(ui, box.grown(-8), {editor.saved->id, editor.saved->format_type, true});
  else if (editor.preview)
    paint_inside(ui, box.grown(-8), editor.preview->address());
  else
    ui.painter().text(box.center(), CENTER, i18n::translate("Preview"), fonts::plain(14),
                      palette::current().text_muted);
  ui.space(16);
}

// True: Enter was pressed in a field.
bool draw_fields(Ui& ui, StickerForm& form) {
  const TextField name{.text = form.name,
                       .id = Id::of("sticker_name"),
                       .label = "Sticker Name*",
                       .limit = LONGEST_STICKER_NAME,
                       .takes_focus = true};
  const TextField about{.text = form.description,
                        .id = Id::of("sticker_description"),
                        .label = "Description",
                        .limit = LONGEST_STICKER_DESCRIPTION};
  bool is_submitted = text_field(ui, name).submitted;
  // `|=` evaluates its right side in any case, so the later fields are still drawn when Enter was
  // pressed in an earlier one.
  is_submitted |= emoji_field(ui, "Related Emoji*", form.emoji);
  is_submitted |= text_field(ui, about).submitted;
  return is_submitted;
}

}

void open(App& app, std::optional<UploadedSticker> edited) {
  // The form has to be read from `edited` before the next line moves it into `saved`.
  const StickerForm form = edited ? form_of(*edited) : StickerForm{};
  // Replaces the whole state, so no file or preview from an earlier opening is left.
  settings_frame::state<Editor>(app) = {.is_open = true, .saved = std::move(edited), .form = form};
}

void close(App& app) {
  settings_frame::state<Editor>(app) = {};
}

// A change being sent doesn't count, since `saved` is set then.
bool is_uploading(App& app) {
  const auto& editor = settings_frame::state<Editor>(app);
  return !editor.saved && editor.opening.is_sending();
}

void draw(App& app, Context& ctx) {
  auto& editor = settings_frame::state<Editor>(app);
  if (editor.opening.has_arrived()) close(app);  // the answer came after a reload
  if (!editor.is_open) return;
  const auto& saved = editor.saved;
  const bool is_busy = editor.opening.is_sending();
  // An upload can't be confirmed without a file, an edit can; both wait for a valid form and for
  // the request under way.
  const modal::Dialog dialog{.id = "sticker",
                             .title = saved ? "Edit Sticker" : "Upload Sticker",
                             .confirm = saved ? (is_busy ? "Saving…" : "Save") : (is_busy ? "Uploading…" : "Upload"),
                             .foot = modal::Foot::Strip,
                             .enabled = !is_busy && (saved || editor.file) && is_valid(editor.form)};
  const auto answer = modal::show(ctx, dialog, [&](Ui& ui) {
    ui.spacing().y = 0;
    draw_preview(ui, editor);
    if (saved && saved->user) {
      description(ui, i18n::translate_format("Uploaded by {by}", {{"by", display_name(*saved->user)}}));
      ui.space(16);
    }
    if (!saved && file_field(ui, editor.file, "PNG, APNG or GIF, 320x320 px, up to 512 KB.")) pick_file(app);
    // Enter confirms under the same condition as the button, so it can't get round a missing file
    // or a running request.
    if (draw_fields(ui, editor.form) && dialog.enabled) modal::confirm(ui);
  });
  // Acted on after the body has been drawn, because closing empties the editor that the body
  // reads.
  if (answer == modal::Confirmed) submit(app, editor);
  if (answer == modal::Dismissed) close(app);
}

}
