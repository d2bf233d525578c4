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
  Snowflake channel, user;
};

struct AwaitedInvites {
  std::vector<Awaited> list;
};

}

void invite_user(App& app, Snowflake guild, Snowflake user) {
  const auto channel = store::first_text_channel(app.store(), guild);
  if (!channel) return;
  app.state<AwaitedInvites>().list.push_back({*channel, user});
  send_command(app.link(), commands::CreateInvite{.channel = *channel});
}

void invite_created(App& app, const events::InviteCreated& event) {
  auto& awaited = app.state<AwaitedInvites>().list;
  const auto found = std::ranges::find(awaited, event.channel, &Awaited::channel);
  const bool is_awaited = found != awaited.end();
  const Snowflake user = is_awaited ? found->user : Snowflake{};
  if (is_awaited) awaited.erase(found);
  if (!event.link)
    return toast_error(
        app, i18n::translate_format("Couldn't create an invite: {error}", {{"error", event.link.error().text}}));
  if (!is_awaited) return;
  const discord::model::Channel* conversation = store::direct_message_with(app.store(), user);
  send_command(app.link(),
               commands::SendInvite{.user = user,
                                    .channel = conversation ? std::optional(conversation->id) : std::nullopt,
                                    .content = *event.link,
                                    .nonce = to_string(make_nonce())});
  toast(app, "Invite sent.");
}

}
