#include "discord/routes/server_shop.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<ServerShop> server_shop(Snowflake guild) {
  return {Get, path("/guilds/{}/products/listings", guild)};
}

}
