#include <fmt/format.h>

#include "app/messages/outgoing_mentions.h"
#include "app/toasts.h"
#include "discord/addresses.h"
#include "discord/routes/own_account.h"
#include "store/store.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/settings/account/account_editor.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::settings {
namespace {

struct Shown {
  bool email = false, phone = false, devices = false;
};

struct AccountRow {
  const char* title;
  std::string value{};
  const char* button = nullptr;
  bool* is_revealed = nullptr;  // null: nothing to reveal
};

// True when its button was clicked.
bool draw_account_row(Ui& ui, const AccountRow& row) {
  constexpr float BESIDE_VALUE = 260;  // the title and the buttons
  const auto& colours = palette::current();
  const bool is_narrow = text_width(ui, row.value, fonts::plain(16)) + BESIDE_VALUE > ui.available_width();
  bool clicked = false;
  setting_row(ui, row.title, is_narrow ? Caption(row.value) : Caption(), [&](Ui& ui) {
    ui.set_min_height(36);
    ui.spacing().x = 12;
    if (row.button) {
      const Response response = button(ui, row.button, {.kind = ButtonKind::Neutral});
      clicked = response
                    .describe(WidgetNode::Button,
                              fmt::format("{}: {}", i18n::translate(row.title), i18n::translate(row.button)), row.value)
                    .clicked();
    }
    name_next(ui, i18n::translate(row.title));
    if (row.is_revealed &&
        inline_link(ui, *row.is_revealed ? "Hide" : "Reveal", fonts::plain(14), colours.text_link).clicked())
      *row.is_revealed = !*row.is_revealed;
    if (!is_narrow) label(ui, row.value, fonts::plain(16), colours.text_normal);
  });
  return clicked;
}

// Stars replace everything before `shown_from`, until the user reveals it. In Streamer Mode, nothing of it shows.
AccountRow private_row(App& app, const char* title, const std::string& value, size_t shown_from, bool& is_revealed) {
  if (value.empty()) return {title, std::string(i18n::translate("Not Given"))};
  if (hides_personal_data(app)) return {title, "********"};
  return {title, is_revealed ? value : "********" + value.substr(std::min(shown_from, value.size())), nullptr,
          &is_revealed};
}

void draw_edited_row(App& app, Ui& ui, AccountRow row, Editor editor) {
  row.button = open_editor(app) == editor ? "Cancel" : "Edit";
  if (draw_account_row(ui, row)) app.later([editor](App& app) { toggle_editor(app, editor); });
  draw_editor(app, ui, editor);
}

void draw_info(App& app, Ui& ui) {
  const auto& me = app.store()->me;
  if (!me) return;
  auto& shown = settings_frame::state<Shown>(app);
  const auto details = settings_frame::load(app, routes::account_details());
  draw_edited_row(app, ui, {"Username", app::user_handle(*me)}, Editor::Username);
  if (!not_loaded(ui, details)) {
    draw_edited_row(app, ui, private_row(app, "Email", details->email, details->email.find('@'), shown.email),
                    Editor::Email);
    AccountRow phone = private_row(app, "Phone Number", details->phone, details->phone.size() - 4, shown.phone);
    phone.button = "Edit";
    if (draw_account_row(ui, phone)) ui.ctx().open_url(fmt::format("{}/settings/account", discord::addresses::WEB));
  }
  if (draw_account_row(ui, {"User ID", to_string(me->id), "Copy"})) {
    ui.ctx().copy_text(to_string(me->id));
    app::toast(app, "User ID copied.");
  }
}

// "Linux · Desktop"; none when both are empty.
std::optional<std::string> joined(const std::string& first, const std::string& second) {
  if (first.empty() && second.empty()) return std::nullopt;
  return first + (first.empty() || second.empty() ? "" : " · ") + second;
}

void draw_device_row(App& app, Ui& ui, const DeviceSession& session) {
  const DeviceInfo& device = session.client_info;
  const std::string name = joined(device.os, device.platform).value_or(std::string(i18n::translate("Unknown device")));
  const std::string place = hides_personal_data(app) ? "" : device.location;
  const auto second_line = joined(place, format::timestamp_label(session.approx_last_used_time));
  setting_row(ui, name, second_line.value_or(""), [&](Ui& ui) {
    if (session.id_hash.empty()) return;
    const Response log_out = button(ui, "Log Out", {.kind = ButtonKind::Neutral});
    if (log_out.describe(WidgetNode::Button, fmt::format("{}: {}", name, i18n::translate("Log Out"))).clicked())
      app.later([hash = session.id_hash, name](App& app) { ask_to_log_out_device(app, hash, name); });
  });
}

void draw_devices(App& app, Ui& ui) {
  bool& is_shown = settings_frame::state<Shown>(app).devices;
  const auto devices = settings_frame::load(app, routes::device_sessions());
  const size_t count = devices ? devices->user_sessions.size() : 0;
  const std::string value =
      devices ? i18n::translate_format(count == 1 ? "{n} device" : "{n} devices", {{"n", count}}) : "";
  if (draw_account_row(ui, {"Logged-in Devices", value, is_shown ? "Hide" : "Show"})) is_shown = !is_shown;
  if (!is_shown || not_loaded(ui, devices)) return;
  draw_editor(app, ui, Editor::Device);
  card(ui, [&](Ui& ui) {
    for (const DeviceSession& session : devices->user_sessions) draw_device_row(app, ui, session);
    note(ui, "One of these is TalVerno on this computer.");
  });
}

void draw_security(App& app, Ui& ui) {
  draw_edited_row(app, ui, {"Password"}, Editor::Password);
  if (const auto details = settings_frame::load(app, routes::account_details()))
    draw_account_row(ui, {"Multi-Factor Authentication",
                          std::string(i18n::translate(details->mfa_enabled ? "Enabled" : "Disabled"))});
  draw_devices(app, ui);
}

constexpr settings_frame::Section SECTIONS[] = {
    {"Account Info", draw_info, {"Username", "Email", "Phone Number", "User ID"}},
    {"Password & Security", draw_security, {"Multi-Factor Authentication", "Logged-in Devices"}},
};

}

constexpr settings_frame::Page ACCOUNT_PAGE{.key = "ACCOUNT",
                                            .title = "Account",
                                            .icon = icons::PERSON,
                                            .sections = SECTIONS,
                                            .is_unsaved = is_editor_unsaved,
                                            .left = close_editor};

}
