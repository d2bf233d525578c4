#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "backend/commands/presence.h"
#include "base/json/value.h"
#include "discord/gateway/session.h"
#include "net/task.h"

// What others see of the user: status, whether they are idle, activities. Exists on the network thread for the whole
// run.
namespace presence {

using backend::commands::PresenceUpdate;

class Presence {
 public:
  // Forgets what the last account showed. Returns the presence with which the new session introduces itself.
  json::Value begin_session(discord::gateway::Session, std::function<void()> status_expired);
  void detach();  // later changes are kept, but not sent

  void set_and_send(PresenceUpdate);              // the user's choice; before that, nothing is sent
  void set_activities(std::vector<json::Value>);  // of programs on this machine
  void set_music_activity(std::optional<json::Value>);

  void tick_idle(uint64_t now_ms);
  void expire_status(uint64_t now_ms);
  json::Value payload(uint64_t now_ms) const;

 private:
  void apply(PresenceUpdate);
  void send() const;

  std::optional<discord::gateway::Session> gateway_;
  std::function<void()> expired_;
  std::string status_;
  uint64_t status_end_ = 0;
  std::optional<discord::model::CustomStatus> custom_status_;
  json::Value emoji_;
  std::vector<json::Value> activities_;
  std::optional<json::Value> music_;
  uint32_t afk_timeout_s_ = 60;
  std::optional<uint64_t> idle_since_;
  bool ready_ = false, afk_ = false;
  net::Job expiry_;
};

net::Task<> run_timers(Presence&);  // update whether the user is idle or away

}
