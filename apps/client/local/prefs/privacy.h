#pragma once

#include <string>
#include <vector>

#include "base/json/table.h"
#include "base/lives.h"

namespace prefs {

struct Privacy {
  bool share_talverno = false;                 // tell others that the user runs this client
  std::vector<std::string> trusted_domains;    // links that open without a warning
  std::vector<std::string> trusted_strangers;  // "mallory@127.0.0.1:8787": a trusted user's local server

  static constexpr auto lives = base::Lives::Program;
  static const json::Table table;
};

struct StreamerMode {
  bool streamer_mode = false;  // the others count only while it is on
  bool streamer_hide_personal = true;
  bool streamer_hide_invites = true;
  bool streamer_no_sounds = true;
  bool streamer_no_notifications = true;

  static constexpr auto lives = base::Lives::Program;
  static const json::Table table;
};

}
