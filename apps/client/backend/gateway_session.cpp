#include "backend/gateway_session.h"

#include <algorithm>
#include <deque>
#include <memory>

#include "backend/dispatches.h"
#include "backend/events/local.h"
#include "backend/events/session.h"
#include "backend/read_account.h"
#include "backend/tasks/account_settings.h"
#include "backend/tasks/read_marks.h"
#include "discord/settings_proto/settings.h"
#include "local/account_snapshot.h"
#include "net/http_client.h"
#include "platform/process_memory.h"
#include "services/presence/presence.h"

namespace backend {
namespace {

namespace gateway = discord::gateway;

// Sent before READY, so that the interface finds language, folders and status in place.
void hand_on_settings(const TaskContext& session, std::string_view record) {
  auto settings = discord::settings_proto::decode_user_settings_base64(record);
  if (!settings || settings->fields.empty()) return net::spawn(read_account_settings_task(session));
  session->events.send(events::UserSettings{std::move(*settings)});
}

// READY's text takes megabytes, which only this thread can give back.
net::Task<> keep_snapshot(std::string server, std::string ready) {
  co_await net::run_blocking([&] {
    account_snapshot::save(std::move(server), std::move(ready));
    process_memory::request_trim();
    process_memory::collect_thread_heap();
  });
  process_memory::collect_thread_heap();
}

// Passes the gateway's reports on to the interface, in their order. What follows a READY waits until that has been
// read.
class Reporter : public std::enable_shared_from_this<Reporter> {
 public:
  explicit Reporter(TaskContext session) : session_(std::move(session)) {}

  void expect_ready() { is_ready_next_ = true; }

  void take(gateway::Report report) {
    if (const auto* replaced = std::get_if<gateway::TokenReplaced>(&report)) session_->api.set_token(replaced->token);
    if (std::holds_alternative<gateway::Connecting>(report)) {
      session_->api.set_gateway_away(true);
      session_->is_voice_told = false;  // the last voice state may have been lost with the connection
      forget_answered_marks(session_);
      net::renew_connections();
    }
    if (std::holds_alternative<gateway::Disconnected>(report)) *session_->is_connected = false;
    if (std::holds_alternative<gateway::Connected>(report)) {
      *session_->is_connected = session_->is_ready = true;
      session_->api.set_gateway_away(false);
      if (std::exchange(is_ready_next_, false)) return;  // the interface hears of both at once
    }
    if (std::holds_alternative<gateway::Rejected>(report))
      return net::spawn(
          tell_refusal(session_->account->securing, session_->events, events::Gateway{std::move(report)}));
    waiting_.push_back(std::move(report));
    tell();
  }

 private:
  void tell() {
    while (!is_reading_ && !waiting_.empty()) {
      gateway::Report report = std::move(waiting_.front());
      waiting_.pop_front();
      auto* dispatch = std::get_if<gateway::Dispatch>(&report);
      if (dispatch && dispatch->name == "READY") {
        is_reading_ = true;
        return net::spawn(read(shared_from_this(), std::move(dispatch->data)));
      }
      if (dispatch && dispatch->name == "MESSAGE_ACK") read_mark_told(session_, dispatch->data);
      const Redraw redraw = dispatch ? redraw_for(dispatch->name) : Redraw::Now;
      session_->events.send(events::Gateway{std::move(report)}, redraw);
    }
  }

  static net::Task<> read(std::shared_ptr<Reporter> self, std::string text) {
    events::Ready ready;
    co_await net::run_blocking([&] { ready = read_ready(text); });
    if (self->session_->is_over) co_return;
    put_read_marks(self->session_, *ready.account);
    self->session_->events.send(std::move(ready));
    net::spawn(keep_snapshot(self->session_->api.server(), std::move(text)));
    self->is_reading_ = false;
    self->tell();
  }

  TaskContext session_;
  bool is_ready_next_ = false, is_reading_ = false;
  std::deque<gateway::Report> waiting_;
};

}

net::Task<> run_gateway_session(TaskContext session, presence::Presence& presence, std::string token) {
  const auto expired = [events = session->events] { events.send(events::CustomStatusExpired{}); };
  json::Value introduction = presence.begin_session(session->gateway, expired);
  const auto reporter = std::make_shared<Reporter>(session);
  co_await gateway::run(session->gateway,
                        {.token = std::move(token),
                         .presence = std::move(introduction),
                         .report = [reporter](gateway::Report report) { reporter->take(std::move(report)); },
                         .on_ready =
                             [session, reporter](std::string settings) {
                               reporter->expect_ready();
                               hand_on_settings(session, settings);
                             }});
}

}
