#include "ui/add_server/add_server.h"

#include "app/creations.h"
#include "app/demo_notice.h"
#include "app/file_choice.h"
#include "app/forms.h"
#include "app/keyboard.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "backend/commands/servers.h"
#include "backend/link.h"
#include "base/log.h"
#include "base/text/characters.h"
#include "base/text/directions.h"
#include "discord/api/fingerprint.h"
#include "store/guilds.h"
#include "ui/add_server/pages.h"
#include "ui/login/captcha_prompt.h"
#include "ui/widgets/modal.h"

namespace ui::add_server {
namespace {

constexpr char LOG[] = "talverno::ui::add_server";

// The server that was added. The gateway may only announce it after the answer.
struct AddedServer {
  std::optional<Snowflake> guild;
  app::Moment asked{};
};

void take_icon(App& app, AddServerState& state, const app::ChosenPicture& icon) {
  state.icon.data_uri = icon.upload.data_address();
  state.icon.preview = std::make_unique<media::PicturePreview>(app.ctx(), icon.upload.bytes);
}

std::vector<app::Created> all_servers(App& app) {
  std::vector<app::Created> servers;
  for (const auto& [id, guild] : app.store()->guilds) servers.push_back({id, guild.name});
  return servers;
}

void add(App& app, AddServerState& state, const commands::AddServerRequest& request) {
  state.error.clear();
  const auto take = [asked = app::now(app)](App& app, AddServerState* state, const ApiResult<json::Value>& answer) {
    if (answer) {
      app.state<AddedServer>() = {discord::model::id_from((*answer)["id"]), asked};
      if (state) *state = {};
    } else if (!answer.error().is_given_up && !app::tell_demo_notice(app, answer.error())) {
      log::warn(LOG, "add server: {}", answer.error().text);
      if (!state) return app::toast_error(app, answer.error().text);
      state->error = answer.error().text;
    }
  };
  app::Answered answered = app::for_form<AddServerState>(app, take);
  if (const auto* created = std::get_if<commands::CreateServer>(&request))
    answered = app::for_creation(app, created->name, all_servers, std::move(answered));
  send_command(app.link(), commands::AddServer{request, app::answer_key(app, answered)});
}

void join(App& app, AddServerState& state) {
  const auto code = discord::http::parse_invite_code(state.invite);
  if (!code) {
    state.error = i18n::translate("The invite is invalid or has expired.");
    return;
  }
  const std::string& session = app.store()->gateway_session_id;
  add(app, state,
      commands::JoinServer{std::string(*code), std::string(text::trim(state.invite)),
                           session.empty() ? std::nullopt : std::optional(session)});
}

void apply_result(App& app, AddServerState& state, AddServerResult result) {
  switch (result) {
  case AddServerResult::None:
    return;
  case AddServerResult::PickIcon:
    return app::choose_picture(app, "Upload a Server Icon", {.longest_side = 1024, .most_bytes = 8 << 20},
                               app::while_open<AddServerState>(app, take_icon));
  case AddServerResult::Create:
    return add(app, state,
               commands::CreateServer{state.from, std::string(text::trim(state.name)), state.icon.data_uri});
  case AddServerResult::Join:
    return join(app, state);
  }
}

void open_added_server(App& app) {
  auto& [guild, asked] = app.state<AddedServer>();
  if (!guild || !store::guild(app.store(), *guild)) return;
  if (app::has_waited_since(app, asked)) app.later([id = *guild](App& app) { app::open_guild(app, id); });
  guild.reset();
}

}

void open(App& app) {
  auto& state = app.state<AddServerState>();
  state = {.is_open = true};
  if (const auto& me = app.store()->me)
    state.name = text::without_isolates(i18n::translate_format("{name}'s server", {{"name", display_name(*me)}}));
}

void join_by(App& app, std::string invite) {
  open(app);
  auto& state = app.state<AddServerState>();
  state.page = AddServerPage::Join;
  state.invite = std::move(invite);
}

void show_dialog(App& app, Context& ctx) {
  open_added_server(app);
  auto& state = app.state<AddServerState>();
  const bool is_sending = state.opening.is_sending();
  if (!state.is_open || (is_sending && login::is_captcha_pending(app))) return;
  auto result = AddServerResult::None;
  const auto answer =
      modal::show(ctx, {.id = "add_server", .width = 444, .foot = modal::Foot::None, .closes_outside = !is_sending},
                  [&](Ui& ui) { result = draw_page(ui, state); });
  if (answer == modal::Dismissed) return void(state = {});
  apply_result(app, state, result);
}

}
