#include "ui/moderation/dialogs.h"

#include <optional>
#include <string>
#include <variant>

#include "app/forms.h"
#include "base/text/characters.h"
#include "discord/api/service_clock.h"
#include "discord/routes/bans.h"
#include "discord/routes/members.h"
#include "store/members.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "ui/moderation/timeouts.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/text_fields.h"

namespace ui::moderation {
namespace {

constexpr size_t LONGEST_REASON = 512;

struct Nickname {
  std::string text;
  bool operator==(const Nickname&) const = default;
};

struct Timeout {
  uint32_t seconds = 60;
  std::string reason;
  bool operator==(const Timeout&) const = default;
};

struct Kick {
  std::string reason;
  bool operator==(const Kick&) const = default;
};

enum class BanReason : uint8_t { None, Spam, Hacked, Rules, Other };
struct BanForm {
  BanReason reason = BanReason::None;
  std::string other;
  uint32_t deleted_seconds = 3600;  // of their messages
  bool reason_missing = false;
  bool operator==(const BanForm&) const = default;
};

struct OpenDialog {
  std::optional<Member> member;  // none: closed
  std::variant<Nickname, Timeout, Kick, BanForm> step;
  Opening opening{};
  auto kept() { return std::tie(step); }
};

// The English texts go into the server's audit log, whatever the user's own language is.
constexpr const char *SPAM = "Suspicious or spam account", *HACKED = "Compromised or hacked account",
                     *RULES = "Breaking server rules";
constexpr Choice<BanReason> BAN_REASONS[] = {
    {BanReason::Spam, SPAM}, {BanReason::Hacked, HACKED}, {BanReason::Rules, RULES}, {BanReason::Other, "Other"}};

constexpr Choice<uint32_t> DELETED_MESSAGES[] = {{0, "Don't Delete Any"},      {3600, "Previous Hour"},
                                                 {21600, "Previous 6 Hours"},  {43200, "Previous 12 Hours"},
                                                 {86400, "Previous 24 Hours"}, {259200, "Previous 3 Days"},
                                                 {604800, "Previous 7 Days"}};

std::string name_of(const Member& member) {
  return std::string(display_name(member.user));
}

std::string with_name(const char* text, const Member& member) {
  return i18n::translate_format(text, {{"name", name_of(member)}});
}

std::string reason_of(const BanForm& ban) {
  switch (ban.reason) {
  case BanReason::Spam:
    return SPAM;
  case BanReason::Hacked:
    return HACKED;
  case BanReason::Rules:
    return RULES;
  case BanReason::Other:
    return std::string(text::trim(ban.other));
  case BanReason::None:
    break;
  }
  return {};
}

// The titles, buttons and bodies of the four dialogs.

modal::Dialog look(const Member&, const Nickname&) {
  return {.title = "Change Nickname", .confirm = "Save"};
}
modal::Dialog look(const Member& member, const Timeout&) {
  return {.title = with_name("Timeout {name}", member), .confirm = "Timeout", .kind = ButtonKind::Danger};
}
modal::Dialog look(const Member& member, const Kick&) {
  return {.title = with_name("Kick {name} from Server", member), .confirm = "Kick", .kind = ButtonKind::Danger};
}
modal::Dialog look(const Member& member, const BanForm&) {
  return {.title = i18n::translate_format("Ban @{name}?", {{"name", member.user.username}}),
          .confirm = "Ban",
          .kind = ButtonKind::Danger};
}

void explain(Ui& ui, const Caption& text) {
  label(ui, text, fonts::plain(15), palette::current().text_normal);
  ui.space(20);
}

bool reason_field(Ui& ui, const FieldLabel& name, std::string& reason, bool takes_focus) {
  const TextField field{.text = reason,
                        .id = Id::of("moderation_reason"),
                        .label = name,
                        .rows = 3,
                        .limit = LONGEST_REASON,
                        .takes_focus = takes_focus};
  return text_field(ui, field).changed;
}

void draw(Ui& ui, const Member& member, Nickname& nickname) {
  const TextField field{.text = nickname.text,
                        .id = Id::of("moderation_nickname"),
                        .label = "Nickname",
                        .hint = name_of(member),
                        .limit = 32,
                        .takes_focus = true};
  if (text_field(ui, field).submitted) modal::confirm(ui);
  ui.space(8);
  if (text_link(ui, "Reset Nickname").clicked()) nickname.text.clear();
}

void draw(Ui& ui, const Member&, Timeout& timeout) {
  explain(ui, "Members in timeout can't send messages, react or join voice and Stage channels until it ends.");
  field_label(ui, "Duration");
  chips<uint32_t>(ui, timeout.seconds, TIMEOUTS);
  ui.space(20);
  reason_field(ui, "Reason", timeout.reason, true);
}

void draw(Ui& ui, const Member& member, Kick& kick) {
  explain(ui, with_name("Are you sure you want to kick {name} from the server? They will be able to re-join again "
                        "with a new invite.",
                        member));
  reason_field(ui, "Reason for Kick", kick.reason, true);
}

void draw(Ui& ui, const Member&, BanForm& ban) {
  field_label(ui, "Reason for Ban");
  if (radio_rows<BanReason>(ui, ban.reason, BAN_REASONS)) ban.reason_missing = false;
  if (ban.reason == BanReason::Other) {
    ui.space(8);
    if (reason_field(ui, only_heard("Reason for Ban"), ban.other, false)) ban.reason_missing = false;
  }
  if (ban.reason_missing) {
    ui.space(6);
    error_line(ui, "Ban reason must be provided", 13);
  }
  ui.space(20);
  field_label(ui, "Delete Message History");
  select_box<uint32_t>(ui, Id::of("ban_history"), ban.deleted_seconds, DELETED_MESSAGES,
                       {.width = ui.available_width(), .button_height = 42, .text_size = 15});
}

// The requests to the service.

void carry_out(App& app, Member member, const Nickname& nickname, Answered answered) {
  const auto user = store::is_me(app.store(), member.user.id) ? std::nullopt : std::optional(member.user.id);
  edit_member(app, member.guild, routes::set_nickname(member.guild, user, text::trim(nickname.text)),
              "Couldn't change the nickname: {e}", std::string(i18n::translate("Nickname changed")), answered);
}

void carry_out(App& app, Member member, const Timeout& timeout, Answered answered) {
  const std::string until = format::timestamp_of((discord::http::service_now_ms() / 1000 + timeout.seconds) * 1000);
  edit_member(app, member.guild, routes::time_out(member.guild, member.user.id, until, timeout.reason),
              "Couldn't time them out: {e}", with_name("{name} timed out", member), answered);
}

void carry_out(App& app, Member member, const Kick& kick, Answered answered) {
  remove_member(app, member, routes::kick(member.guild, member.user.id, kick.reason), "Couldn't kick them: {e}",
                with_name("Kicked {name}", member), answered);
}

void carry_out(App& app, Member member, const BanForm& ban, Answered answered) {
  remove_member(app, member, routes::ban(member.guild, member.user.id, ban.deleted_seconds, reason_of(ban)),
                "Couldn't ban them: {e}", with_name("Banned {name}", member), answered);
}

void open(App& app, const OpenDialog& dialog) {
  app::open_form(app, {dialog.member->guild, dialog.member->user.id, dialog.step.index()}, dialog);
}

// The dialog stays open until the service has accepted, so that a refusal loses nothing.
void submit(App& app) {
  const auto& dialog = app.state<OpenDialog>();
  if (!dialog.member) return;
  const Answered answered = app::for_form<OpenDialog>(app, [](App&, OpenDialog* dialog, bool is_over) {
    if (dialog && is_over) *dialog = {};
  });
  std::visit([&](const auto& step) { carry_out(app, *dialog.member, step, answered); }, dialog.step);
}

}

void ask_for_nickname(App& app, const Member& member) {
  const store::Member* known = store::member(app.store(), member.guild, member.user.id);
  open(app, {member, Nickname{known ? known->nick : ""}});
}

void ask_to_time_out(App& app, const Member& member) {
  open(app, {member, Timeout{}});
}

void ask_to_kick(App& app, const Member& member) {
  open(app, {member, Kick{}});
}

void ask_to_ban(App& app, const Member& member) {
  open(app, {member, BanForm{}});
}

void draw_dialogs(App& app, Context& ctx) {
  auto& dialog = app.state<OpenDialog>();
  if (!dialog.member) return;
  const Member member = *dialog.member;
  modal::Dialog frame = std::visit([&](const auto& step) { return look(member, step); }, dialog.step);
  frame.id = "moderation";
  frame.opening = &dialog.opening;
  frame.closes_when_sent = true;
  const auto answer =
      modal::show(ctx, frame, [&](Ui& ui) { std::visit([&](auto& step) { draw(ui, member, step); }, dialog.step); });
  if (answer == modal::Dismissed) dialog = {};
  if (answer != modal::Confirmed) return;
  if (auto* ban = std::get_if<BanForm>(&dialog.step); ban && reason_of(*ban).empty()) {
    ban->reason_missing = true;
    return;
  }
  app.later(submit);
}

}
