#pragma once

#include <string>
#include <vector>

#include "discord/model/page_question.h"
#include "store/as_of.h"
#include "store/store.h"

namespace store {

// Message history. What is loaded of a channel's messages: its end, and while the user reads further back, also the
// place where they are. An example: of the messages 1 to 1000, the last fifty are loaded, and Ana jumps to 300.
//
//   250 … 349    gap    951 … 1000
//
// The gateway adds new messages to the end, wherever Ana reads. When she comes near the gap, 350 to 399 are loaded, and
// so on until place and end meet. If she goes to the end instead, the place is dropped. If the session is lost, the end
// is loaded anew first, and then the messages around her.
struct HistoryState {
  // How much of the list is live: as the server has it, and kept so by the gateway.
  enum class Live : uint8_t {
    None,    // nothing was loaded yet
    Cached,  // nothing: it was read from disk
    Old,     // nothing: changes may be missing since it was loaded
    End,     // the end, but not the place
    All,
  };

  bool loaded() const { return live != Live::None; }
  bool loading() const { return asked.has_value(); }
  bool from_cache() const { return live == Live::Cached; }
  bool is_live() const { return live >= Live::End; }  // it has the newest messages
  bool is_scrolled_up() const { return reads_at.value != 0; }
  bool has_gap() const;                         // messages are missing between the place and the end
  bool lacks_place() const;                     // the messages around the user are still to be loaded
  bool covers(Snowflake message) const;         // would list it if it existed
  bool has_all_after(Snowflake message) const;  // up to the newest

  std::vector<Message> messages;  // ascending ids; my copies of messages that the server hasn't confirmed come last
  Live live = Live::None;
  Snowflake place_end;       // the place's last message, after which others may be missing; 0: there is no place
  bool has_more = false;     // older messages exist
  bool hides_older = false;  // they may exist, but I have no right to read them
  std::string load_error;    // why the last page failed; stays until one arrives
  Snowflake reads_at;        // the message that the user has scrolled up to, or jumps to; 0: the end
  Clock::time_point last_used;
  Clock::time_point read_at;  // when the end was loaded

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
  bool has_passed_copy = false;  // the end was loaded while a message of mine was on its way
  std::vector<Message> logged;   // marked by the message logger, and dropped from the list
};

}
