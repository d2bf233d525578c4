#pragma once

#include "backend/commands/media.h"
#include "backend/commands/shop.h"
#include "backend/task_context.h"

namespace backend {

net::Task<> load_game_info_task(TaskContext, commands::FetchGameCovers);
net::Task<> load_quests_task(TaskContext, commands::FetchQuests);
net::Task<> load_shop_task(TaskContext, commands::FetchShop);
net::Task<> subscriptions_task(TaskContext, commands::FetchSubscriptions);
net::Task<> gifs_task(TaskContext, commands::FetchGifs);

}
