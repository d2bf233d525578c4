/*
 * Moves a channel or category beside another one and lists a server's categories in order.
 * reorder_channel works out the new parent and the order of the siblings, then sends them as a
 * ChannelMove, with `put` as the function that applies the move to the store. When a channel has
 * changed its category and the request succeeded, the user may be told that it is still public.
 */
#include "ui/sidebar/channel_order.h"

#include <algorithm>
#include <utility>
#include <variant>

#include "app/changes.h"
#include "app/toasts.h"
#include "discord/routes/channels.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "store/permissions_change.h"
#include "ui/server/server_dialogs.h"
#include "ui/widgets/names.h"

namespace ui::sidebar {
namespace {

bool is_category(const Channel& channel) {
  return channel.type == ChannelType::Category;
}

std::vector<Snowflake> in_order(const store::Store& store, Snowflake guild, FunctionRef<bool(const Channel&)> wanted) {
  std::vector<Snowflake> found;
  const auto all = store->guild_channels.find(guild);
  if (all == store->guild_channels.end()) return found;
  for (const Snowflake id : all->second)
    if (const Channel* channel = store::channel(store, id); channel && wanted(*channel)) found.push_back(id);
  // Equal positions are ordered by id, so the result doesn't depend on the order in the store. The
  // lookup needs no null check, because only channels that were found got into the list.
  std::ranges::sort(found, {}, [&](Snowflake id) { return std::pair(store::channel(store, id)->position, id); });
  return found;
}

// Text and voice channels are numbered separately, and the voice channels come below.
std::vector<Snowflake> new_order(const store::Store& store, const Channel& moved, const Channel& target,
                                 std::optional<Snowflake> parent, bool after) {
  auto order = in_order(store, *moved.guild_id, [&](const Channel& other) {
    if (other.id == moved.id || is_thread(other.type) || is_category(other) != is_category(moved)) return false;
    return other.parent_id == parent && is_voice(other.type) == is_voice(moved.type);
  });
  // The moved channel was left out above, so positions count without it: moving A after C in A, B,
  // C searches B, C and gives B, C, A.
  auto at = std::ranges::find(order, target.id);
  if (at != order.end())
    at += after;
  else if (target.id == parent || is_voice(moved.type))
    at = order.begin();
  order.insert(at, moved.id);
  return order;
}

std::vector<store::ChannelPlace> places_after(const store::Store& store, const routes::ChannelMove& move) {
  std::vector<std::pair<int64_t, Snowflake>> others;
  for (const Snowflake id : move.siblings)
    if (const Channel* other = store::channel(store, id);
        other && id != move.channel && other->parent_id == move.parent)
      others.emplace_back(other->position, id);
  std::vector<store::ChannelPlace> places;
  for (const Snowflake id : routes::order_after(move, std::move(others)))
    places.push_back({id, int32_t(places.size()), move.parent});
  return places;
}

// A move, or the places that channels had before.
using Order = std::variant<routes::ChannelMove, std::vector<store::ChannelPlace>>;

// Takes both forms of Order: a move is first turned into places, using the store as it is now,
// while places are used directly. The result is again an Order, so the earlier places can be put
// back with this same function.
Order put(App& app, Order order, AsOf as_of) {
  if (const auto* move = std::get_if<routes::ChannelMove>(&order)) order = places_after(app.store(), *move);
  return store::place_channels(app.store(), std::get<std::vector<store::ChannelPlace>>(order), as_of);
}

constexpr char FAILURE[] = "Couldn't move the channel: {e}";

// A moved channel keeps its permissions, even in a private category, so the user is told if everyone can still see it.
void tell_if_still_public(App& app, Snowflake id) {
  const Channel* moved = store::channel(app.store(), id);
  const Channel* category = moved && moved->parent_id ? store::channel(app.store(), *moved->parent_id) : nullptr;
  if (!category) return;
  const auto hidden_from =
      store::change_of_overwrites(app.store(), *moved, category->permission_overwrites).hidden_from;
  // The role for everyone has the same id as the guild. If taking over the category's overwrites
  // wouldn't hide the channel from that role, there is nothing to tell.
  if (std::ranges::count(hidden_from, *moved->guild_id) == 0) return;
  const char* text =
      store::is_granted(app.store(), id, discord::model::MANAGE_ROLES)
          ? "Everyone can still see {channel}. To change that, open its permissions and click \"Sync Now\"."
          : "Everyone can still see {channel}. Only members with \"Manage Roles\" can change that.";
  app::toast(app, i18n::translate_format(text, {{"channel", server::name_in_question(*moved)}}));
}

}

std::vector<Snowflake> server_categories(const store::Store& store, Snowflake guild) {
  return in_order(store, guild, is_category);
}

void reorder_channel(App& app, Snowflake moved_id, Snowflake target_id, bool after) {
  const Channel *moved = store::channel(app.store(), moved_id), *target = store::channel(app.store(), target_id);
  if (!moved || !target || !moved->guild_id || moved->guild_id != target->guild_id) return;
  std::optional<Snowflake> parent;
  // Dropping on a category means going into it; dropping on a channel means joining that channel's
  // category, or leaving all categories if it has none. A moved category never has a parent.
  if (!is_category(*moved)) parent = is_category(*target) ? target->id : target->parent_id;
  const std::vector<Snowflake> order = new_order(app.store(), *moved, *target, parent, after);

  // The comparison is made now, while the store still has the old parent. Once the move has been
  // applied, it would find no difference.
  const auto answered = [=, changes_category = parent != moved->parent_id](App& app, const auto& answer) {
    if (!app::failed(app, answer, FAILURE) && changes_category) tell_if_still_public(app, moved_id);
  };
  const routes::ChannelMove move{moved_id, is_category(*moved), parent, order};
  app::send_change(app, routes::move_channel(*moved->guild_id, move), app::showing<Order>(move, put),
                   {answered, app::toast_for(FAILURE, nullptr).afterwards});
}

}
