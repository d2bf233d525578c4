#include "ui/settings/account/account_editor.h"

#include "app/account/account_request.h"
#include "app/forms.h"
#include "app/keyboard.h"
#include "app/pages.h"
#include "app/toasts.h"
#include "base/json/reader.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "discord/model/lenient.h"
#include "discord/routes/own_account.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/page.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/label.h"
#include "ui/widgets/text_fields.h"

namespace ui::settings {
namespace {

using json::Value;

constexpr size_t SHORTEST_PASSWORD = 8;

struct MfaMethod {
  std::string_view type;
  const char *name, *field;
};
constexpr MfaMethod MFA_METHODS[] = {{"totp", "Authenticator app code", "6-DIGIT CODE FROM YOUR AUTHENTICATOR APP"},
                                     {"backup", "Backup code", "8-DIGIT BACKUP CODE"},
                                     {"password", "Password", "PASSWORD"}};

struct AccountEdit;
// `edit` is null if the editor was closed meanwhile; the change was still made.
using Succeeded = void (*)(App&, const Value& answer, AccountEdit* edit);

struct MfaChallenge {
  Succeeded succeeded;  // runs once the waiting change has been made
  std::string ticket;
  std::vector<Choice<const MfaMethod*>> methods;  // only those whose code can be typed; never empty
  const MfaMethod* chosen = nullptr;
  std::string code{};
};

struct AccountEdit {
  Editor editor = Editor::None;
  std::string new_value, current_password, confirm_password;
  bool email_code_sent = false;
  std::string email_code, email_token;
  std::string device_hash, device_name;
  std::optional<MfaChallenge> challenge;
  std::string error;
  std::optional<Id> entered_field;  // gets the keyboard back after a refusal
  float height = 0;                 // as drawn last
  bool has_grown = false;
  bool is_new = true;
  Opening opening;
};

void meet_demand(AccountEdit& edit, const Value& demand, Succeeded succeeded) {
  MfaChallenge challenge{succeeded, std::string(demand["ticket"].text()), {}};
  for (const Value& offered : demand["methods"].items()) {
    const std::string_view type = (offered.has("type") ? offered["type"] : offered).text();
    const MfaMethod* method = std::ranges::find(MFA_METHODS, type, &MfaMethod::type);
    if (method != std::end(MFA_METHODS)) challenge.methods.push_back({method, method->name});
  }
  if (challenge.methods.empty()) {
    edit.error =
        i18n::translate("Discord wants a security key or a texted code for this. Make the change on its website.");
    return;
  }
  challenge.chosen = challenge.methods[0].value;
  edit.challenge = std::move(challenge);
}

app::Answered awaited(App& app, Succeeded succeeded) {
  app.state<AccountEdit>().error.clear();
  return app::for_form<AccountEdit>(app, [=](App& app, AccountEdit* edit, const ApiResult<Value>& answer) {
    if (answer && !answer->has("__mfa")) {
      if (edit) edit->challenge.reset();
      succeeded(app, *answer, edit);
    } else if (edit && answer) {
      meet_demand(*edit, (*answer)["__mfa"], succeeded);
    } else if (edit) {
      edit->error = answer.error().text;
      if (edit->entered_field) app.ctx().request_focus(*edit->entered_field);
    }
  });
}

void send(App& app, const routes::Call& call, Succeeded succeeded) {
  app::send_account_request(app, call, awaited(app, succeeded));
}

void finish(App& app, const Value& user, AccountEdit* edit, const char* notice) {
  if (auto me = taken<User>(user); me && store::is_me(app.store(), me->id))
    store::update_user(app.store(), std::move(*me), AsOf::mine());
  app::reload(app, routes::account_details());
  app::reload(app, routes::device_sessions());
  app::toast(app, notice);
  if (edit) close_editor(app);
}

void username_changed(App& app, const Value& user, AccountEdit* edit) {
  finish(app, user, edit, "Username changed.");
}

void email_code_sent(App&, const Value&, AccountEdit* edit) {
  if (edit) edit->email_code_sent = true;
}

void email_code_checked(App&, const Value& answer, AccountEdit* edit) {
  if (!edit) return;
  edit->email_token = answer["token"].text();
  if (edit->email_token.empty()) edit->error = i18n::translate("That code wasn't accepted.");
}

void email_changed(App& app, const Value& user, AccountEdit* edit) {
  finish(app, user, edit, "Almost done: confirm the change from the email Discord sent to your new address.");
}

void password_changed(App& app, const Value& user, AccountEdit* edit) {
  finish(app, user, edit, "Password changed.");
}

void device_logged_out(App& app, const Value&, AccountEdit* edit) {
  finish(app, {}, edit, "That device was logged out.");
}

// One step of an editor: fields, and a button that Enter presses too.
class Form {
 public:
  Form(App& app, Ui& ui, AccountEdit& edit) : app_(app), ui_(ui), edit_(edit) {}

