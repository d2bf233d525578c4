#pragma once

#include "discord/model/shop_listing.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<ServerShop> server_shop(Snowflake guild);

}
