#include "app/messages/message_requests.h"

#include "app/awaited_channels.h"
#include "app/changes.h"
#include "app/messages/removal.h"
#include "app/navigation.h"
#include "discord/routes/channels.h"
#include "store/channels.h"

namespace app {
namespace {

struct MessageRequest {
  enum State : uint8_t { Asked, Accepted, Declined } state{};
  store::Channel channel;
};

MessageRequest put(App& app, MessageRequest request, AsOf as_of) {
  using enum MessageRequest::State;
  MessageRequest before{Declined, request.channel};
  if (const store::Channel* known = store::channel(app.store(), request.channel.id))
    before = {known->is_message_request ? Asked : Accepted, *known};
  if (request.state == Declined)
    remove_channel(app, request.channel.id, as_of);
  else
    store::put_message_request(app.store(), std::move(request.channel), request.state == Asked, as_of);
  return before;
}

}

void answer_message_request(App& app, Snowflake channel, bool accept) {
  const store::Channel* known = store::channel(app.store(), channel);
  if (!known) return;
  const MessageRequest answered{accept ? MessageRequest::Accepted : MessageRequest::Declined, *known};
  const bool was_open = place(app).channel == channel;
  auto call = routes::answer_message_request(channel, accept);
  call.record = conversation_record(*known);
  change(app, call, answered, put, "Couldn't answer the message request: {e}");
  if (accept)
    open_channel(app, channel);
  else if (was_open)
    open_home_page(app, HomePage::MessageRequests);
}

}
