#include "store/payload.h"

#include "base/log.h"

namespace store {

void skipped(std::string_view what, const json::Reader& reader) {
  log::warn("talverno::store", "left out a {} that can't be read", what);
  log::debug("talverno::store", "because of: {}", reader.error());
}

}
