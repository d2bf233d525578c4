#include "ui/chat/message/spoilers.h"

#include "app/navigation.h"
#include "app/spoiler_mode.h"
#include "discord/model/permissions.h"
#include "store/permissions.h"

namespace ui::chat {
namespace {

struct Revealed {
  std::set<std::pair<discord::model::Snowflake, uint64_t>> spoilers;
};

bool moderates_open_guild(App& app) {
  const auto guild = app::place(app).guild;
  return guild && store::guild_permissions(app.store(), *guild).has(discord::model::MANAGE_MESSAGES);
}

}

bool is_revealed(App& app, discord::model::Snowflake message, uint64_t spoiler) {
  const auto mode = app.state<app::SpoilerMode>();
  if (mode == app::SpoilerMode::Always || (mode == app::SpoilerMode::IfModerator && moderates_open_guild(app)))
    return true;
  return app.state<Revealed>().spoilers.contains({message, spoiler});
}

void reveal_spoiler(App& app, discord::model::Snowflake message, uint64_t spoiler) {
  app.state<Revealed>().spoilers.emplace(message, spoiler);
}

}
