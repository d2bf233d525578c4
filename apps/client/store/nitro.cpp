#include "store/nitro.h"

#include "store/writer.h"

namespace store {

bool has_nitro(const Store& store) {
  return store->me && (store->me->premium_type.value_or(0) != 0 || Writer::index_of(store).has_nitro_subscription);
}

void set_nitro_subscription(Store& store, bool is_running, AsOf as_of) {
  Writer(store, as_of).index.has_nitro_subscription = is_running;
}

}
