/*
 * Draws the settings page on which a server's template is generated, synced, edited and deleted.
 * In each frame the guild's templates are loaded, the texts of the first one are merged into the
 * form kept in the state, and then either the form for a new template or the one for the saved
 * template is drawn. Answers to requests go back into the loaded list, so the next frame picks
 * them up by the same path. Leaving the page empties the form and drops the list.
 */
#include "app/pages.h"
#include "base/merged.h"
#include "discord/routes/guild_templates.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/server_settings/apps/copy_button.h"
#include "ui/server_settings/apps/save_row.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/tabs.h"
#include "ui/server_settings/text_limits.h"
#include "ui/settings_frame/question.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

using routes::TemplateTexts, settings_frame::is_sending, settings_frame::state, settings_frame::target;

// Both limits go to the text fields, but only the title also has a lower bound, of 1 after
// trimming; the description may stay empty.
constexpr size_t LONGEST_TITLE = 100, LONGEST_DESCRIPTION = 120;

struct CopyList {
  const char* heading;
  bool is_copied;
  // Each list has to fill all three places: a shorter one would leave null pointers, which the
  // drawing loop hands to the label.
  const char* items[3];
};
constexpr CopyList COPY_LISTS[] = {
    {"Templates will copy:", true, {"Channels and channel topics", "Roles and permissions", "Default server settings"}},
    {"Templates will not copy:",
     false,
     {"Messages or any content", "Members or bots", "Your server icon, Boosts or other perks"}},
};

// `before` holds the texts as last seen saved and `edited` what the fields show. A fresh form has
// both empty, so it counts as unchanged.
struct TemplateForm {
  TemplateTexts before{}, edited{};

  bool is_changed() const { return edited != before; }
  bool is_valid() const { return trimmed_length_within(edited.name, 1, LONGEST_TITLE); }
};

// What was typed is kept, even if somebody else has generated or deleted the template meanwhile.
void follow(TemplateForm& form, const TemplateTexts& saved) {
  // A field that still equals `before` takes the saved text: with "A" before, "A" in the field and
  // "B" saved, the field turns to "B". With "C" typed in it, "C" stays.
  form.edited = {base::merged(form.before.name, form.edited.name, saved.name),
                 base::merged(form.before.description, form.edited.description, saved.description)};
  // This has to follow the merge, which needs the old texts to tell what the user has edited.
  form.before = saved;
}

// The page works with a single template, so the answer replaces the whole list. If the list isn't
// loaded any more, nothing is kept.
void keep_template(App& app, const ServerTemplate& answer) {
  if (auto* templates = app::find_loaded(app, routes::server_templates(target(app)))) *templates = {answer};
}

void send_form(App& app, const routes::Route<ServerTemplate>& route, const char* failure) {
  // The texts are copied at the time of sending, because the user can go on typing until the
  // answer comes.
  settings_frame::send(app, route, failure,
                       [sent = state<TemplateForm>(app).edited](App& app, const ServerTemplate& answer) {
                         keep_template(app, answer);
                         // Texts still as they were sent now count as unedited, so the next merge
                         // takes them over as the service stored them. If "Base" was sent and the
                         // field has since become "Base 2", the two differ and the form stays
                         // unsaved.
                         state<TemplateForm>(app).before = sent;
                       });
}

void delete_template(App& app, const std::string& code) {
  // The emptied list makes the next frame draw the form for a new template. Texts that weren't
  // edited are emptied by the merge there, and edited ones stay in the fields.
  settings_frame::send(app, routes::delete_template(target(app), code), "Couldn't delete the template: {e}",
                       [](App& app) {
                         if (auto* templates = app::find_loaded(app, routes::server_templates(target(app))))
                           templates->clear();
                       });
}

