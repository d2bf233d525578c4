#include "backend/tasks/id_batches.h"

namespace backend {

using discord::model::Snowflake;

std::vector<std::vector<Snowflake>> id_batches(std::span<const Snowflake> ids, size_t at_once) {
  std::vector<std::vector<Snowflake>> batches;
  for (size_t i = 0; i < ids.size(); ++i) {
    if (i % at_once == 0) batches.emplace_back();
    batches.back().push_back(ids[i]);
  }
  return batches;
}

}
