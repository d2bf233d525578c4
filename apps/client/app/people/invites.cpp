#include "app/people/invites.h"

#include <algorithm>
#include <vector>

#include "app/messages/send_message.h"
#include "app/toasts.h"
#include "backend/commands/relationships.h"
#include "backend/commands/servers.h"
#include "backend/link.h"
#include "store/channel_tree.h"
#include "store/channels.h"

namespace app {
namespace {

struct Awaited {
  Snowflake channel;
  std::optional<Snowflake> user;  // none: it is for the offer
};

struct Invites {
  std::vector<Awaited> awaited;
  std::optional<OfferedInvite> offer;
};

void send_link(App& app, Snowflake user, const std::string& link) {
  const discord::model::Channel* conversation = store::direct_message_with(app.store(), user);
  send_command(app.link(),
               commands::SendInvite{.user = user,
                                    .channel = conversation ? std::optional(conversation->id) : std::nullopt,
                                    .content = link,
                                    .nonce = to_string(make_nonce())});
}

}

void invite_user(App& app, Snowflake guild, Snowflake user) {
  const auto channel = store::first_text_channel(app.store(), guild);
  if (!channel) return;
  app.state<Invites>().awaited.push_back({*channel, user});
  send_command(app.link(), commands::CreateInvite{.channel = *channel});
}

void offer_invite(App& app, Snowflake channel, const LinkSettings& settings) {
  auto& invites = app.state<Invites>();
  invites.offer = {.channel = channel, .settings = settings};
  invites.awaited.push_back({channel, {}});
  send_command(app.link(), commands::CreateInvite{channel, settings.max_age, settings.max_uses, settings.temporary});
}

const OfferedInvite* offered_invite(App& app) {
  const auto& offer = app.state<Invites>().offer;
  return offer ? &*offer : nullptr;
}

void send_offered_invite(App& app, Snowflake user) {
  auto& offer = app.state<Invites>().offer;
  if (!offer || offer->link.empty()) return;
  offer->sent[user] = InviteSendStatus::Sending;
  send_link(app, user, offer->link);
}

void end_invite_offer(App& app) {
  app.state<Invites>().offer.reset();
}

void invite_created(App& app, const events::InviteCreated& event) {
  auto& [awaited, offer] = app.state<Invites>();
  const auto found = std::ranges::find(awaited, event.channel, &Awaited::channel);
  const auto user = found == awaited.end() ? std::nullopt : found->user;
  if (found != awaited.end()) awaited.erase(found);

  if (!user && offer && offer->channel == event.channel) {
    // A link that was asked for with earlier settings isn't the one that the dialog describes.
    const auto is_newer = [&](const Awaited& one) { return one.channel == event.channel && !one.user; };
    if (std::ranges::any_of(awaited, is_newer)) return;
    offer->link = event.link.value_or("");
    offer->failed = !event.link;
  }
  if (!event.link) {
    toast_error(app,
                i18n::translate_format("Couldn't create an invite: {error}", {{"error", event.link.error().text}}));
  } else if (user) {
    send_link(app, *user, *event.link);
    toast(app, "Invite sent.");
  }
}

void invite_sent(App& app, const events::InviteSent& event) {
  if (auto& offer = app.state<Invites>().offer; offer && offer->sent.contains(event.user))
    offer->sent[event.user] = event.error ? InviteSendStatus::Failed : InviteSendStatus::Sent;
  if (event.error) toast_error(app, i18n::translate_format("Couldn't send the invite: {e}", {{"e", *event.error}}));
}

}
