#include "backend/tasks/id_queries.h"

#include <fmt/format.h>

namespace backend {

std::vector<std::string> id_queries(std::string_view name, std::span<const discord::model::Snowflake> ids,
                                    size_t at_once) {
  std::vector<std::string> queries;
  for (size_t i = 0; i < ids.size(); ++i) {
    if (i % at_once == 0) queries.emplace_back();
    std::string& query = queries.back();
    query += fmt::format("{}{}={}", query.empty() ? "" : "&", name, ids[i].value);
  }
  return queries;
}

}
