#include "app/messages/removal.h"

#include "app/desktop/notifications.h"
#include "app/messages/drafts.h"
#include "app/messages/history.h"
#include "app/messages/message_copies.h"
#include "app/navigation.h"
#include "app/people/member_list_subscription.h"
#include "app/settings/plugins.h"
#include "app/wishes/calls.h"
#include "app/wishes/composer.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/read_states.h"

namespace app {

using store::AsOf;

void remove_message(App& app, Snowflake channel, Snowflake message) {
  end_deletion(app, message);
  remove_copies(app, message);
  withdraw_notification(app, message);
  if (!store::drop_mention(app.store(), channel, message, AsOf::now())) load_for_badge(app, channel);
  store::Message* gone = store::edit_message(app.store(), channel, message, AsOf::now());
  if (!gone)
    return store::remove_message(app.store(), channel, message, AsOf::now());  // it may be in a page on its way
  rescue_edit(app, *gone);
  // A plug-in may keep a deleted message, but not a copy that was never sent.
  if (gone->failed || !run_message_delete_hooks(plugin_host(app), *gone))
    store::remove_message(app.store(), channel, message, AsOf::now());
}

void remove_channel(App& app, Snowflake channel, AsOf as_of) {
  store::remove_channel(app.store(), channel, as_of);
  if (store::channel(app.store(), channel)) return;  // it has come back since
  if (const auto draft = own_drafts(app).find(channel); draft != own_drafts(app).end()) draft->second.is_deleted = true;
  forget_channel(app, channel);
  forget_member_list(app, channel);
  app.later(wishes::LeaveCall{channel});
  app.later(wishes::DropUploads{channel});
  leave_gone_place(app);
}

}
