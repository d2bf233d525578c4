#include "platform/process_memory.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <fstream>
#include <optional>
#include <span>
#include <vector>

#include <fcntl.h>
#include <link.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

// Functions of mimalloc, which tests and builds with sanitizers don't have.
extern "C" [[gnu::weak]] void mi_collect(bool force);
extern "C" [[gnu::weak]] void* mi_malloc(size_t);
extern "C" [[gnu::weak]] void mi_free(void*);
extern "C" [[gnu::weak]] void mi_option_set(int option, long value);
extern "C" [[gnu::weak]] int mi_version();
struct mi_heap_area_t {
  void* blocks;  // its first member
};
using HeapVisitor = bool(const void* heap, const mi_heap_area_t*, void* block, size_t, void* argument);
extern "C" [[gnu::weak]] void* mi_heap_get_default();
extern "C" [[gnu::weak]] bool mi_heap_visit_blocks(const void* heap, bool each_block, HeapVisitor*, void* argument);
extern "C" [[gnu::weak]] void mi_process_info(size_t*, size_t*, size_t*, size_t*, size_t*, size_t* committed,
                                              size_t* most_committed, size_t*);

namespace process_memory {
namespace {

std::atomic<uint64_t> trim_generation = 0;

constexpr size_t NEEDS_OWN_PAGE = 140 << 10;  // mimalloc's pages, which are larger than the system's

struct Pages {
  uintptr_t first = 0, count = 0;
};

// mimalloc's heaps consist of segments. The address of each is a multiple of their size.
uintptr_t segment_of(const void* block) {
  constexpr uintptr_t SEGMENT_SIZE = 32 << 20;
  return reinterpret_cast<uintptr_t>(block) / SEGMENT_SIZE;
}

std::vector<uintptr_t> segments_of_thread() {
  constexpr size_t MOST = 256;
  std::vector<uintptr_t> segments;
  segments.reserve(MOST);  // nothing may be allocated during the visit
  const auto note = [](const void*, const mi_heap_area_t* area, void*, size_t, void* argument) {
    auto& found = *static_cast<std::vector<uintptr_t>*>(argument);
    const uintptr_t segment = segment_of(area->blocks);
    if (std::ranges::count(found, segment) == 0) found.push_back(segment);
    return found.size() < MOST;
  };
  mi_heap_visit_blocks(mi_heap_get_default(), false, note, &segments);
  return segments;
}

// mimalloc 2.0 gives back the free pages of a segment when another page is taken from it, so this takes one from each.
// It begins with large pages: small ones would fill all gaps of one segment before the next is reached.
void take_from_each_segment() {
  constexpr size_t LARGEST = 15 << 20;  // larger blocks get a segment of their own
  const std::vector<uintptr_t> segments = segments_of_thread();
  std::vector<uintptr_t> left = segments;
  std::vector<void*> taken;
  for (size_t size = LARGEST; size >= NEEDS_OWN_PAGE; size /= 2)
    while (!left.empty()) {
      taken.push_back(mi_malloc(size));
      const uintptr_t segment = segment_of(taken.back());
      if (std::ranges::count(segments, segment) == 0) break;  // a new segment, so the others have no room of this size
      std::erase(left, segment);
    }
  for (void* block : taken) mi_free(block);
}

// mimalloc keeps a freed page for some milliseconds, since it may soon be needed again. After that, it gives the page
// back when its thread takes or frees another one. A thread without work never does that, so this gives back all pages
// at once.
void collect_thoroughly(bool is_resting) {
  constexpr int GIVES_BACK_AT_THREAD_END = 12, MILLISECONDS_KEPT = 15;  // mi_option_t, whose names differ by version
  constexpr long USUAL = 250;                 // animations take new memory for each picture, ten times a second or more
  constexpr int GIVES_ALL_BACK_ITSELF = 210;  // mimalloc's version
  mi_option_set(GIVES_BACK_AT_THREAD_END, true);
  mi_option_set(MILLISECONDS_KEPT, 0);
  mi_collect(true);
  mi_free(mi_malloc(NEEDS_OWN_PAGE));  // gives back pages freed before
  if (is_resting && mi_version() < GIVES_ALL_BACK_ITSELF) take_from_each_segment();
  mi_option_set(MILLISECONDS_KEPT, USUAL);
}

// Whether the pages are unchanged. Graphics drivers and debuggers write into code; such a page exists only in memory,
// and would be lost.
bool are_as_in_file(int page_map, Pages pages) {
  constexpr uint64_t PRESENT = 1ull << 63, SWAPPED = 1ull << 62, OF_FILE = 1ull << 61;
  std::vector<uint64_t> entries(pages.count);
  const auto size = ssize_t(entries.size() * sizeof(uint64_t));
  if (pread(page_map, entries.data(), size_t(size), off_t(pages.first * sizeof(uint64_t))) != size) return false;
  return std::ranges::all_of(entries, [](uint64_t entry) { return entry & OF_FILE || !(entry & (PRESENT | SWAPPED)); });
}

// Libraries can't be unloaded while this runs.
int release_library(dl_phdr_info* library, size_t, void* page_map) {
  const auto page = uintptr_t(sysconf(_SC_PAGESIZE));
  for (const auto& segment : std::span(library->dlpi_phdr, library->dlpi_phnum)) {
    if (segment.p_type != PT_LOAD || segment.p_flags & PF_W) continue;
    const uintptr_t begin = library->dlpi_addr + segment.p_vaddr;
    const uintptr_t first = (begin + page - 1) / page, end = (begin + segment.p_filesz) / page;
    if (first >= end || !are_as_in_file(*static_cast<int*>(page_map), {first, end - first})) continue;
    madvise(reinterpret_cast<void*>(first * page), (end - first) * page, MADV_DONTNEED);  // if refused, the pages stay
  }
  return 0;
}

}

void release_file_pages() {
  int page_map = open("/proc/self/pagemap", O_RDONLY | O_CLOEXEC);
  if (page_map < 0) return;  // a sandbox may hide it
  dl_iterate_phdr(release_library, &page_map);
  close(page_map);
}

size_t resident_bytes() {
  return usage().resident;
}

Usage usage() {
  size_t all_pages = 0, resident_pages = 0, file_pages = 0;
  std::ifstream("/proc/self/statm") >> all_pages >> resident_pages >> file_pages;
  rusage counters{};
  getrusage(RUSAGE_SELF, &counters);
  const auto page = size_t(sysconf(_SC_PAGESIZE));
  Usage now{.resident = resident_pages * page,
            .most_resident = size_t(counters.ru_maxrss) * 1024,
            .without_files = (resident_pages - file_pages) * page};
  if (mi_process_info) mi_process_info({}, {}, {}, {}, {}, &now.committed, &now.most_committed, {});
  return now;
}

void give_back_thread_heap() {
  if (mi_collect) collect_thoroughly(true);
}

void give_back() {
  give_back_thread_heap();
  release_file_pages();
}

void collect_thread_heap() {
  using namespace std::chrono_literals;
  using Clock = std::chrono::steady_clock;
  thread_local std::optional<Clock::time_point> last_full;
  thread_local Clock::time_point last_call;
  thread_local uint64_t generation_seen = 0;

  const auto now = Clock::now();
  const uint64_t generation = trim_generation;
  const bool is_full = !last_full || generation != generation_seen || now - *last_full >= 15s;
  if (!is_full && now - last_call < 1s) return;
  last_call = now;
  generation_seen = generation;
  if (is_full) last_full = now;
  if (!mi_collect) return;
  if (is_full)
    collect_thoroughly(false);
  else
    mi_collect(false);
}

void request_trim() {
  ++trim_generation;
}

}
