#include "discord/routes/automod.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<> clear_mention_raid(Snowflake guild) {
  return {Post, path("/guilds/{}/auto-moderation/clear-mention-raid", guild)};
}

}