void draw_copy_list(Ui& ui, const CopyList& list) {
  constexpr Colour GREEN{36, 128, 70, 255};
  const palette::Palette& colours = palette::current();
  label(ui, list.heading, fonts::bold(14), colours.header_primary);
  for (const char* item : list.items) {
    ui.space(8);
    // The icon is painted at a fixed offset from the cursor, and the label is then indented by 20
    // to leave room for it.
    paint_icon(ui.painter(), ui.cursor() + Vec2{6, 9}, list.is_copied ? icons::CHECK : icons::CLOSE, 11,
               list.is_copied ? GREEN : palette::legible(colours.danger));
    ui.indent(20, [&](Ui& ui) { label(ui, item, fonts::plain(14), colours.text_normal); });
  }
}

void draw_copy_lists(Ui& ui) {
  constexpr float GAP = 16;
  // Two columns share what the gap leaves: a width of 616 gives (616 - 16) / 2 = 300 for each.
  const float width = (ui.available_width() - GAP) / 2;
  ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
    // The spacing has to be the same gap that was subtracted from the width, or the columns
    // wouldn't fill the row exactly.
    ui.spacing().x = GAP;
    for (const CopyList& list : COPY_LISTS)
      ui.sized({width, 0}, Layout::column(), [&](Ui& ui) { draw_copy_list(ui, list); });
  });
}

// One line of text, and a button at the right end.
void draw_card(Ui& ui, const Frame& frame, std::string_view text, float text_size, Body button) {
  frame.show(ui, [&](Ui& ui) {
    // Taken before the row is laid out from the right, since the text has to start at the left
    // edge all the same.
    const float left = ui.cursor().x;
    ui.sized({ui.available_width(), 36}, Layout::row_from_right(), [&](Ui& ui) {
      // The button comes first, so that the available width passed to the text below is what the
      // button has left over.
      button(ui);
      paint_line(ui, {left, ui.max_rect().center().y}, text, fonts::plain(text_size), palette::current().text_normal,
                 ui.available_width());
    });
  });
}

void draw_link(Ui& ui, const ServerTemplate& saved) {
  const Frame frame{.inner = {12, 4, 4, 4},
                    .corners = CornerRadii::same(8),
                    .fill = palette::black(palette::current().light ? 10 : 31),
                    .line = {1, palette::faint(51)}};
  const std::string link = template_link(saved);
  field_label(ui, "Template Link");
  draw_card(ui, frame, link, 15, [&](Ui& ui) { copy_button(ui, Id::of("copy_template_link"), link); });
  ui.space(8);
  // A count of 1 has its own sentence, without a gap for the number; 0 and 2 both use the plural.
  const char* const usage =
      saved.usage_count == 1 ? "Used 1 time. Last synced {synced}." : "Used {uses} times. Last synced {synced}.";
  const auto updated = format::unix_ms_of(saved.updated_at);
  // A time that can't be read leaves the date blank, and the rest of the sentence still shows.
  const std::string synced = updated ? format::date(*updated) : "";
  description(ui, i18n::translate_format(usage, {{"uses", saved.usage_count}, {"synced", synced}}));
  ui.space(16);
}

void draw_sync_notice(App& app, Ui& ui, const ServerTemplate& saved) {
  const Frame frame{.inner = Margin::xy(14, 10), .corners = CornerRadii::same(8), .fill = palette::faint(20)};
  // The same route serves to ask whether the sync is running and to start it, so the button is
  // disabled for as long as its own request runs. The answer replaces the loaded template, and
  // this notice goes away once that one isn't dirty.
  const auto sync = routes::sync_template(target(app), saved.code);
  const bool is_syncing = is_sending(app, sync);
  draw_card(ui, frame, i18n::translate("This template has unsynced changes."), 14, [&](Ui& ui) {
    if (button(ui, is_syncing ? "Syncing…" : "Sync Template", {.enabled = !is_syncing}).clicked())
      settings_frame::send(app, sync, "Couldn't sync the template: {e}", keep_template);
  });
  ui.space(16);
}

// Edits the texts in place. Both the new and the saved template use these fields under the same
// ids, and the caller decides what to do with a change.
void draw_fields(Ui& ui, TemplateTexts& texts) {
  text_field(ui,
             {.text = texts.name, .id = Id::of("template_title"), .label = "Template Title*", .limit = LONGEST_TITLE});
  text_field(ui, {.text = texts.description,
                  .id = Id::of("template_description"),
                  .label = "Template Description",
                  .rows = 3,
                  .limit = LONGEST_DESCRIPTION});
}

