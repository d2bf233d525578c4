#include "testing/client.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <vector>

#include "app/account/session.h"
#include "app/frame.h"
#include "app/navigation.h"
#include "backend/events/messages.h"
#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "backend/link.h"
#include "backend/read_account.h"
#include "backend/thread_pipe.h"
#include "base/json/reader.h"
#include "demo/data/history.h"
#include "demo/data/ready.h"
#include "main/event_handlers.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "text/i18n.h"

namespace testing {
namespace {

using discord::model::Message, discord::model::Snowflake;

std::vector<Message> demo_messages(Snowflake channel) {
  std::vector<Message> messages;
  for (const json::Value& message : demo::build_channel_history(channel, {}))
    messages.push_back(message.as<Message>().value());
  return messages;
}

}

struct Recorder {
  std::vector<base::Parcel> commands;

  std::unique_ptr<backend::Link> link() {
    return std::make_unique<backend::Link>(
        std::make_shared<backend::ThreadPipe>([this](std::optional<base::Parcel> command) {
          if (command) commands.push_back(std::move(*command));
        }));
  }
};

const toolkit::FrameOutput& Screen::frame(Draw draw) {
  return Harness::frame([&](toolkit::Context& ctx) {
    draw(ctx);
    app::finish_pass(*app_, ctx);
  });
}

void Screen::frames(int n, Draw draw) {
  while (n-- > 0) frame(draw);
}

void Screen::click(std::string_view label, Draw draw) {
  Harness::click(label, [&](toolkit::Context& ctx) {
    draw(ctx);
    app::finish_pass(*app_, ctx);
  });
}

Client::Client() : recorder_(std::make_unique<Recorder>()), app(screen.ctx(), recorder_->link()) {
  i18n::set_language("en-US");  // an earlier test may have changed it
  fonts::install_fonts(screen.ctx(), "en-US");
  palette::apply(palette::for_theme("dark"), screen.ctx());
  screen.app_ = &app;
  app.state<app::Session>().demo = true;
  app::start_session(app, {}, "demo");
  receive(backend::events::UserSettings{demo::build_user_settings()});
  receive(backend::read_ready(to_text(demo::build_ready_payload())));
  forget_sent();
}

Client::~Client() = default;

void Client::forget_sent() {
  recorder_->commands.clear();
}

std::optional<backend::commands::HttpRequest> Client::asked(std::string_view path) {
  for (base::Parcel& command : recorder_->commands | std::views::reverse) {
    if (command.key() != &base::type_key<backend::commands::HttpRequest>) continue;
    const auto& request = command.look<backend::commands::HttpRequest>();
    if (request.path.contains(path)) return request;
  }
  return {};
}

void Client::answer(std::string_view path, ApiResult<json::Value> answer) {
  const auto request = asked(path);
  if (!request) throw std::logic_error("nobody has asked for that");
  receive(backend::events::RequestDone{request->key, std::move(answer)});
}

void Client::open_channel(Snowflake channel) {
  app::open_channel(app, channel);
  app::load_messages(app, channel);
  receive(backend::events::MessagesLoaded{channel, {}, demo_messages(channel)});
  forget_sent();
}

base::Parcel* Client::find_sent(const void* key) {
  auto& commands = recorder_->commands;
  const auto found = std::ranges::find(commands.rbegin(), commands.rend(), key, &base::Parcel::key);
  return found == commands.rend() ? nullptr : &*found;
}

void Client::handle(base::Parcel event) {
  client::handle_event(app, event);
}

}
