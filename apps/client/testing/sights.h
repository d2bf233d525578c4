#pragma once

#include <span>
#include <string>
#include <string_view>

#include "testing/signed_in.h"

// Every popout, menu, dialog, hover card and inner tab of the client, and how a user gets there: for the tour and the
// monkey in main/.
namespace testing {

// What must be arranged before the way begins.
struct Scene {
  const char* not_in_demo = nullptr;  // the reason; such a scene is only arranged on the test server
  void (*arrange)(Server&, SignedIn&) = nullptr;
};

// Ways out of a sight
inline constexpr std::string_view STAYS = "";        // it is part of a page, and nothing needs closing
inline constexpr std::string_view HOVERS = "leave";  // it closes when the pointer leaves

struct Sight {
  std::string_view way;   // for testing::walk, from the first server's #general; empty: it appears by itself
  std::string_view sign;  // a text or control that must show after the last step
  Scene scene{};
  std::string_view way_out = "press Escape";
};

std::span<const Sight> sights();

// Adds what the ways need and the test server's furniture lacks: friends, conversations, and a message with all kinds
// of content.
void furnish_for_sights(Server&);

// Replaces the words in braces of a way or sign by names from the demo, or from ana's world on the test server.
std::string with_cast(std::string_view, bool is_demo);

}
