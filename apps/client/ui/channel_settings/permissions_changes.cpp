/*
 * Changes a channel's permission overwrites on the server, and in the store once the server has
 * agreed. Saving, adding, removing and making private all end in the first `change`, which works
 * out what the new list would do to the user, protects their view of the channel, lets
 * check_rights ask if needed, and sends. If the user is asked, an `again` action restarts the
 * operation from the top, so that it works with the state of that moment. Syncing takes its own
 * path: it loads the category, then copies its overwrites. The last functions tell from the
 * requests under way what is still being changed.
 */
#include "ui/channel_settings/permissions_changes.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <vector>

#include "base/json/reader.h"
#include "base/json/value.h"
#include "discord/routes/channel_settings.h"
#include "discord/routes/channels.h"
#include "store/channels.h"
#include "store/permissions_change.h"
#include "ui/channel_settings/window.h"
#include "ui/server/rights_guard.h"
#include "ui/server_settings/permission_catalogue.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/requests.h"

namespace ui::channel_settings {
namespace {

using settings_frame::target;
using Overwrites = std::vector<PermissionOverwrite>;

// One overwrite as the user saw it, and as it should become.
struct Edit {
  PermissionOverwrite before, edited;
};

// `before` is made to differ, so that the change is sent even if our copy of the overwrite has it already: the server's
// may not.
Edit let_see(const PermissionOverwrite& overwrite, bool is_allowed, bool is_denied) {
  const auto with_view = [&](bool allow, bool deny) {
    PermissionOverwrite changed = overwrite;
    server_settings::set_permission(changed.allow, VIEW_CHANNEL, allow);
    server_settings::set_permission(changed.deny, VIEW_CHANNEL, deny);
    return changed;
  };
  // The deny bit differs between the two in every case. Making a channel private goes from neither
  // bit to deny, making it public goes from deny to neither, and giving the user sight goes from
  // deny to allow.
  return {with_view(false, !is_denied), with_view(is_allowed, is_denied)};
}

// Takes the list by value, so the channel's own list in the store isn't touched.
Overwrites without(Overwrites overwrites, Snowflake holder) {
  std::erase_if(overwrites, [&](const PermissionOverwrite& each) { return each.id == holder; });
  return overwrites;
}

Overwrites with(Overwrites overwrites, const PermissionOverwrite& changed) {
  // Removing the old entry first keeps it to one overwrite per holder. The changed one moves to
  // the end.
  overwrites = without(std::move(overwrites), changed.id);
  overwrites.push_back(changed);
  return overwrites;
}

void store_edit(App& app, const Edit& edit, AsOf as_of) {
  const Channel* channel = shown_channel(app);
  if (!channel) return;
  // Read when the answer arrives, not when the request was sent, so a change to other permissions
  // that came in between can be merged instead of overwritten.
  const PermissionOverwrite now = overwrite_for(*channel, edit.edited.id);
  store::set_overwrite(app.store(), channel->id, routes::merged_overwrite(edit.before, edit.edited, now), as_of);
}

// `saved` stores what `route` has changed. If the change would hide the channel from the user, they first get an
// overwrite of their own. If the user has to be asked, `again` starts over once they agree.
void change(App& app, Overwrites after, Snowflake holder, const char* failure, app::Action again,
            const std::function<routes::Route<>(routes::CheckedRights)>& route, std::function<void(App&, AsOf)> saved) {
  const store::Store& store = app.store();
  // Not checked for null: both callers return early if no channel is shown.
  const Channel& channel = *shown_channel(app);
  // A function, because `after` may change below: the first call finds out whether the user would
  // lose sight, the second has to include their own new overwrite, or they would be asked about a
  // loss that won't happen.
  const auto effect = [&] { return store::change_of_overwrites(store, channel, after, holder); };
  std::optional<Edit> own;
  // If the change is to the user's own overwrite, it isn't countered with another one; the loss is
  // then left to check_rights.
  if (const Snowflake me = store->me->id; holder != me && effect().lost.has(VIEW_CHANNEL)) {
    PermissionOverwrite mine = overwrite_for(channel, me);
    // If the user had no overwrite, overwrite_for returned a blank one with only the id, which
    // doesn't say that it is for a member.
    mine.for_member = true;
    own = let_see(mine, true, false);
    after = with(std::move(after), own->edited);
  }
  const auto checked = server::check_rights(app, effect(), std::move(again));
  // Nothing has been sent or stored yet, so stopping here leaves no trace.
  if (!checked) return;
  routes::Route<> call = route(*checked);
  // The user's own overwrite goes ahead of the actual change, so there is no moment in which the
  // channel is hidden from them.
  if (own)
    call.first = std::make_shared<routes::Call>(routes::set_overwrite(channel.id, own->before, own->edited, *checked));
  settings_frame::send(app, call, failure, [own, saved = std::move(saved)](App& app, AsOf as_of) {
    if (own) store_edit(app, *own, as_of);
    saved(app, as_of);
  });
}

void remove(App& app, Snowflake holder, const char* failure, app::Action again, app::Action then = {}) {
  const Channel* channel = shown_channel(app);
  // A second removal while the first is under way is ignored.
  if (!channel || is_removing_overwrite(app, holder)) return;
  change(
      app, without(channel->permission_overwrites, holder), holder, failure, std::move(again),
      [&](routes::CheckedRights checked) { return routes::remove_overwrite(channel->id, holder, checked); },
      [=](App& app, AsOf as_of) {
        store::remove_overwrite(app.store(), target(app), holder, as_of);
        if (then) then(app);
      });
}

// An overwrite for @everyone that neither allows nor denies anything would keep the channel from following its
// category.
bool is_needless(App& app, const Channel& channel, const PermissionOverwrite& entry) {
  // Only @everyone has the server's id. An empty overwrite for another role or a member is kept,
  // since that is how one starts after being added.
  if (entry.id != channel.guild_id || entry.allow != Permissions{} || entry.deny != Permissions{}) return false;
  if (is_changing_overwrite(app, entry.id)) return false;  // what is on its way stays
  const Channel* category = channel.parent_id ? store::channel(app.store(), *channel.parent_id) : nullptr;
  // If the category has an overwrite for @everyone, ours has to stay: removing it would itself
  // make the two lists differ.
  return !category || !std::ranges::count(category->permission_overwrites, entry.id, &PermissionOverwrite::id);
}

void change(App& app, const Edit& edit, const char* failure, app::Action again, app::Action then = {}) {
  const Channel* channel = shown_channel(app);
  if (!channel) return;
  // An edit that clears the last bit of @everyone becomes a removal, with the same question,
  // failure text and follow-up.
  if (is_needless(app, *channel, edit.edited))
    return remove(app, edit.edited.id, failure, std::move(again), std::move(then));
  change(
      app, with(channel->permission_overwrites, edit.edited), edit.edited.id, failure, std::move(again),
      [&](routes::CheckedRights checked) {
        return routes::set_overwrite(channel->id, edit.before, edit.edited, checked);
      },
      [=](App& app, AsOf as_of) {
        store_edit(app, edit, as_of);
        if (then) then(app);
      });
}

constexpr char SYNC_FAILURE[] = "Couldn't sync the permissions: {e}";

void copy_overwrites(App& app, Snowflake id, Snowflake category_id) {
  // Both are looked up by id, since this runs later than the request and either may be gone by
  // then.
  const Channel* channel = store::channel(app.store(), id);
  const Channel* category = store::channel(app.store(), category_id);
  if (!channel || !category) return;
  const auto effect = store::change_of_overwrites(app.store(), *channel, category->permission_overwrites);
  // Starts over with loading the category, so after the user has agreed, its overwrites are fresh
  // again.
  const auto again = [=](App& app) { sync_with_category(app, id); };
  if (const auto checked = server::check_rights(app, effect, again))
    settings_frame::send(app, routes::sync_overwrites(id, *category, *checked), SYNC_FAILURE, take_channel);
}

}

PermissionOverwrite overwrite_for(const Channel& channel, Snowflake holder) {
  const auto found = std::ranges::find(channel.permission_overwrites, holder, &PermissionOverwrite::id);
  return found == channel.permission_overwrites.end() ? PermissionOverwrite{.id = holder} : *found;
}

void save_overwrite(App& app, const PermissionOverwrite& before, const PermissionOverwrite& edited) {
  // Agreeing to the question saves the draft again, rather than these two values, so edits made
  // since are included.
  change(app, {before, edited}, "Couldn't save the permissions: {e}", settings_frame::save_draft);
}

void add_overwrite(App& app, const PermissionOverwrite& empty, app::Action added) {
  const auto again = [=](App& app) { add_overwrite(app, empty, added); };
  // Before and after are the same, as no permission changes; the request is there to create the
  // entry. `added` runs once it is in the store.
  change(app, {empty, empty}, "Couldn't add the role or member: {e}", again, added);
}

void remove_overwrite(App& app, Snowflake holder) {
  const auto again = [=](App& app) { remove_overwrite(app, holder); };
  remove(app, holder, "Couldn't remove the permission overwrite: {e}", again);
}

void set_private(App& app, bool is_private) {
  const Channel* channel = shown_channel(app);
  if (!channel) return;
  // The server's id stands for @everyone. Public means that neither bit is set, not that viewing
  // is allowed; if no other bits are left either, the edit can turn into a removal through
  // is_needless.
  change(app, let_see(overwrite_for(*channel, *channel->guild_id), false, is_private),
         "Couldn't change who can see the channel: {e}", [=](App& app) { set_private(app, is_private); });
}

// The category is loaded first: with an outdated copy, the channel could become visible to others without a question.
// The question also shows if the settings have closed meanwhile.
void sync_with_category(App& app, Snowflake id) {
  const Channel* channel = store::channel(app.store(), id);
  if (!channel || !channel->parent_id) return;
  // Keeps ids instead of pointers, because the answer comes after this function has returned. The
  // category is put into the store before the copying is queued, so that copy_overwrites compares
  // with the newest list.
  const auto told = [id, category = *channel->parent_id](App& app, const json::Value& newest, AsOf as_of) {
    json::Reader reader = json::lenient(newest);
    store::apply_channel_update(app.store(), reader, as_of);
    app.later([=](App& app) { copy_overwrites(app, id, category); });
  };
  settings_frame::send(app, routes::channel(*channel->parent_id), SYNC_FAILURE,
                       app::FormAnswer{told, settings_frame::rest_is_lost(SYNC_FAILURE)});
}

bool is_changing_overwrite(App& app, Snowflake holder) {
  return settings_frame::is_sending(app, routes::any_set_overwrite(target(app), holder));
}

bool is_removing_overwrite(App& app, Snowflake holder) {
  routes::Call removal = routes::any_set_overwrite(target(app), holder);
  // Setting and removing an overwrite share a path, so the method is what tells them apart.
  removal.method = discord::http::Method::Delete;
  return settings_frame::is_sending(app, removal);
}

bool is_syncing(App& app) {
  const Channel* channel = shown_channel(app);
  // Syncing takes two requests in turn, so loading the category counts as well as the sync itself.
  const bool is_asking =
      channel && channel->parent_id && settings_frame::is_sending(app, routes::channel(*channel->parent_id));
  return is_asking || settings_frame::is_sending(app, routes::any_sync(target(app)));
}

}
