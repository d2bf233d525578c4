#include "app/message_requests.h"

#include "app/navigation.h"
#include "backend/commands/relationships.h"
#include "backend/link.h"
#include "store/channels.h"

namespace app {

void answer_message_request(App& app, Snowflake channel, bool accept) {
  send_command(app.link(), commands::AnswerMessageRequest{channel, accept});
  if (accept) {
    store::accept_message_request(app.store(), channel);
    open_channel(app, channel);
    return;
  }
  const bool was_open = place(app).channel == channel;
  forget_channel(app, channel);
  store::remove_channel(app.store(), channel);
  if (was_open) open_home_page(app, HomePage::Friends);
}

}
