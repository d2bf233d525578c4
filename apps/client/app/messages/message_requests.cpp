#include "app/messages/message_requests.h"

#include "app/messages/removal.h"
#include "app/navigation.h"
#include "backend/commands/relationships.h"
#include "backend/link.h"
#include "store/channels.h"

namespace app {

void answer_message_request(App& app, Snowflake channel, bool accept) {
  send_command(app.link(), commands::AnswerMessageRequest{channel, accept});
  if (!accept) {
    const bool was_open = place(app).channel == channel;
    remove_channel(app, channel);
    if (was_open) open_home_page(app, HomePage::MessageRequests);
    return;
  }
  store::accept_message_request(app.store(), channel);
  open_channel(app, channel);
}

}
