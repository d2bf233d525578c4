#include "app/messages/message_requests.h"

#include "app/changes.h"
#include "app/messages/removal.h"
#include "app/navigation.h"
#include "discord/routes/channels.h"
#include "store/channels.h"

namespace app {

void answer_message_request(App& app, Snowflake channel, bool accept) {
  const store::Channel* known = store::channel(app.store(), channel);
  if (!known) return;
  const auto ask_again = [request = *known](App& app, AsOf as_of) {
    store::remove_channel(app.store(), request.id, as_of);
    store::put_back_channel(app.store(), request, as_of);
  };
  const auto show = [=](App& app, AsOf as_of) {
    accept ? store::accept_message_request(app.store(), channel, as_of) : remove_channel(app, channel, as_of);
  };
  const bool was_open = place(app).channel == channel;
  change(app, routes::answer_message_request(channel, accept), show, ask_again,
         "Couldn't answer the message request: {e}");
  if (accept)
    open_channel(app, channel);
  else if (was_open)
    open_home_page(app, HomePage::MessageRequests);
}

}
