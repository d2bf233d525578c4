/*
 * Edits the nickname of one user in a modal dialog whose state lives in the app. edit_nickname
 * fills that state, draw_nickname_dialog shows it while a user is set, and a confirmed dialog
 * queues save. The dialog stays open until the request succeeds, so a failure leaves the typed
 * text in place.
 */
#include "ui/friends/nickname_dialog.h"

#include <optional>
#include <string>

#include "app/forms.h"
#include "base/text/characters.h"
#include "discord/routes/relationships.h"
#include "store/relationships.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/text_fields.h"

namespace ui::friends {
namespace {

struct NicknameDialog {
  std::optional<Snowflake> user;  // none: closed
  std::string text;
  // Fixed on opening, so that the title doesn't change while the user types or clears the text.
  bool had_one = false;
  Opening opening{};
};

void save(App& app) {
  const auto& dialog = app.state<NicknameDialog>();
  if (!dialog.user) return;
  // Takes copies of the id and the trimmed text, because the answer comes later, when the dialog
  // may hold something else.
  const auto saved = [user = *dialog.user, nickname = std::string(text::trim(dialog.text))](
                         App& app, NicknameDialog* dialog, const ApiResult<void>& answer, AsOf as_of) {
    if (app::failed(app, answer, "Couldn't save the friend nickname: {e}")) return;
    store::set_friend_nickname(app.store(), user, nickname, as_of);
    // The store has the new nickname by now, even if there is no dialog left to close.
    if (dialog) *dialog = {};
  };
  app::send<NicknameDialog>(app, routes::set_friend_nickname(*dialog.user, text::trim(dialog.text)), saved);
}

void draw_body(Ui& ui, NicknameDialog& dialog, const User& user) {
  ui.spacing().y = 8;
  const Id field = Id::of("friend_nickname_field", user.id);
  const TextField nickname{.text = dialog.text,
                           .id = field,
                           .label = "Friend Nickname",
                           .hint = display_name(user),
                           .limit = 32,
                           .takes_focus = true};
  if (text_field(ui, nickname).submitted) modal::confirm(ui);
  if (!text_link(ui, "Reset Friend Nickname").clicked()) return;
  // This empties the field and nothing more; the nickname stays until the user saves the empty
  // text.
  dialog.text.clear();
  ui.ctx().request_focus(field);
}

}

const char* nickname_label(App& app, Snowflake user) {
  const Relationship* relationship = store::relationship(app.store(), user);
  // A relationship of another type, such as a request, counts as no friend here and gets no label.
  if (!relationship || relationship->type != RelationshipType::Friend) return nullptr;
  return relationship->nickname.empty() ? "Add Friend Nickname" : "Change Friend Nickname";
}

void edit_nickname(App& app, Snowflake user) {
  const Relationship* relationship = store::relationship(app.store(), user);
  const std::string nickname = relationship ? relationship->nickname : "";
  app.state<NicknameDialog>() = {.user = user, .text = nickname, .had_one = !nickname.empty()};
}

void draw_nickname_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<NicknameDialog>();
  const User* user = dialog.user ? store::user(app.store(), *dialog.user) : nullptr;
  // Also closes the dialog when the store no longer knows the user, since the body needs their
  // name.
  if (!user) return dialog.user.reset();
  const modal::Dialog look{
      .id = "friend_nickname",
      .title = dialog.had_one ? "Change Friend Nickname" : "Add Friend Nickname",
      .confirm = "Save",
      .width = 478,
      .foot = modal::Foot::Halves,
      .opening = &dialog.opening,
      .subtitle = "Find a friend faster with a personal nickname. It will only be visible to you in your direct "
                  "messages."};
  const auto answer = modal::show(ctx, look, [&](Ui& ui) { draw_body(ui, dialog, *user); });
  if (answer == modal::Confirmed) app.later(save);
  if (answer == modal::Dismissed) dialog = {};
}

}
