/*
 * Lets a change of permissions through at once if it is harmless, and otherwise only after the
 * user has agreed to its consequences. A first call to check_rights shows the question and returns
 * nothing. Agreeing stores the change in the app's state and runs the caller's action, whose
 * second call finds the stored change and gets the pass.
 */
#include "ui/server/rights_guard.h"

#include <ranges>
#include <string>
#include <utility>

#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/users.h"
#include "ui/server/server_dialogs.h"
#include "ui/settings_frame/question.h"

namespace discord::routes {

struct RightsGuard {
  static CheckedRights checked() { return {}; }
};

}

namespace ui::server {
namespace {

// The change that the user has agreed to, until it is tried again.
struct Agreed {
  std::optional<store::RightsChange> change;
};

std::string names_of(const store::Store& store, Snowflake guild, const std::vector<Snowflake>& holders) {
  constexpr size_t MOST = 8;
  std::string names;
  for (const Snowflake id : holders | std::views::take(MOST)) {
    // Holders can be roles or members, so an id is tried as a role first. One that is neither is
    // left out.
    const Role* role = store::role(store, guild, id);
    const User* user = role ? nullptr : store::user(store, id);
    if (!role && !user) continue;
    if (!names.empty()) names += ", ";
    names += id == guild ? "@everyone" : role ? role->name : std::string(store::name_in(store, guild, {}, *user));
  }
  // With nine known holders this gives eight names and then the ellipsis.
  return holders.size() > MOST ? names + ", …" : names;
}

std::string consequences(const store::Store& store, const store::RightsChange& change) {
  std::string text;
  const auto add = [&](std::string_view sentence) { text += (text.empty() ? "" : "\n\n") + std::string(sentence); };
  if (change.channel) {
    // Both lookups are dereferenced, so the change must name a channel that the store holds.
    const std::string channel = name_in_question(*store::channel(store, *change.channel));
    const Snowflake guild = *store::guild_of(store, *change.channel);
    const auto add_audience = [&](const char* sentence, const std::vector<Snowflake>& holders) {
      if (const std::string names = names_of(store, guild, holders); !names.empty())
        add(i18n::translate_format(sentence, {{"channel", channel}, {"names", names}}));
    };
    add_audience("{names} will be able to see {channel}.", change.shown_to);
    add_audience("{names} won't be able to see {channel} any more.", change.hidden_from);
    if (change.lost.has(VIEW_CHANNEL))
      add(i18n::translate_format("You won't see {channel} yourself any more, and only others can undo that.",
                                 {{"channel", channel}}));
  }
  // Left out where the sentence above has already said that the user loses sight of the channel.
  if (change.lost.bits && !(change.channel && change.lost.has(VIEW_CHANNEL)))
    add(i18n::translate("You're taking away permissions of your own that only others can give back."));
  return text;
}

}

std::optional<discord::routes::CheckedRights> check_rights(App& app, const store::RightsChange& change,
                                                           app::Action again) {
  auto& agreed = app.state<Agreed>().change;
  const bool is_harmless = !change.lost.bits && change.shown_to.empty() && change.hidden_from.empty();
  // The exchange empties the stored agreement whether or not it matches, so it counts once and
  // only for an equal change. If the second call hides the channel from one more role, the user is
  // asked again.
  if (is_harmless || std::exchange(agreed, {}) == change) return discord::routes::RightsGuard::checked();
  const settings_frame::Question question{
      .title = "Are you sure?", .text = consequences(app.store(), change), .confirm = "Continue"};
  settings_frame::ask(app, question, [change, again = std::move(again)](App& app) {
    app.state<Agreed>().change = change;
    again(app);
  });
  return {};
}

}
