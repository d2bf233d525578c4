#pragma once

#include <map>
#include <memory>

#include "backend/link.h"
#include "backend/task_context.h"
#include "backend/tasks/game_activities.h"
#include "backend/tasks/send_queue.h"
#include "backend/tasks/voice_calls.h"
#include "discord/model/account_id.h"
#include "services/presence/presence.h"
#include "services/rpc/server.h"

namespace backend {

// State that lasts as long as the network thread, while sessions come and go.
struct NetworkSide {
  explicit NetworkSide(EventSender events);

  EventSender events;  // for whatever session runs
  TaskContext session;
  std::map<discord::model::AccountId, std::shared_ptr<AccountState>> accounts;  // signed in since the program began
  presence::Presence presence;
  SendQueue sends;
  net::Job announcement;  // to the registry
  VoiceSide voice;
  net::Job spotify_watch;
  GameActivities games;
  rpc::SharedUser rpc_user = std::make_shared<json::Value>();
};

}
