/*
 * Narrows a parent's threads down to those whose channel is known and not archived, in the order
 * threads_of gives.
 */
#include "store/active_threads.h"

#include "store/writer.h"

namespace store {

std::vector<const Channel*> active_threads_of(const Store& store, Snowflake parent) {
  std::vector<const Channel*> threads;
  for (const Snowflake id : threads_of(store, parent))
    if (const Channel* thread = channel(store, id); thread && !is_archived(*thread)) threads.push_back(thread);
  return threads;
}

}
