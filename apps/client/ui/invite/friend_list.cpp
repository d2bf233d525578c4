#include "ui/invite/friend_list.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "app/pages.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "discord/model/lenient.h"
#include "discord/routes/invites.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/relationships.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/alphabet.h"
#include "toolkit/groups.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/no_match.h"

namespace ui::invite {
namespace {

constexpr float ROW_HEIGHT = 48;

using People = std::vector<const User*>;

// The people of the latest conversations, then the other friends by name.
People acquaintances(const store::Store& store) {
  People people;
  std::unordered_set<Snowflake> taken;
  const auto take = [&](const User* user) {
    if (!user || user->bot || user->system || store::is_me(store, user->id)) return;
    if (store::relationship_type(store, user->id) == RelationshipType::Blocked) return;
    if (taken.insert(user->id).second) people.push_back(user);
  };
  for (const Snowflake id : store::private_channels_by_activity(store)) {
    const Channel* channel = store::channel(store, id);
    if (channel && channel->type == ChannelType::Dm && !channel->recipients.empty()) take(&channel->recipients.front());
  }
  const size_t written_with = people.size();
  for (const auto& [id, relationship] : store->relationships)
    if (relationship.type == RelationshipType::Friend) take(store::user(store, id));
  i18n::sort_by_name(std::span(people).subspan(written_with), [](const User* user) { return display_name(*user); });
  return people;
}

void put_closest_first(People& people, const json::Value& affinities) {
  std::unordered_map<Snowflake, double> scores;
  for (const json::Value& affinity : affinities["user_affinities"].items())
    if (const auto user = id_from(affinity["other_user_id"]))
      scores[*user] = taken<double>(affinity["communication_probability"]).value_or(0);
  std::ranges::stable_sort(people, std::greater(), [&](const User* user) {
    const auto found = scores.find(user->id);
    return found == scores.end() ? -1 : found->second;
  });
}

People candidates(App& app, FriendList& list, std::optional<Snowflake> guild) {
  const text::SearchText wanted(text::trim(list.search));
  People people = acquaintances(app.store());
  std::erase_if(people, [&](const User* user) {
    return store::member(app.store(), guild, user->id) ||
           !(wanted.is_in(display_name(*user)) || wanted.is_in(user->username));
  });
  const auto affinities = app::load(app, routes::affinities());
  if (affinities) put_closest_first(people, *affinities);
  if (affinities || affinities.error)
    list.order.keep(people, wanted.letters(), [](const User* user) { return user->id; });
  return people;
}

void draw_friend(App& app, Ui& ui, const User& user, const app::OfferedInvite& offer) {
  using enum app::InviteSendStatus;
  const auto& colours = palette::current();
  const Rect row = ui.allocate({ui.available_width(), ROW_HEIGHT}).rect;
  if (!ui.clip_rect().grown(ROW_HEIGHT).contains(row.center())) return;
  const bool hovered = ui.pointer_over(row);
  if (hovered) ui.painter().rect(row, CornerRadii::same(3), colours.bg_hover);
  paint_avatar(ui, Rect::from_size(row.min + Vec2{4, 8}, {32, 32}), user, {.moving = hovered});
  const auto width_of = [&](const char* caption) {
    return text_width(ui, i18n::translate(caption), fonts::medium(14));
  };
  const float width = std::max({64.f, width_of("Invite") + 16, width_of("Sent") + 16});
  const Rect place = Rect::from_size({row.max.x - 12 - width, row.min.y + 8}, {width, 32});
  const float left = row.min.x + 46, room = place.min.x - 12 - left;
  paint_line(ui, {left, row.min.y + 16}, display_name(user), fonts::bold(16), colours.header_primary, room);
  paint_line(ui, {left, row.min.y + 34}, user.username, fonts::plain(12), colours.text_muted, room);

  const auto status = offer.sent.find(user.id);
  const auto is = [&](app::InviteSendStatus one) { return status != offer.sent.end() && status->second == one; };
  ButtonLook look{
      .kind = ButtonKind::Neutral, .enabled = !offer.link.empty() && !is(Sending) && !is(Sent), .bold = false};
  if (is(Sent)) look.fill = NO_FILL;
  name_next(ui, display_name(user));
  if (button_at(ui, place, Id::of("invite_friend", user.id), is(Sent) ? "Sent" : "Invite", look).clicked())
    app.later([id = user.id](App& app) { app::send_offered_invite(app, id); });
}

}

void draw_friend_list(App& app, Ui& ui, FriendList& list, const app::OfferedInvite& offer,
                      std::optional<Snowflake> guild) {
  constexpr float AROUND_LIST = 400, LOWEST = 120, TALLEST = 419;
  const float height = std::clamp(ui.ctx().screen_rect().height() - AROUND_LIST, LOWEST, TALLEST);
  const ScrollArea area{.id = Id::of("invite_friends"), .max_size = {1e9f, height}};
  area.show(ui, [&](Ui& ui) {
    ui.space(12);
    if (fold_row(ui, Id::of("invite_fold"), guild ? "Invite to Server" : "Invite", list.expanded).clicked())
      list.expanded = !list.expanded;
    const People people = list.expanded ? candidates(app, list, guild) : People{};
    for (const User* user : people) draw_friend(app, ui, *user, offer);
    if (list.expanded && people.empty()) {
      const Rect row = ui.allocate({ui.available_width(), ROW_HEIGHT}).rect;
      const Caption text = text::trim(list.search).empty() ? "No friends to invite yet." : "No results found.";
      speak_no_match(ui, text);
      paint_line(ui, {row.min.x, row.center().y}, text.shown(), fonts::plain(14), palette::current().text_muted);
    }
    ui.space(12);
  });
}

}
