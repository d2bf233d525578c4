#include "app/people/invites.h"

#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "backend/commands/relationships.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "base/json/value.h"
#include "discord/api/server.h"
#include "store/channel_tree.h"
#include "store/channels.h"

namespace app {
namespace {

struct Invites {
  std::optional<OfferedInvite> offer;
  uint32_t offers = 0;
};

std::string link_to(std::string_view code) {
  return fmt::format("{}/invite/{}", discord::server::base_url(), code);
}

// `created` gets its link; empty: a toast has said why there is none.
void create_invite(App& app, Snowflake channel, const LinkSettings& settings,
                   std::function<void(App&, const std::string& link)> created) {
  request(app, routes::create_invite(channel, settings),
          [created = std::move(created)](App& app, const ApiResult<json::Value>& invite) {
            const std::string_view code = invite ? (*invite)["code"].text() : "";
            const ApiError none({"Discord didn't return an invite code"});
            if (code.empty()) toast_failure(app, "Couldn't create an invite: {error}", invite ? none : invite.error());
            created(app, code.empty() ? "" : link_to(code));
          });
}

void send_link(App& app, Snowflake user, const std::string& link) {
  const discord::model::Channel* conversation = store::direct_message_with(app.store(), user);
  const std::string nonce = to_string(make_nonce());
  if (conversation) await_own_message(app, conversation->id, nonce);  // so that a question of theirs there stays unread
  send_command(app.link(),
               commands::SendInvite{.user = user,
                                    .channel = conversation ? std::optional(conversation->id) : std::nullopt,
                                    .content = link,
                                    .nonce = nonce,
                                    .author = app.store()->me->id,
                                    .errand = app.link().errand()});
}

}

void invite_user(App& app, Snowflake guild, Snowflake user) {
  const auto channel = store::first_text_channel(app.store(), guild);
  if (!channel) return;
  constexpr uint32_t WEEK = 7 * 24 * 3600;
  const auto created = [user, errand = app.link().errand()](App& app, const std::string& link) {
    if (link.empty()) return;
    send_link(app, user, link);
    toast(app, "Invite sent.");
  };
  create_invite(app, *channel, {.max_age = WEEK}, created);
}

void offer_invite(App& app, Snowflake channel, const LinkSettings& settings) {
  app.state<Invites>().offer = {.channel = channel, .settings = settings};
  create_invite(app, channel, settings, [number = ++app.state<Invites>().offers](App& app, const std::string& link) {
    auto& [offer, offers] = app.state<Invites>();
    if (!offer || offers != number) return;  // one with other settings has been asked for since
    offer->link = link;
    if (link.empty()) offer->problem = "Couldn't create an invite";
  });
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

void invite_sent(App& app, const events::InviteSent& event) {
  if (auto& offer = app.state<Invites>().offer; offer && offer->sent.contains(event.user))
    offer->sent[event.user] = event.error ? InviteSendStatus::Failed : InviteSendStatus::Sent;
  if (event.error) toast_error(app, i18n::translate_format("Couldn't send the invite: {e}", {{"e", *event.error}}));
}

void invite_deleted(App& app, json::Reader& reader) {
  const json::Value invite = reader.value();
  auto& offer = app.state<Invites>().offer;
  if (!offer || offer->link != link_to(invite["code"].text())) return;
  offer->link.clear();
  offer->problem = "The invite is invalid or has expired.";
}

}
