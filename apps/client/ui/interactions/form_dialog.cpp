#include "ui/interactions/form_dialog.h"

#include <algorithm>
#include <utility>

#include "app/file_choice.h"
#include "app/forms.h"
#include "backend/commands/requests.h"
#include "backend/link.h"
#include "base/text/utf8.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/sentence.h"
#include "toolkit/dropped.h"
#include "ui/interactions/interactions.h"
#include "ui/interactions/select_field.h"
#include "ui/interactions/upload_field.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/text_fields.h"

namespace ui::interactions {
namespace {

constexpr std::string_view FORM = "application_form";

struct FieldState {
  bool is_open = false;  // a select's list
  std::string error;     // why files were refused
};

struct Submission {
  routes::Interaction interaction;
  std::optional<double> sent_at{};  // none: its files are still being uploaded
};

// Files that were dropped onto the form, until they have been read.
struct DroppedFiles {
  uint64_t number = 0;
  size_t place = 0;  // of their field
};

// If the user is typing when the form arrives, it opens at their next pause. Otherwise it would catch the rest of their
// words.
struct Actions {
  uint64_t count = 0;
  double last = 0;  // the input's time
};

struct FormDialog {
  std::optional<ModalForm> form;     // none: closed
  uint64_t number = 0;               // gives its widgets ids of their own
  std::optional<Actions> actions{};  // the form waits for a pause; none: it shows
  std::vector<FieldState> fields{};
  Submission submission{};  // the latest
  DroppedFiles dropped{};
  std::string error{};
  bool is_error_new = false;
  std::optional<Id> written_in{};  // the field that had the keyboard when it was sent
  Opening opening{};
};

void close(FormDialog& dialog) {
  dialog = {.number = dialog.number};
}

void fail(App& app, FormDialog& dialog, std::string_view why) {
  dialog.opening.set_sending(false);
  if (dialog.written_in) app.ctx().request_focus(*dialog.written_in);
  dialog.error = why;
  dialog.is_error_new = true;
}

bool waits_for(const FormDialog& dialog, std::string_view nonce) {
  return dialog.opening.is_sending() && dialog.submission.interaction.nonce == nonce;
}

void post(App& app, FormDialog& dialog, const json::Value& attachments) {
  dialog.opening.set_sending(true);
  dialog.submission.sent_at = app.ctx().input().time;
  const routes::Interaction& interaction = dialog.submission.interaction;
  send(app, routes::submit_form(interaction, *dialog.form, attachments), interaction.nonce);
}

void submit(App& app, FormDialog& dialog) {
  const ModalForm& form = *dialog.form;
  const auto interaction = begin_interaction(app, form.channel, form.application.id);
  if (!interaction) return fail(app, dialog, interaction.error().text);
  dialog.error.clear();
  dialog.written_in = app.ctx().focused();
  dialog.submission = {*interaction};
  std::vector<FileUpload> files = files_of(form);
  if (files.empty()) return post(app, dialog, {});
  const auto uploaded = [](App& app, FormDialog* dialog, const ApiResult<json::Value>& attachments) {
    if (dialog) attachments ? post(app, *dialog, *attachments) : fail(app, *dialog, attachments.error().text);
  };
  send_command(app.link(), commands::UploadAttachments{app::answer_key(app, app::for_form<FormDialog>(app, uploaded)),
                                                       form.channel, std::move(files)});
}

bool waits_for_pause(App& app, Context& ctx, FormDialog& dialog) {
  constexpr double PAUSE = 2;
  if (!dialog.actions) return false;
  const double time = ctx.input().time;
  if (const uint64_t count = app::now(app).actions; count != dialog.actions->count) dialog.actions = {count, time};
  const double left = dialog.actions->last + PAUSE - time;
  if (left > 0)
    ctx.request_redraw_after(left);
  else
    dialog.actions.reset();
  return left > 0;
}

// A form that is being sent can't be closed, so it must not wait forever.
void give_up_on_silence(App& app, Context& ctx, const FormDialog& dialog) {
  if (!dialog.opening.is_sending() || !dialog.submission.sent_at) return;
  const double left = *dialog.submission.sent_at + double(PATIENCE.count()) - ctx.input().time;
  if (left > 0)
    ctx.request_redraw_after(left);
  else
    finish_submission(app, std::string(dialog.submission.interaction.nonce), false);
}

uint64_t upload_limit_mib(const store::Store& store, Snowflake channel) {
  const int nitro = store->me ? store->me->premium_type.value_or(0) : 0;
  const uint64_t mine = nitro == 2 ? 500 : nitro == 1 || nitro == 3 ? 50 : 20;
  const Guild* guild = store::guild(store, store::guild_of(store, channel).value_or(Snowflake{}));
  if (guild && has_feature(*guild, "MAX_FILE_SIZE_100_MB")) return std::max<uint64_t>(mine, 100);
  if (guild && has_feature(*guild, "MAX_FILE_SIZE_50_MB")) return std::max<uint64_t>(mine, 50);
  return mine;
}

void add_files(FormDialog& dialog, size_t place, const std::vector<FileUpload>& files) {
  if (files.empty()) return;
  dialog.fields[place].error = add_upload_files(std::get<UploadInput>(dialog.form->fields[place].input), files);
}

void browse(App& app, size_t place, const UploadInput& input) {
  const auto chosen = [place](App&, FormDialog& dialog, const app::Paths& paths) {
    if (dialog.opening.is_sending()) return;
    std::vector<FileUpload> files;
    for (const std::filesystem::path& path : paths) files.push_back({text::make_utf8(path.filename().string()), path});
    add_files(dialog, place, files);
  };
  const bool several = input.max_files > 1;
  app::choose_files(app, several ? Caption("Upload Files") : Caption("Upload File"),
                    app::while_open<FormDialog>(app, chosen), {several, types_text(input), input.allowed_exts});
}

// Dropped files go to the first upload field with room.
std::optional<size_t> drop_target(const FormDialog& dialog) {
  if (dialog.opening.is_sending()) return {};
  for (size_t i = 0; i < dialog.fields.size(); ++i) {
    const auto* upload = std::get_if<UploadInput>(&dialog.form->fields[i].input);
    if (upload && upload->files.size() < upload->max_files) return i;
  }
  return {};
}

// Dropped files go to the field that had room when they were dropped, however late they are read.
void take_dropped_files(FormDialog& dialog, Context& ctx) {
  if (open_layers::front_window(ctx) == Id::of(FORM))
    if (const auto number = std::exchange(toolkit::dropped(ctx), {}))
      if (const auto target = drop_target(dialog)) dialog.dropped = {*number, *target};
  for (const Event& event : ctx.input().events) {
    const auto* arrival = std::get_if<event::Arrival>(&event);
    if (!arrival || !arrival->content || arrival->number != dialog.dropped.number) continue;
    std::vector<FileUpload> files;
    for (const auto& [path, name, bytes] : arrival->content->files)
      files.push_back(path.empty() ? FileUpload{name, bytes} : FileUpload{name, path});
    add_files(dialog, dialog.dropped.place, files);
  }
}

void draw_head(Ui& ui, const ModalForm& form) {
  const Rect head = ui.allocate({ui.available_width(), 32}).rect;
  float left = head.min.x;
  if (const std::string icon = application_icon_url(form.application); !icon.empty()) {
    Image{.uri = icon, .corners = CornerRadii::same(12)}.paint(ui,
                                                               Rect::around({left + 12, head.center().y}, {24, 24}));
    left += 36;
  }
  paint_line(ui, {left, head.center().y}, form.title.empty() ? i18n::translate("Form") : form.title, fonts::bold(24),
             palette::current().header_primary, head.max.x - 44 - left);
}

// The application's name is bold, wherever the translation has it.
TextJob warning_text(std::string_view application) {
  const std::string_view name = application.empty() ? i18n::translate("this app") : application;
  const Colour ink = palette::current().header_primary;
  TextJob job;
  for (const auto& [text, is_gap] :
       i18n::pieces_of("This form will be submitted to {name}. Do not share passwords or other sensitive information."))
    job.append(is_gap ? name : text, 0,
               {.font = is_gap ? fonts::bold(14) : fonts::plain(14), .line_height = 18, .colour = ink});
  return job;
}

void draw_warning(Ui& ui, std::string_view application) {
  const Frame frame{.inner = {36, 12, 12, 12},
                    .corners = CornerRadii::same(8),
                    .fill = {19, 14, 4, 20},
                    .line = {1, {77, 57, 16, 82}}};
  const Response panel = frame.show(ui, [&](Ui& ui) {
    ui.set_min_width(ui.available_width());
    ui.label(warning_text(application));
  });
  const Vec2 c = panel.rect.min + Vec2{21, 22};
  ui.painter().polygon({c + Vec2{0, -7}, c + Vec2{8, 6.5f}, c + Vec2{-8, 6.5f}}, {240, 178, 50, 255});
  ui.painter().text(c + Vec2{0, 1.5f}, CENTER, "!", fonts::bold(10), {40, 30, 0, 255});
}

void draw_field_header(Ui& ui, const ModalField& field) {
  const palette::Palette& colours = palette::current();
  TextJob title = TextJob::single(field.label, fonts::medium(16), colours.header_primary);
  if (field.required) title.append("*", 4, {.font = fonts::medium(16), .colour = palette::legible(colours.danger)});
  ui.label(std::move(title));
  if (!field.description.empty()) {
    ui.space(4);
    label(ui, field.description, fonts::plain(14), colours.text_muted);
  }
  ui.space(8);
}

void draw_text_input(Ui& ui, const FormDialog& dialog, ModalField& field, Id id) {
  auto& input = std::get<TextInput>(field.input);
  const auto is_text = [](const ModalField& other) { return std::holds_alternative<TextInput>(other.input); };
  const FieldAnswer answer =
      text_field(ui, {.text = input.value,
                      .id = id,
                      .label = only_heard(field.label),
                      .hint = field.placeholder,
                      .rows = input.multiline ? 4 : 1,
                      .limit = input.max_length,
                      .enabled = !dialog.opening.is_sending(),
                      .takes_focus = &field == &*std::ranges::find_if(dialog.form->fields, is_text)});
  if (!answer.submitted) return;
  answer.response.request_focus();  // the form may not be complete yet
  modal::confirm(ui);
}

void draw_field(App& app, Ui& ui, FormDialog& dialog, size_t place) {
  ModalField& field = dialog.form->fields[place];
  if (const auto* display = std::get_if<TextDisplay>(&field.input))
    return void(label(ui, display->content, fonts::plain(16), palette::current().text_normal));
  FieldState& state = dialog.fields[place];
  const Id id = Id::of("bot_modal_field", dialog.number, place);
  const bool enabled = !dialog.opening.is_sending();
  draw_field_header(ui, field);
  if (auto* select = std::get_if<SelectInput>(&field.input)) {
    draw_select_field(ui, {*select, state.is_open, id, field.label, field.placeholder, enabled});
  } else if (auto* upload = std::get_if<UploadInput>(&field.input)) {
    const bool is_dragged_over = !ui.input().hovered_files.empty() && drop_target(dialog) == place;
    const uint64_t limit = upload_limit_mib(app.store(), dialog.form->channel);
    if (draw_upload_field(ui, {*upload, state.error, id, limit, enabled, is_dragged_over})) browse(app, place, *upload);
  } else {
    draw_text_input(ui, dialog, field, id);
  }
}

void draw_fields(App& app, Ui& ui, FormDialog& dialog) {
  ui.spacing() = {};
  draw_warning(ui, dialog.form->application.name);
  for (size_t i = 0; i < dialog.fields.size(); ++i) {
    ui.space(i == 0 ? 16 : 24);
    ui.scope(Id::of(i), [&](Ui& ui) { draw_field(app, ui, dialog, i); });
  }
  if (dialog.error.empty()) return;
  ui.space(12);
  const Response line = error_line(ui, dialog.error);
  if (std::exchange(dialog.is_error_new, false)) line.scroll_to_me();
}

// The title stays while the fields scroll.
void draw_body(App& app, Ui& ui, FormDialog& dialog) {
  ui.spacing() = {};
  draw_head(ui, *dialog.form);
  ui.space(24);
  if (!dialog.form->is_readable) {
    label(ui, "This form asks something that TalVerno can't show yet, so it can't be filled in here.", fonts::plain(16),
          palette::current().text_normal);
    return;
  }
  const float height = std::max(ui.ctx().screen_rect().height() - 240, 160.f);
  const ScrollArea room{
      .id = Id::of("bot_modal_fields", dialog.number), .max_size = {1e9f, height}, .min_scrolled = {0, height}};
  room.show(ui, [&](Ui& ui) { draw_fields(app, ui, dialog); });
}

}

void open_form(App& app, ModalForm form, app::Moment asked) {
  auto& dialog = app.state<FormDialog>();
  std::vector<FieldState> fields(form.fields.size());
  dialog = {.form = std::move(form), .number = dialog.number + 1, .fields = std::move(fields)};
  if (const uint64_t count = app::now(app).actions; count != asked.actions)
    dialog.actions = Actions{count, app.ctx().input().time};
  app.ctx().request_redraw();
}

bool is_form_open(App& app) {
  return app.state<FormDialog>().form.has_value();
}

void draw_form(App& app, Context& ctx) {
  auto& dialog = app.state<FormDialog>();
  if (!dialog.form || waits_for_pause(app, ctx, dialog)) return;
  give_up_on_silence(app, ctx, dialog);
  take_dropped_files(dialog, ctx);
  const bool is_readable = dialog.form->is_readable;
  const auto is_complete = [&] { return is_readable && std::ranges::all_of(dialog.form->fields, is_valid); };
  const modal::Dialog look{.id = FORM,
                           .confirm = is_readable ? Caption("Submit") : Caption(),
                           .width = 480,
                           .foot = modal::Foot::Halves,
                           .enabled = is_complete(),
                           .opening = &dialog.opening,
                           .cancel = is_readable ? Caption("Cancel") : Caption("Okay")};
  const modal::Answer answer = modal::show(ctx, look, [&](Ui& ui) { draw_body(app, ui, dialog); });
  if (dialog.opening.is_sending()) return;
  if (answer == modal::Dismissed) return close(dialog);
  if (answer == modal::Confirmed && is_complete()) submit(app, dialog);
}

bool finish_submission(App& app, std::string_view nonce, bool succeeded) {
  auto& dialog = app.state<FormDialog>();
  if (!waits_for(dialog, nonce)) return false;
  succeeded ? close(dialog) : fail(app, dialog, i18n::translate("Something went wrong. Try again."));
  return true;
}

}
