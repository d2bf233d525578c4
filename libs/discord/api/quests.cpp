#include "discord/api/quests.h"

namespace discord::http {

net::Task<ApiResult<std::vector<commerce::Quest>>> quests(ApiClient api) {
  Request request;
  request.path = "/quests/@me";
  auto list = read_answer<commerce::QuestList>(co_await api.execute(std::move(request)));
  if (!list) co_return std::unexpected(list.error());
  co_return std::move(list->quests);
}

net::Task<ApiResult<uint64_t>> virtual_currency_balance(ApiClient api) {
  const auto answer = co_await api.send(Method::Get, "/users/@me/virtual-currency/balance");
  if (!answer) co_return std::unexpected(answer.error());
  co_return (*answer)["balance"].whole().value_or(0);
}

}
