#pragma once

#include <map>
#include <string>

#include "app/app.h"
#include "backend/events/relationships.h"
#include "discord/routes/invites.h"

namespace app {

using discord::model::Snowflake;

// Makes an invite for the server's first channel and sends it to them.
void invite_user(App&, Snowflake guild, Snowflake user);

using LinkSettings = discord::routes::NewInvite;

enum class InviteSendStatus : uint8_t { Failed, Sent, Sending };

// The link that the invite dialog shows.
struct OfferedInvite {
  Snowflake channel;
  LinkSettings settings;
  std::string link;                            // empty: there is none, or not yet
  const char* problem = nullptr;               // why there is none
  std::map<Snowflake, InviteSendStatus> sent;  // by user
};

void offer_invite(App&, Snowflake channel, const LinkSettings&);  // asks for a new link
const OfferedInvite* offered_invite(App&);
void send_offered_invite(App&, Snowflake user);
void end_invite_offer(App&);

void invite_sent(App&, const events::InviteSent&);
void invite_deleted(App&, json::Reader&);  // revoked, or used up

}
