#pragma once

#include <string>
#include <vector>

#include "discord/model/page_question.h"
#include "store/as_of.h"
#include "store/store.h"

namespace store {

// Message history. A channel's messages: one unbroken run of what the server has, and my copies of messages that it
// hasn't confirmed yet. The list is complete while its run is Live.
struct HistoryState {
  enum class Run : uint8_t {
    None,    // nothing was read yet
    Cached,  // read from disk
    Frozen,  // read from the server, but later changes may be missing; live messages still follow it
    Live,    // read up to the newest message, and whatever happens since arrives by itself
  };

  bool loaded() const { return run != Run::None; }
  bool loading() const { return asked.has_value(); }
  bool from_cache() const { return run == Run::Cached; }
  bool is_complete() const { return run == Run::Live; }
  bool is_scrolled_up() const { return reads_at.value != 0; }
  bool needs_refresh() const { return run == Run::Cached || run == Run::Frozen; }
  bool begins_here() const { return !has_more && !hides_older; }  // the channel itself begins with this list
  bool is_unbroken_to(Snowflake message) const { return run != Run::Frozen || message <= unbroken_to; }

  std::vector<Message> messages;  // ascending ids
  Run run = Run::None;
  bool has_more = false;     // older messages exist
  bool hides_older = false;  // they may exist, but I have no right to read them
  Snowflake unbroken_to;     // of a cached or frozen run: messages may be missing after this one
  std::string load_error;    // why the last page failed; stays until one arrives
  Snowflake reads_at;        // the message that the user has scrolled up to, which stays in view; 0: the end
  Clock::time_point last_used;
  Clock::time_point read_at;  // when the run last began again

  // The page that is on its way.
  struct Asked {
    PageQuestion question;
    AsOf as_of;
    Snowflake newest;                         // in the list at that moment
    std::vector<Snowflake> changed, deleted;  // messages changed or deleted since
  };
  std::optional<Asked> asked;
  int outdated_pages = 0;        // in a row: their messages had changed meanwhile
  uint32_t ahead = 0;            // number of the last page, until the gateway has reported all that is in it
  bool is_in_doubt = false;      // a reaction or vote came meanwhile, which the page may already count
  bool has_passed_copy = false;  // a page came while a message of mine was on its way
  Snowflake read_anew_to;        // how far a frozen run was loaded again for a user who has scrolled up
  std::vector<Message> logged;   // marked by the message logger, and dropped when the list was loaded again
};

}
