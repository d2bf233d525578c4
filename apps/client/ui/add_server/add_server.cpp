#include "ui/add_server/add_server.h"

#include "app/file_choice.h"
#include "app/keyboard.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "backend/link.h"
#include "base/log.h"
#include "base/text/characters.h"
#include "discord/api/fingerprint.h"
#include "media/image_upload.h"
#include "store/guilds.h"
#include "ui/add_server/pages.h"
#include "ui/login/captcha_prompt.h"
#include "ui/widgets/modal.h"

namespace ui::add_server {
namespace {

constexpr char LOG[] = "talverno::ui::add_server";

struct Dialog {
  std::optional<AddServerState> state;
  std::optional<Snowflake> open_when_ready;  // the answer can come before the gateway has told of the server
  app::Moment asked{};
};

void take_icon(App& app, const app::Paths& paths) {
  constexpr uint32_t LARGEST_SIDE = 1024;
  constexpr size_t MOST_BYTES = 8 << 20;
  auto& state = app.state<Dialog>().state;
  if (!state) return;
  auto upload = media::read_image_upload(paths.front(), LARGEST_SIDE, MOST_BYTES);
  if (!upload) return app::toast_error(app, upload.error().text);
  state->icon.data_uri = upload->data_address();
  state->icon.preview = std::make_unique<media::PicturePreview>(app.ctx(), std::move(upload->bytes));
}

void send(App& app, AddServerState& state, commands::AddServerRequest request) {
  state.busy = true;
  state.error.clear();
  app.state<Dialog>().asked = app::now(app);
  send_command(app.link(), commands::AddServer{std::move(request), {}});
}

void join(App& app, AddServerState& state) {
  const auto code = discord::http::parse_invite_code(state.invite);
  if (!code) {
    state.error = i18n::translate("The invite is invalid or has expired.");
    return;
  }
  const std::string& session = app.store()->gateway_session_id;
  send(app, state,
       commands::JoinServer{std::string(*code), std::string(text::trim(state.invite)),
                            session.empty() ? std::nullopt : std::optional(session)});
}

void apply_result(App& app, AddServerState& state, AddServerResult result) {
  switch (result) {
  case AddServerResult::None:
    return;
  case AddServerResult::PickIcon:
    return app::choose_files(app, "Upload a Server Icon", take_icon, app::one_picture());
  case AddServerResult::Create:
    return send(app, state,
                commands::CreateServer{state.from, std::string(text::trim(state.name)), state.icon.data_uri});
  case AddServerResult::Join:
    return join(app, state);
  }
}

void hold_for_captcha(App& app, const events::ServerAdded& refused) {
  log::info(LOG, "captcha: Discord wants one to add a server");
  const auto send_again = [request = refused.request](App& app, const CaptchaAnswer& answer) {
    send_command(app.link(), commands::AddServer{request, answer});
  };
  const auto stop_waiting = [](App& app) {
    if (auto& state = app.state<Dialog>().state) state->busy = false;
  };
  login::ask_for_captcha(app, *refused.captcha, {send_again, stop_waiting});
}

void open_added_server(App& app) {
  auto& guild = app.state<Dialog>().open_when_ready;
  if (!guild || !store::guild(app.store(), *guild)) return;
  if (app::has_waited_since(app, app.state<Dialog>().asked))
    app.later([id = *guild](App& app) { app::open_guild(app, id); });
  guild.reset();
}

}

void open(App& app) {
  AddServerState& state = app.state<Dialog>().state.emplace();
  if (const auto& me = app.store()->me)
    state.name = i18n::translate_format("{name}'s server", {{"name", display_name(*me)}});
}

void show_dialog(App& app, Context& ctx) {
  open_added_server(app);
  auto& state = app.state<Dialog>().state;
  if (!state || (state->busy && login::is_captcha_pending(app))) return;
  auto result = AddServerResult::None;
  const auto answer =
      modal::show(ctx, {.id = "add_server", .width = 444, .foot = modal::Foot::None, .closes_outside = !state->busy},
                  [&](Ui& ui) { result = draw_page(ui, *state); });
  if (answer == modal::Dismissed) return state.reset();
  apply_result(app, *state, result);
}

void handle_outcome(App& app, const events::ServerAdded& added) {
  auto& dialog = app.state<Dialog>();
  if (added.guild) {
    const bool joined = std::holds_alternative<commands::JoinServer>(added.request);
    log::info(LOG, "add server: {} {}", joined ? "joined" : "created", added.guild->value);
    dialog = {.open_when_ready = *added.guild, .asked = dialog.asked};
    return;
  }
  if (added.captcha) return hold_for_captcha(app, added);
  log::warn(LOG, "add server: {}", added.guild.error().text);
  if (!dialog.state) return app::toast_error(app, added.guild.error().text);
  dialog.state->error = added.guild.error().text;
  dialog.state->busy = false;
}

}
