#include "store/payload.h"

#include "base/log.h"

namespace store {

void skipped(std::string_view what, const json::Reader& reader) {
  log::debug("talverno::store", "skipped {}: {}", what, reader.error().text);
}

}
