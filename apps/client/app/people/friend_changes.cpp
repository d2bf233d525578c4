#include "app/people/friend_changes.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "app/changes.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "backend/commands/relationships.h"
#include "backend/link.h"
#include "base/text/characters.h"
#include "discord/routes/relationships.h"
#include "store/names.h"
#include "store/relationships.h"
#include "store/users.h"
#include "text/format/service_labels.h"
#include "text/i18n.h"
#include "toolkit/groups.h"

namespace app {
namespace {

struct UnderWay {
  std::unordered_map<Snowflake, bool> users;  // true: asked or accepted; false: the end of it
  std::unordered_set<std::string> names;      // asked by username
};

struct Ignored {
  Snowflake user;
  bool is_ignored = false;
};

Ignored put(App& app, Ignored ignored, AsOf as_of) {
  const store::Relationship* known = store::relationship(app.store(), ignored.user);
  const bool before = known && known->user_ignored;
  store::set_user_ignored(app.store(), ignored.user, ignored.is_ignored, as_of);
  return {ignored.user, before};
}

struct Blocking {
  Snowflake user;
  store::RelationshipType type;
};

Blocking put_blocking(App& app, Blocking wanted, AsOf as_of) {
  const store::RelationshipType before = store::relationship_type(app.store(), wanted.user);
  store::set_relationship_type(app.store(), wanted.user, wanted.type, as_of);
  return {wanted.user, before};
}

bool is_asked(const store::Relationship& known) {
  return known.type == store::RelationshipType::Friend || known.type == store::RelationshipType::Outgoing;
}

// Whether the gateway has reported the change by now, whatever became of the answer.
bool has_happened(App& app, const events::FriendChangeDone& change) {
  const store::Relationship* known = store::relationship(app.store(), change.user);
  if (change.adds) return known && is_asked(*known);
  return !known || !(is_asked(*known) || known->type == store::RelationshipType::Incoming);
}

}

void change_friendship(App& app, Snowflake user, bool add, const char* where) {
  constexpr size_t MANY = 3;
  auto& users = app.state<UnderWay>().users;
  if (!users.emplace(user, add).second) return;
  if (users.size() == MANY) toast(app, "Sending friend requests one at a time, so Discord doesn't flag your account.");
  send_command(app.link(), commands::UpdateFriend{user, add, where});
}

bool is_changing_friendship(App& app, Snowflake user) {
  return app.state<UnderWay>().users.contains(user);
}

bool is_ending_friendship(App& app, Snowflake user) {
  const auto& users = app.state<UnderWay>().users;
  const auto change = users.find(user);
  return change != users.end() && !change->second;
}

void friend_change_done(App& app, const events::FriendChangeDone& event) {
  app.state<UnderWay>().users.erase(event.user);
  if (event.unanswered && !has_happened(app, event)) toast_error(app, *event.unanswered);
  const store::RelationshipType known = store::relationship_type(app.store(), event.user);
  const bool was_asked = known == store::RelationshipType::Incoming || known == store::RelationshipType::Friend;
  if (event.is_granted && event.adds && was_asked)  // said aloud, since the request only leaves the list
    toolkit::speak(app.ctx(), i18n::translate_format("You accepted {name}’s friend request.",
                                                     {{"name", store::user_display_name(app.store(), event.user)}}));
}

void request_friend(App& app, const std::string& name) {
  const bool is_new = app.state<UnderWay>().names.insert(name).second;
  if (is_new) send_command(app.link(), commands::SendFriendRequestByName{name});
}

bool is_requesting_friend(App& app, const std::string& name) {
  return app.state<UnderWay>().names.contains(name);
}

bool has_arrived(App& app, const events::FriendRequestSent& request) {
  const std::string username = text::lower(request.name.substr(0, request.name.find('#')));
  return !request.error || std::ranges::any_of(app.store()->relationships, [&](const auto& known) {
    const store::User* user = store::user(app.store(), known.first);
    return user && user->username == username && is_asked(known.second);
  });
}

void friend_request_sent(App& app, const events::FriendRequestSent& event) {
  app.state<UnderWay>().names.erase(event.name);
  if (event.error && event.error->text.empty()) return;
  if (!has_arrived(app, event))
    return toast_error(app, i18n::translate_format("Hm, didn't work: {e}", {{"e", format::cause(event.error->text)}}));
  toast(app, i18n::translate_format("Success! Your friend request to {name} was sent.", {{"name", event.name}}));
}

// Blocking and unblocking replace a change that waits for its turn.
void block_user(App& app, Snowflake user) {
  app.state<UnderWay>().users.erase(user);
  change(app, routes::block(user), Blocking{user, store::RelationshipType::Blocked}, put_blocking,
         "Couldn't block them: {e}");
}

void unblock_user(App& app, Snowflake user) {
  app.state<UnderWay>().users.erase(user);
  change(app, routes::remove_relationship(user), Blocking{user, store::RelationshipType::None}, put_blocking,
         "Couldn't unblock them: {e}");
}

void set_ignored(App& app, Snowflake user, bool ignored) {
  change(app, routes::set_ignored(user, ignored), Ignored{user, ignored}, put,
         ignored ? "Couldn't ignore them: {e}" : "Couldn't stop ignoring them: {e}",
         ignored ? "You're ignoring them now." : "You're no longer ignoring them.");
}

}
