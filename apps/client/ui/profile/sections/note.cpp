#include "ui/profile/sections/note.h"

#include <unordered_map>
#include <utility>

#include "app/requests.h"
#include "base/json/value.h"
#include "base/text/characters.h"
#include "discord/routes/profiles.h"
#include "local/prefs/privacy.h"
#include "style/fonts.h"
#include "ui/profile/profile_body.h"

namespace ui::profile {

namespace {

struct NoteEditor {
  std::optional<Snowflake> user;  // whose note is being written
  std::string text;
  bool wants_focus = false;
};

// The service answers nothing but an error while there is no note about somebody.
struct WrittenNotes {
  std::unordered_map<Snowflake, std::string> by_user;
};

// The note is shown at once, and stays when the service refuses it: what the user typed must not get lost.
void save(App& app, Snowflake user, const std::string& text) {
  app.state<WrittenNotes>().by_user[user] = text;
  app::request(app, routes::set_note(user, text), "Couldn't save the note: {e}");
}

}

std::string note_about(App& app, Snowflake user) {
  const auto& written = app.state<WrittenNotes>().by_user;
  if (const auto known = written.find(user); known != written.end()) return known->second;
  const auto note = app::load(app, routes::note(user));
  return note ? std::string((*note)["note"].text()) : "";
}

void write_note(App& app) {
  app.state<NoteEditor>().wants_focus = true;
}

void draw_note(App& app, Ui& ui, const ShownPerson& shown) {
  const auto& streaming = app.state<prefs::StreamerMode>();
  if (streaming.streamer_mode && streaming.streamer_hide_personal) return;
  const std::string saved = note_about(app, shown.id());
  auto& editor = app.state<NoteEditor>();
  std::string text = editor.user == shown.id() ? editor.text : saved;
  ui.space(24);
  section_heading(ui, shown.colours, "Note (only visible to you)");
  ui.space(4);
  const TextEdit field{.text = text,
                       .id = Id::of("profile_note", shown.id()),
                       .multiline = true,
                       .width = ui.available_width(),
                       .font = fonts::plain(14),
                       .colour = shown.colours.text_normal,
                       .hint = Text(i18n::translate("Click to add a note")).colour(shown.colours.text_muted).italics(),
                       .frame = false};
  const Response response = field.show(ui);
  if (editor.wants_focus && (shown.profile || shown.error)) {
    editor.wants_focus = false;
    response.request_focus();
    response.scroll_to_me();
  }
  if (response.has_focus()) {
    editor.user = shown.id();
    editor.text = std::move(text);
  } else if (editor.user == shown.id()) {
    editor.user.reset();
    if (std::string typed(text::trim(text)); typed != text::trim(saved))
      app.later([user = shown.id(), typed](App& app) { save(app, user, typed); });
  }
}

}