  // Screen readers say the text together with the field or button after it.
  void text(const Caption& words) {
    label(ui_, words, fonts::plain(14), palette::current().text_normal);
    name_next(ui_, words.shown(), words.shown());
    ui_.space(10);
  }

  void field(const char* name, std::string& text, bool is_secret = false) {
    const bool is_first = std::exchange(is_first_, false);
    const TextField field{.text = text,
                          .id = Id::of("account_field", name),
                          .label = name,
                          .password = is_secret,
                          .takes_focus = is_first};
    const FieldAnswer answer = text_field(ui_, field);
    if (is_first && edit_.is_new) answer.response.request_focus();  // the opening button had the focus
    if (!answer.submitted) return;
    is_entered_ = true;
    edit_.entered_field = field.id;
  }

  bool submitted(const char* caption, bool is_filled, ButtonKind kind = ButtonKind::Primary) {
    const bool is_sending = edit_.opening.is_sending(), enabled = is_filled && !is_sending;
    if (is_entered_ && !enabled) ui_.ctx().request_focus(*edit_.entered_field);
    bool is_clicked = false;
    ui_.scope(Id::of(std::string_view(caption)), [&](Ui& ui) {  // each step's button has its own id
      const Response response = button(ui, caption, {.kind = kind, .enabled = is_filled, .busy = is_sending});
      if (is_first_ && edit_.is_new && app::leads_by_keys(app_)) response.request_focus();
      is_clicked = response.clicked();
    });
    return is_clicked || (enabled && is_entered_);
  }

