#include <string>

#include <doctest/doctest.h>
#include <sys/mman.h>

#include "base/files.h"
#include "platform/process_memory.h"

namespace {

constexpr size_t PAGE = 1 << 16;  // the largest that a system may have
alignas(PAGE) const char CONSTANTS[3 * PAGE] = {1};

long kilobytes_of_files() {
  const std::string all = *files::read("/proc/self/smaps_rollup");
  const auto number = [&](std::string_view name) { return std::stol(all.substr(all.find(name) + name.size())); };
  return number("Rss:") - number("Anonymous:");
}

}

TEST_CASE("pages of files are let go, but none that somebody has written to") {
  char* const patched = const_cast<char*>(CONSTANTS + PAGE);
  REQUIRE(mprotect(patched, PAGE, PROT_READ | PROT_WRITE) == 0);
  *static_cast<volatile char*>(patched) = 42;
  REQUIRE(mprotect(patched, PAGE, PROT_READ) == 0);

  const long before = kilobytes_of_files();
  process_memory::release_file_pages();
  CHECK(kilobytes_of_files() < before - 1024);
  CHECK(*static_cast<volatile char*>(patched) == 42);
}
