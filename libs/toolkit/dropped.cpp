#include "toolkit/dropped.h"

#include "toolkit/context.h"

namespace toolkit {

std::optional<uint64_t>& dropped(Context& ctx) {
  struct Dropped {
    std::optional<uint64_t> number;
  };
  return ctx.data().get_or_insert<Dropped>(Id::of("dropped")).number;
}

}
