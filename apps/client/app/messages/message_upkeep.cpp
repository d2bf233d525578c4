#include "app/messages/message_upkeep.h"

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/people/member_list_subscription.h"
#include "app/settings/plugins.h"
#include "app/wishes/calls.h"
#include "app/wishes/composer.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/messages.h"

namespace app {
namespace {

using discord::model::ChannelType;

bool can_be_opened(const store::Channel* channel) {
  return channel && channel->type != ChannelType::Category;
}

void leave_removed_channel(App& app, std::optional<Snowflake> parent) {
  if (parent && can_be_opened(store::channel(app.store(), *parent))) return open_channel(app, parent);
  if (const auto guild = place(app).guild) return open_channel(app, store::first_text_channel(app.store(), guild));
  open_channel(app, {});
  open_home_page(app, HomePage::Friends);
}

}

void remove_message(App& app, Snowflake channel, Snowflake message) {
  store::Message* gone = store::edit_message(app.store(), channel, message);
  if (!gone) return store::remove_message(app.store(), channel, message);  // it may be in a page on its way
  // A copy that was never sent is nobody's to keep.
  if (gone->failed || !run_message_delete_hooks(plugin_host(app), *gone))
    store::remove_message(app.store(), channel, message);
  if (auto& edit = app.state<MessageEdit>(); edit.message == message) edit = {};
}

void remove_channel(App& app, Snowflake channel, std::optional<Snowflake> parent) {
  const store::Channel* record = store::channel(app.store(), channel);
  const bool was_thread = !record || is_thread(record->type);
  store::remove_channel(app.store(), channel);
  forget_channel(app, channel);
  forget_draft(app, channel);
  forget_member_list(app, channel);
  app.later(wishes::LeaveCall{channel});
  app.later(wishes::DropUploads{channel});
  if (place(app).channel == channel) leave_removed_channel(app, was_thread ? parent : std::nullopt);
}

}
