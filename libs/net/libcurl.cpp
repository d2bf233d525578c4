/*
 * Loads libcurl on first use and keeps the outcome, its functions or the error, for the rest of
 * the program.
 */
#include "net/libcurl.h"

#include <cassert>

#include "base/module.h"

namespace net {
namespace {

Result<const Libcurl*> start() {
  const auto module = base::load_module<Libcurl>("curl");
  if (!module) return module;
  // Must come before other calls to libcurl, so its failure counts as a failed load.
  if (const CURLcode code = (*module)->global_init(CURL_GLOBAL_ALL); code != CURLE_OK)
    return std::unexpected(base::Error{(*module)->easy_strerror(code)});
  return module;
}

// Never destroyed, since transfers may still run when the program ends.
const Result<const Libcurl*>& started() {
  static const auto& library = *new Result<const Libcurl*>(start());
  return library;
}

}

Result<void> load_curl() {
  if (!started()) return std::unexpected(started().error());
  return {};
}

const Libcurl& curl() {
  assert(started());
  return **started();
}

}
