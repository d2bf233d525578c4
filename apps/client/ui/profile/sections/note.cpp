#include "ui/profile/sections/note.h"

#include <functional>
#include <unordered_map>
#include <utility>

#include "app/account/session.h"
#include "app/changes.h"
#include "app/pages.h"
#include "base/json/value.h"
#include "base/text/characters.h"
#include "discord/routes/profiles.h"
#include "local/prefs/privacy.h"
#include "store/date.h"
#include "style/fonts.h"
#include "ui/profile/profile_body.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/open_layers.h"

namespace ui::profile {

namespace {

struct NoteEditor {
  std::optional<Snowflake> user;  // whose note is being written
  std::string text, saved;
  uint64_t drawn_in_pass = 0;
  std::optional<Snowflake> wanted_for{};  // whose field takes the keyboard once it is there
};

// The notes that this client has written or been sent. They are kept here because the service only answers with an
// error if there is no note about somebody.
struct WrittenNotes {
  struct Note {
    std::string text;
    store::Date date;
    std::string session;  // of the gateway; later ones aren't sent what changed before them
  };
  std::unordered_map<Snowflake, Note> by_user;
};

struct NoteAbout {
  Snowflake user;
  std::string text, session;
};

// A refused note stays: what the user typed must not get lost.
NoteAbout put(App& app, NoteAbout written, AsOf as_of) {
  auto& note = app.state<WrittenNotes>().by_user[written.user];
  if (!store::take_news(app.store(), note.date, as_of)) return written;
  note.text = written.text;
  note.session = written.session;
  return written;
}

const std::string* text_told(App& app, Snowflake user) {
  const auto& notes = app.state<WrittenNotes>().by_user;
  const auto note = notes.find(user);
  if (note == notes.end()) return nullptr;
  const auto& [text, date, session] = note->second;
  const bool is_newest = session == app.store()->gateway_session_id || store::is_changing(app.store(), date);
  return is_newest ? &text : nullptr;
}

app::Loaded<json::Value> load_note(App& app, Snowflake user) {
  return app::load(app, routes::note(user), std::hash<std::string>()(app.store()->gateway_session_id));
}

void finish_editing(App& app) {
  auto& editor = app.state<NoteEditor>();
  const Snowflake user = *std::exchange(editor.user, {});
  if (std::string typed(text::trim(editor.text)); typed != text::trim(editor.saved))
    app.later([user, typed](App& app) { save_note(app, user, typed); });
}

// Until the note is loaded, nothing can be written, since it would overwrite the real one. True: this drew the spinner
// or the error.
bool is_unknown(App& app, Ui& ui, Snowflake user) {
  constexpr int NOT_FOUND = 404;
  if (text_told(app, user) || app.state<app::Session>().demo) return false;
  const auto note = load_note(app, user);
  return !(note.error && note.error->status == NOT_FOUND) && not_loaded(ui, note);
}

}

void save_note(App& app, Snowflake user, const std::string& text) {
  app::change(app, routes::set_note(user, text), NoteAbout{user, text, app.store()->gateway_session_id}, put,
              "Couldn't save the note: {e}");
}

void note_changed(App& app, json::Reader& reader, AsOf as_of) {
  const auto user = reader.get<Snowflake>("id");
  put(app, {user, reader.get<std::string>("note"), app.store()->gateway_session_id}, as_of);
}

std::string note_about(App& app, Snowflake user) {
  if (const std::string* text = text_told(app, user)) return *text;
  const auto note = load_note(app, user);
  return note ? std::string((*note)["note"].text()) : "";
}

void write_note(App& app, Snowflake user) {
  app.state<NoteEditor>().wanted_for = user;
}

void draw_note(App& app, Ui& ui, const ShownPerson& shown) {
  constexpr size_t LONGEST = 256;
  const auto& streaming = app.state<prefs::StreamerMode>();
  if (streaming.streamer_mode && streaming.streamer_hide_personal) return;
  const std::string saved = note_about(app, shown.id());
  auto& editor = app.state<NoteEditor>();
  std::string text = editor.user == shown.id() ? editor.text : saved;
  ui.space(24);
  static constexpr char HEADING[] = "Note (only visible to you)";
  section_heading(ui, shown.colours, HEADING);
  ui.space(4);
  if (is_unknown(app, ui, shown.id())) return;
  const TextEdit field{.text = text,
                       .name = i18n::translate(HEADING),
                       .id = Id::of("profile_note", shown.id()),
                       .multiline = true,
                       .width = ui.available_width(),
                       .font = fonts::plain(14),
                       .colour = shown.colours.text_normal,
                       .hint = Text(i18n::translate("Click to add a note")).colour(shown.colours.text_muted).italics(),
                       .char_limit = LONGEST};
  const Response response = field.show(ui);
  if (editor.wanted_for && (shown.profile || shown.error)) {
    if (editor.wanted_for == shown.id()) {
      response.request_focus();
      response.scroll_to_me();
    }
    editor.wanted_for.reset();
  }
  if (response.has_focus()) {
    // Beside the heading, since the end of a long note may be out of sight.
    ui.painter().text({response.rect.max.x, response.rect.min.y - 12}, RIGHT_CENTER,
                      fmt::format("{} / {}", text::length(text), LONGEST), fonts::medium(12), shown.colours.text_muted);
    if (editor.user && editor.user != shown.id()) finish_editing(app);
    editor = {shown.id(), std::move(text), saved, ui.ctx().frame_nr()};
    if (text::trim(editor.text) != text::trim(saved)) open_layers::note_words(ui.ctx());
  } else if (editor.user == shown.id()) {
    editor.text = std::move(text);
    finish_editing(app);
  }
}

void save_abandoned_note(App& app, toolkit::Context& ctx) {
  const auto& editor = app.state<NoteEditor>();
  if (editor.user && editor.drawn_in_pass != ctx.frame_nr()) finish_editing(app);
}

}
