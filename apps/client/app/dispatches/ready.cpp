#include "app/dispatches/ready.h"

#include "app/account/account_switch.h"
#include "app/account/own_status.h"
#include "app/account/session.h"
#include "app/awaited_channels.h"
#include "app/changes.h"
#include "app/events/session_events.h"
#include "app/memory_trims.h"
#include "app/messages/read_marks.h"
#include "app/navigation.h"
#include "app/people/member_list_subscription.h"
#include "app/people/profiles.h"
#include "app/people/shared_activities.h"
#include "app/process_clock.h"
#include "app/remembered_place.h"
#include "app/settings/account_document.h"
#include "app/settings/expression_settings.h"
#include "app/sounds.h"
#include "app/wishes/calls.h"
#include "backend/commands/session.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "store/apply_ready.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/kept_posts.h"
#include "store/users.h"

namespace app {

using store::AsOf;

namespace {

std::optional<std::string> given(const std::string& text) {
  return text.empty() ? std::nullopt : std::optional(text);
}

// Rich Presence tells programs on this machine who I am.
void share_own_user(App& app) {
  if (!app.store()->me) return;
  const discord::model::User& me = *app.store()->me;
  send_command(app.link(), commands::SetRpcUser{json::object({{"id", me.id},
                                                              {"username", me.username},
                                                              {"discriminator", "0"},
                                                              {"global_name", given(me.global_name)},
                                                              {"avatar", given(me.avatar)},
                                                              {"bot", false},
                                                              {"flags", 0},
                                                              {"premium_type", me.premium_type.value_or(0)}})});
}

}

void ready_read(App& app, backend::events::Ready&& ready) {
  // No frame may run between the next line and take_ready: it would take the old data for complete.
  connection_changed(app, discord::gateway::Connected{});
  log::info("talverno::app", "gateway: READY received ({} ms after start), loading account data", millis_since_start());
  const auto thread = thread_on_show(app);
  const auto parent = thread ? thread->parent_id : place(app).channel;
  std::vector<store::KeptPost> posts = store::posts_of(app.store(), parent.value_or(Snowflake{}));
  const auto read_before = open_channel_read_to(app);
  replace_account(app, [&] { store::take_ready(app.store(), *ready.account, AsOf::now()); });
  read_states_arrived(app, read_before);
  if (thread) reopen_thread(app, *thread);
  store::put_back_posts(app.store(), std::move(posts));
  const store::Store& store = app.store();
  log::info("talverno::app", "gateway: loaded {} servers, {} channels, {} relationships", store->guilds.size(),
            store->channels.size(), store->relationships.size());
  share_own_user(app);
  share_activities_anew(app);

  save_account(app);
  tell_status_anew(app);
  renew_account_document(app);
  refresh_expression_settings(app);
  if (store->me && !app.state<Session>().demo) load_profile(app, store->me->id);
  prefetch_cues(app);
  wishes::CarryCallOverReady{}(app);
  trim_memory_after(app, std::chrono::milliseconds(300));
  trim_memory_after(app, std::chrono::milliseconds(1500));  // for what comes late

  go_on_to_last_place(app);
  const Place& open = place(app);
  if (!open.channel && !open.guild && !open.home) return open_first_place(app);
  leave_gone_place(app);
  if (!open.channel) return;
  subscribe_member_list(app, *open.channel);
  if (!app.state<UnreadMarker>().read_to) show_unread_marker(app, *open.channel);
}

void own_user_changed(App& app, json::Reader& data, AsOf as_of) {
  store::apply_user_update(app.store(), data, as_of);
  if (app.store()->me) profile_changed(app, app.store()->me->id);
  share_own_user(app);
  save_account(app);
}

}
