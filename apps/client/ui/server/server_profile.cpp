/*
 * Edits the user's nickname, pronouns and bio for one server. open_server_profile fills in the
 * nickname from the store, while the pronouns and the bio follow when the profile has loaded. Two
 * copies of the texts, before and edited, tell whether there is anything to save and which fields
 * to send. The state outlives a failed request, so what was typed can be sent again.
 */
#include "app/forms.h"
#include "app/pages.h"
#include "app/people/profiles.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "discord/routes/members.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/permissions.h"
#include "ui/server/server_dialogs.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/text_fields.h"

namespace ui::server {
namespace {

struct Texts {
  std::string nick, pronouns, bio;
  bool operator==(const Texts&) const = default;
};

struct ServerProfileDialog {
  std::optional<Snowflake> guild;  // none: closed
  Texts before, edited;
  bool is_loaded = false;  // the pronouns and the bio
  Opening opening{};
  // References to the texts and the flag that belongs to them; the guild and the opening aren't
  // included.
  auto kept() { return std::tie(before, edited, is_loaded); }
};

void fill(ServerProfileDialog& dialog, const UserProfile& profile) {
  // Set even without a profile for this server, in which case the fields are shown empty.
  dialog.is_loaded = true;
  if (!profile.guild_member_profile) return;
  // Both copies get the text, or the loaded text would count as a change by the user.
  dialog.before.pronouns = dialog.edited.pronouns = profile.guild_member_profile->pronouns;
  dialog.before.bio = dialog.edited.bio = profile.guild_member_profile->bio;
}

void save(App& app) {
  const auto& dialog = app.state<ServerProfileDialog>();
  if (!dialog.guild) return;
  const Snowflake guild = *dialog.guild, me = app.store()->me->id;
  const auto if_changed = [&](std::string Texts::* field) {
    const std::string& text = dialog.edited.*field;
    // An unchanged field is nullopt. Text is trimmed only after the comparison, so " Ana " for
    // "Ana" still sends "Ana", and a cleared field sends an empty string, not nullopt.
    return text == dialog.before.*field ? std::nullopt : std::optional<std::string>(text::trim(text));
  };
  const routes::ServerProfileChanges changes{if_changed(&Texts::nick), if_changed(&Texts::pronouns),
                                             if_changed(&Texts::bio)};
  const auto saved = [=](App& app, ServerProfileDialog* dialog, const ApiResult<void>& answer) {
    if (app::failed(app, answer, "Couldn't save your server profile: {e}")) return;
    // Drops the loaded profile, which still has the old texts.
    app::forget_profile(app, me);
    app::toast(app, "Server profile saved.");
    if (dialog) *dialog = {};
  };
  app::send<ServerProfileDialog>(app, routes::change_server_profile(guild, changes), saved);
}

void draw_line(Ui& ui, const TextField& field) {
  // Submitting a one-line field confirms the dialog. The bio has several lines and goes without
  // this.
  if (text_field(ui, field).submitted) modal::confirm(ui);
}

void draw_body(Ui& ui, ServerProfileDialog& dialog, bool may_rename, const app::Loaded<UserProfile>& profile) {
  ui.spacing().y = 8;
  Texts& texts = dialog.edited;
  draw_line(ui, {.text = texts.nick,
                 .id = Id::of("server_nickname"),
                 .label = "SERVER NICKNAME",
                 .hint = "Your name in this server",
                 .limit = 32,
                 .enabled = may_rename,
                 .takes_focus = may_rename});
  if (!may_rename) description(ui, "You don't have permission to change your nickname in this server.");
  // The nickname above can be edited before this. Until the profile is there, the pronouns and the
  // bio stay equal in both copies, so saving sends neither.
  if (!dialog.is_loaded) return void(not_loaded(ui, profile));
  draw_line(ui, {.text = texts.pronouns,
                 .id = Id::of("server_pronouns"),
                 .label = "PRONOUNS",
                 .hint = "Add your pronouns",
                 .limit = 40});
  text_field(ui, {.text = texts.bio,
                  .id = Id::of("server_bio"),
                  .label = "ABOUT ME",
                  .hint = "You can use markdown and links if you'd like.",
                  .rows = 4,
                  .limit = 190});
}

}

void open_server_profile(App& app, Snowflake guild) {
  const auto* me = app.store()->me ? store::member(app.store(), guild, app.store()->me->id) : nullptr;
  if (me) app::forget_profile(app, app.store()->me->id);  // another device may have changed it
  const Texts texts{.nick = me ? me->nick : ""};
  app::open_form(app, {guild}, ServerProfileDialog{.guild = guild, .before = texts, .edited = texts});
}

void draw_server_profile_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<ServerProfileDialog>();
  if (!dialog.guild || !app.store()->me) return;
  const auto profile = app::load_profile(app, app.store()->me->id, dialog.guild);
  // Only once, as a second fill would overwrite what the user has typed since.
  if (profile.value && !dialog.is_loaded) fill(dialog, *profile.value);
  const bool may_rename = store::guild_permissions(app.store(), *dialog.guild).has(CHANGE_NICKNAME);
  const auto answer = modal::show(ctx,
                                  {.id = "server_profile",
                                   .title = "Edit Per-server Profile",
                                   .confirm = "Save",
                                   .width = 488,
                                   .opening = &dialog.opening,
                                   .closes_when_sent = true,
                                   .closes_outside = dialog.edited == dialog.before,
                                   .dim = modal::LIGHT_DIM},
                                  [&](Ui& ui) { draw_body(ui, dialog, may_rename, profile); });
  // Returns before the reset below, since save still reads the state and a failure needs it.
  // Confirming without a change falls through and just closes the dialog.
  if (answer == modal::Confirmed && dialog.edited != dialog.before) return app.later(save);
  if (answer != modal::Open) dialog = {};
}

}