void draw_delete_button(App& app, Ui& ui, const std::string& code) {
  const bool is_deleting = is_sending(app, routes::delete_template(target(app), code));
  const ButtonLook look{.kind = ButtonKind::Danger, .enabled = !is_deleting};
  if (!button(ui, is_deleting ? "Deleting…" : "Delete Template", look).clicked()) return;
  const settings_frame::Question question{"Delete Template",
                                          "Are you sure you want to delete this template? Its link will stop working, "
                                          "and servers already made from it won't change.",
                                          "Delete Template"};
  // The click only asks. The code is copied into the callback, because the answer can come after
  // this frame's template is gone.
  settings_frame::ask(app, question, [code](App& app) { delete_template(app, code); });
}

void draw_template(App& app, Ui& ui, const ServerTemplate& saved, TemplateForm& form) {
  draw_link(ui, saved);
  if (saved.is_dirty) draw_sync_notice(app, ui, saved);
  separator(ui, 14);
  draw_fields(ui, form.edited);
  // The save row is there only while the form differs from the saved texts, so it disappears by
  // itself after a save or a reset.
  if (form.is_changed()) {
    const auto save = routes::change_template(target(app), saved.code, form.before, form.edited);
    const SaveRow clicked = save_row(ui, form.is_valid(), is_sending(app, save));
    if (clicked.saved) send_form(app, save, "Couldn't save the template: {e}");
    // Goes back to the texts last seen saved, which include what others changed since the page was
    // opened.
    if (clicked.reset) form.edited = form.before;
  }
  separator(ui);
  draw_delete_button(app, ui, saved.code);
}

void draw_new_template(App& app, Ui& ui, TemplateForm& form) {
  draw_fields(ui, form.edited);
  const auto create = routes::create_template(target(app), form.edited);
  const bool is_generating = is_sending(app, create);
  // An empty or blank title keeps the button disabled, as does a request that is still running.
  const ButtonLook look{.enabled = !is_generating && form.is_valid()};
  if (button(ui, is_generating ? "Generating…" : "Generate Template", look).clicked())
    send_form(app, create, "Couldn't generate the template: {e}");
}

void draw_template_tab(App& app, Ui& ui) {
  page_title(ui, "Server Template");
  description(ui,
              "A server template is an easy way to share your server setup and help anyone create a server instantly.");
  ui.space(8);
  description(ui, "When someone uses your server template link, they create a new server pre-filled with the same "
                  "channels, roles, permissions and settings as yours.");
  ui.space(20);
  draw_copy_lists(ui);
  separator(ui);

  const auto templates = settings_frame::load(app, routes::server_templates(target(app)));
  if (not_loaded(ui, templates)) return;
  // With no template yet, a default one stands in, so that the merge below has texts to compare
  // with in both cases.
  const ServerTemplate saved = templates->empty() ? ServerTemplate{} : templates->front();
  TemplateForm& form = state<TemplateForm>(app);
  // Has to run before the fields are drawn, so that they and the check for changes work with the
  // latest saved texts.
  follow(form, {saved.name, saved.description});
  templates->empty() ? draw_new_template(app, ui, form) : draw_template(app, ui, saved, form);
}

bool is_unsaved(App& app) {
  // Texts typed for a template that hasn't been generated yet count too, since they are compared
  // with the default texts.
  return state<TemplateForm>(app).is_changed();
}

void leave(App& app) {
  // The form and the list go together: the next visit starts with empty texts and loads the
  // templates anew.
  state<TemplateForm>(app) = {};
  app::forget(app, routes::server_templates(target(app)));
}

}

constexpr settings_frame::Page TEMPLATE_TAB{.key = "GUILD_TEMPLATES",
                                            .title = "Server Template",
                                            .is_allowed = has_any<MANAGE_GUILD>,
                                            .draw = draw_template_tab,
                                            .is_unsaved = is_unsaved,
                                            .left = leave};

}
