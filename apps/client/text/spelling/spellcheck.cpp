/*
 * Finds misspelled words in a text by splitting it into tokens at white space and then into runs
 * of letters. Verdicts come from a table under a lock; a word that isn't in it is queued for a
 * thread that owns the speller, writes the answer into the table and asks for a redraw, upon which
 * the caller finds it. Suggestions take the same way through a table of their own. Before start()
 * nothing is queued.
 */
#include "text/spelling/spellcheck.h"

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>
#include <unordered_map>

#include <pthread.h>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "local/prefs/applied.h"
#include "platform/process_memory.h"
#include "platform/spelling.h"
#include "toolkit/context.h"

namespace spellcheck {
namespace {

constexpr size_t MOST_WORDS = 20000;

// Asked marks a word whose answer is pending, so that the next frame doesn't queue it again.
enum class Status : uint8_t { Right, Wrong, Asked };

// Being transparent, it lets the tables be searched by a string_view without building a string.
struct HashText {
  using is_transparent = void;
  size_t operator()(std::string_view text) const { return std::hash<std::string_view>{}(text); }
};
template <class T> using ByWord = std::unordered_map<std::string, T, HashText, std::equal_to<>>;

struct Request {
  enum Kind : uint8_t { Check, Suggest, Add } kind;
  std::string word;
};

// Shared with the thread, which never ends.
struct Shared {
  std::mutex lock;
  std::condition_variable asked;
  ByWord<Status> words;
  ByWord<std::vector<std::string>> suggestions;
  std::deque<Request> requests;
  bool started = false;
};

// Left allocated on purpose: the detached thread may still use it while the program exits.
Shared& shared() {
  static auto& shared = *new Shared;
  return shared;
}

// The speller works without the lock, which is taken just to store the result, so that drawing
// doesn't wait for a dictionary. Add stores nothing, as add_word has already marked the word as
// right.
void answer(spelling::Speller& speller, const Request& request) {
  Shared& all = shared();
  if (request.kind == Request::Add) return speller.add(request.word);
  if (request.kind == Request::Check) {
    const Status status = speller.is_misspelled(request.word) ? Status::Wrong : Status::Right;
    const std::scoped_lock held(all.lock);
    all.words[request.word] = status;
    return;
  }
  std::vector<std::string> found = speller.suggestions(request.word);
  const std::scoped_lock held(all.lock);
  all.suggestions[request.word] = std::move(found);
}

[[noreturn]] void serve(const toolkit::Context& ctx) {
  // The dictionaries take 8 MB each, so they are dropped after a while. Reading them again takes a tenth of a second,
  // and known words don't need them.
  constexpr std::chrono::minutes KEPT{1};
  std::optional<spelling::Speller> speller;
  Shared& all = shared();
  while (true) {
    std::deque<Request> requests;
    {
      std::unique_lock held(all.lock);
      const auto is_asked = [&] { return !all.requests.empty(); };
      // Without a speller there is nothing to drop, so the timed wait is skipped. The lock is
      // released while the memory is given back; a request that arrives meanwhile isn't lost,
      // since the next wait tests the queue before it sleeps.
      if (speller && !all.asked.wait_for(held, KEPT, is_asked)) {
        held.unlock();
        speller.reset();
        process_memory::give_back_thread_heap();
        held.lock();
      }
      all.asked.wait(held, is_asked);
      // Takes the whole batch, so that the lock is free while it is answered and one redraw serves
      // for all.
      requests.swap(all.requests);
    }
    if (!speller) speller.emplace();
    for (const Request& request : requests) answer(*speller, request);
    ctx.request_redraw();
  }
}

// Called with the lock held.
void ask(Request::Kind kind, std::string_view word) {
  Shared& all = shared();
  if (!all.started) return;
  all.requests.push_back({kind, std::string(word)});
  all.asked.notify_one();
}

// False for links, mentions, emoji names and anything with a digit: they aren't checked.
bool is_plain(std::string_view token) {
  if (token.contains("://") || token.starts_with("www.") || token.find_first_of("0123456789@_") != token.npos)
    return false;
  if (token.starts_with('#') || token.starts_with('<')) return false;
  return !(token.size() > 2 && token.starts_with(':') && token.ends_with(':'));
}

bool is_letter(char32_t c) {
  if (c < 0x80) return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
  return c >= 0xAA && c != text::NO_CHARACTER && text::is_letter_or_digit(c);
}

// Runs of letters; an apostrophe between two letters belongs to the word.
template <class Found> void each_word(std::string_view token, Found found) {
  size_t begin = 0, end = 0;
  for (std::string_view rest = token; !rest.empty();) {
    const size_t at = token.size() - rest.size();
    const char32_t c = text::take_character(rest);
    if (is_letter(c)) {
      if (begin == end) begin = at;
      end = token.size() - rest.size();
      continue;
    }
    // Peeks on a copy, so the loop still reads the letter itself. "don't" is one word from 0 to 5,
    // while "'tis" begins at 1, since no word is open at its apostrophe.
    std::string_view next = rest;
    if ((c == '\'' || c == U'’') && begin != end && is_letter(text::take_character(next))) continue;
    if (begin != end) found(begin, end);
    begin = end = 0;
  }
  if (begin != end) found(begin, end);
}

template <class Found> void each_token(std::string_view text, Found found) {
  size_t begin = 0;
  for (std::string_view rest = text; !rest.empty();) {
    // Positions come from what is left to read. In "a  b" the second space has at == begin, so no
    // empty token is reported.
    const size_t at = text.size() - rest.size();
    if (!text::is_white_space(text::take_character(rest))) continue;
    if (at > begin) found(begin, text.substr(begin, at - begin));
    begin = text.size() - rest.size();
  }
  if (text.size() > begin) found(begin, text.substr(begin));
}

// Called with the lock held.
bool is_wrong(std::string_view word) {
  Shared& all = shared();
  if (const auto known = all.words.find(word); known != all.words.end()) return known->second == Status::Wrong;
  // Leaves the word unrecorded before start(); as Asked it would wait for an answer that nobody
  // gives.
  if (!all.started) return false;
  all.words.emplace(word, Status::Asked);
  ask(Request::Check, word);
  return false;
}

}

void start(const toolkit::Context& ctx) {
  {
    const std::scoped_lock held(shared().lock);
    // Set under the lock, so a second call returns without another thread.
    if (std::exchange(shared().started, true)) return;
  }
  std::thread([ctx] {
    pthread_setname_np(pthread_self(), "talverno-spell");
    serve(ctx);
  }).detach();
}

std::vector<Range> misspelled_ranges(std::string_view text, std::optional<Range> being_typed) {
  std::vector<Range> wrong;
  if (!prefs::applied().chat.spellcheck || text.empty()) return wrong;
  Shared& all = shared();
  const std::scoped_lock held(all.lock);
  bool in_code = false;
  each_token(text, [&](size_t place, std::string_view token) {
    if (const auto ticks = std::ranges::count(token, '`')) {
      // A token with backticks is skipped whole, and an odd number of them opens or closes code:
      // "`wrod`" changes nothing, a lone "`" does.
      in_code ^= ticks % 2 == 1;
      return;
    }
    if (in_code || !is_plain(token)) return;
    each_word(token, [&](size_t begin, size_t end) {
      const Range range{place + begin, place + end};
      // Both ends count as touching, so a caret at 8 spares the word from 4 to 8.
      const bool is_being_typed = being_typed && range.begin <= being_typed->end && being_typed->begin <= range.end;
      const std::string_view word = token.substr(begin, end - begin);
      if (!is_being_typed && text::length(word) > 1 && is_wrong(word)) wrong.push_back(range);
    });
  });
  // Keeps the tables from growing without end. Words still in use are asked about again at the
  // next call and go unmarked until then.
  if (all.words.size() > MOST_WORDS) {
    all.words.clear();
    all.suggestions.clear();
  }
  return wrong;
}

// Returns a copy, because the thread may change the table once the lock is released.
std::optional<std::vector<std::string>> suggestions(const std::string& word) {
  const std::scoped_lock held(shared().lock);
  const auto found = shared().suggestions.find(word);
  return found == shared().suggestions.end() ? std::nullopt : std::optional(found->second);
}

void request_suggestions(const std::string& word) {
  const std::scoped_lock held(shared().lock);
  if (!shared().suggestions.contains(word)) ask(Request::Suggest, word);
}

void add_word(const std::string& word) {
  const std::scoped_lock held(shared().lock);
  // Done at once, so that the mark goes without waiting for the thread.
  shared().words[word] = Status::Right;
  ask(Request::Add, word);
}

}