 private:
  App& app_;
  Ui& ui_;
  AccountEdit& edit_;
  bool is_first_ = true, is_entered_ = false;
};

void draw_verification(App& app, Ui& ui, AccountEdit& edit) {
  MfaChallenge& challenge = *edit.challenge;
  label(ui, "Verify it's you", fonts::medium(16), palette::current().header_primary);
  ui.space(6);
  if (challenge.methods.size() > 1) {
    const MfaMethod* before = challenge.chosen;
    if (radio_rows<const MfaMethod*>(ui, challenge.chosen, challenge.methods) && challenge.chosen != before)
      challenge.code.clear();
    ui.space(6);
  }
  const bool is_password = challenge.chosen->type == "password";
  Form form(app, ui, edit);
  form.field(challenge.chosen->field, challenge.code, is_password);
  const std::string proof = is_password ? challenge.code : text::without_spaces_and_dashes(challenge.code);
  if (!form.submitted("Confirm", !text::trim(proof).empty())) return;
  app::confirm_account_request(app, {challenge.ticket, std::string(challenge.chosen->type), proof},
                               awaited(app, challenge.succeeded));
}

void draw_username(App& app, Ui& ui, AccountEdit& edit) {
  Form form(app, ui, edit);
  form.field("NEW USERNAME", edit.new_value);
  form.field("CURRENT PASSWORD", edit.current_password, true);
  const std::string_view name = text::trim(edit.new_value);
  if (form.submitted("Done", !name.empty() && !edit.current_password.empty()))
    send(app, routes::change_username(name, edit.current_password), username_changed);
}

void draw_email(App& app, Ui& ui, AccountEdit& edit) {
  Form form(app, ui, edit);
  if (!edit.email_code_sent) {
    form.text("To change your email, Discord first sends a verification code to your current address.");
    if (form.submitted("Send Verification Code", true)) send(app, routes::send_email_code(), email_code_sent);
  } else if (edit.email_token.empty()) {
    form.text("Check your current email's inbox and enter the code Discord sent.");
    form.field("VERIFICATION CODE", edit.email_code);
    const std::string_view code = text::trim(edit.email_code);
    if (form.submitted("Next", !code.empty())) send(app, routes::verify_email_code(code), email_code_checked);
  } else {
    form.field("NEW EMAIL", edit.new_value);
    form.field("CURRENT PASSWORD", edit.current_password, true);
    if (form.submitted("Done", edit.new_value.contains('@') && !edit.current_password.empty()))
      send(app, routes::change_email(text::trim(edit.new_value), edit.email_token, edit.current_password),
           email_changed);
  }
}

void draw_password(App& app, Ui& ui, AccountEdit& edit) {
  Form form(app, ui, edit);
  form.field("CURRENT PASSWORD", edit.current_password, true);
  form.field("NEW PASSWORD", edit.new_value, true);
  form.field("CONFIRM NEW PASSWORD", edit.confirm_password, true);
  const bool matches = edit.new_value == edit.confirm_password;
  if (!matches && !edit.confirm_password.empty()) {
    label(ui, "The new passwords don't match.", fonts::plain(13), palette::legible(palette::current().danger));
    ui.space(6);
  }
  if (form.submitted("Done", matches && edit.new_value.size() >= SHORTEST_PASSWORD && !edit.current_password.empty()))
    send(app, routes::change_password(edit.current_password, edit.new_value), password_changed);
  ui.space(6);
  note(ui, "Changing your password logs your other devices out. TalVerno stays signed in.");
}

void draw_device(App& app, Ui& ui, AccountEdit& edit) {
  Form(app, ui, edit)
      .text(i18n::translate_format("Log out {name}? Discord will ask you to verify it's you.",
                                   {{"name", edit.device_name}}));
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    if (Form(app, ui, edit).submitted("Yes, Log Out", true, ButtonKind::Danger))
      send(app, routes::log_out_device(edit.device_hash), device_logged_out);
    if (button(ui, "Cancel", {.kind = ButtonKind::Neutral}).clicked()) app.later(close_editor);
  });
}

}

Editor open_editor(App& app) {
  return app.state<AccountEdit>().editor;
}

void toggle_editor(App& app, Editor editor) {
  const bool was_open = open_editor(app) == editor;
  close_editor(app);
  if (!was_open) app.state<AccountEdit>().editor = editor;
}

void ask_to_log_out_device(App& app, std::string id_hash, std::string name) {
  close_editor(app);
  auto& edit = app.state<AccountEdit>();
  edit.editor = Editor::Device;
  edit.device_hash = std::move(id_hash);
  edit.device_name = std::move(name);
}

void close_editor(App& app) {
  app.state<AccountEdit>() = {};
  app::forget_account_request(app);
}

bool is_editor_unsaved(App& app) {
  const auto& edit = app.state<AccountEdit>();
  return !edit.new_value.empty() || !edit.email_code.empty();
}

void draw_editor(App& app, Ui& ui, Editor editor) {
  constexpr void (*BODIES[])(App&, Ui&, AccountEdit&) = {nullptr, draw_username, draw_email, draw_password,
                                                         draw_device};
  auto& edit = app.state<AccountEdit>();
  if (edit.editor != editor) return;
  const Vec2 top = ui.cursor();
  card(ui, [&](Ui& ui) {
    (edit.challenge ? draw_verification : BODIES[size_t(editor)])(app, ui, edit);
    if (edit.opening.is_sending()) {
      ui.space(6);
      ui.spinner();
    }
    if (edit.error.empty()) return;
    ui.space(8);
    error_line(ui, edit.error);
  });
  if (ui.sizing_pass()) return;
  edit.is_new = false;
  // The editor's button and what went wrong come into sight, once the page knows the editor's new height.
  const Rect shown{top, {ui.max_rect().max.x, ui.cursor().y}};
  if (edit.has_grown) ui.scroll_to(shown);
  edit.has_grown = std::exchange(edit.height, shown.height()) < shown.height();
  if (edit.has_grown) ui.ctx().request_redraw();
}

}
