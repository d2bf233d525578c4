#pragma once

#include <string>
#include <vector>

#include "discord/model/page_question.h"
#include "store/as_of.h"
#include "store/store.h"

namespace store {

// Message history. A channel's messages: one unbroken run of what the server has, and among them my copies that it
// hasn't confirmed. The list is complete while its run is Live.
struct HistoryState {
  enum class Run : uint8_t {
    None,    // nothing was read yet
    Cached,  // read from disk
    Frozen,  // read from the server, but what happened since may be missing: what came live after it stands behind it
    Live,    // read up to the newest message, and whatever happens since arrives by itself
  };

  bool loaded() const { return run != Run::None; }
  bool loading() const { return asked.has_value(); }
  bool from_cache() const { return run == Run::Cached; }
  bool is_complete() const { return run == Run::Live; }
  bool is_scrolled_up() const { return reads_at.value != 0; }
  bool needs_refresh() const { return run == Run::Cached || run == Run::Frozen; }
  bool begins_here() const { return !has_more && !hides_older; }  // the channel does
  bool is_unbroken_to(Snowflake message) const { return run != Run::Frozen || message <= unbroken_to; }

  std::vector<Message> messages;  // ascending ids
  Run run = Run::None;
  bool has_more = false;     // older messages exist
  bool hides_older = false;  // they may exist, but I have no right to read them
  Snowflake unbroken_to;     // of a cached or frozen run: messages may be missing after this one
  std::string load_error;    // of the page that couldn't be read last; stays until one could
  Snowflake reads_at;        // the message that one reads further up, and keeps in view; 0: the end shows
  Clock::time_point last_used;
  Clock::time_point read_at;  // since then the run stands there

  // The page that is on its way.
  struct Asked {
    PageQuestion question;
    AsOf as_of;
    Snowflake newest;                         // of the list at that moment
    std::vector<Snowflake> changed, deleted;  // since
  };
  std::optional<Asked> asked;
  int outdated_pages = 0;        // in a row, whose messages changed meanwhile
  uint32_t ahead = 0;            // number of the last page, until the gateway has told all that was in it
  bool is_in_doubt = false;      // a reaction or vote was told meanwhile, and may have been in its counts already
  bool has_passed_copy = false;  // a page came while a message of mine was on its way
  Snowflake read_anew_to;        // how far a frozen run has been read again for whoever is scrolled up
  std::vector<Message> logged;   // with marks of the message logger, and out of the list since it was read anew
};

}
