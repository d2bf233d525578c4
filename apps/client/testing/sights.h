#pragma once

#include <span>
#include <string>
#include <string_view>

#include "testing/signed_in.h"

// Every popout, menu, dialog, hover card and inner tab of the client, and how a user gets there: for the tour and the
// monkey in main/.
namespace testing {

// What has to be so before the way begins.
struct Scene {
  const char* not_in_demo = nullptr;  // why; such a scene is arranged on the server alone
  void (*arrange)(Server&, SignedIn&) = nullptr;
};

// Ways out
inline constexpr std::string_view STAYS = "";        // it opens within what is there, and nothing closes
inline constexpr std::string_view HOVERS = "leave";  // it goes with the pointer

struct Sight {
  std::string_view way;   // as testing::walk goes it, from the first server's #general; none: it comes by itself
  std::string_view sign;  // a text or control of what the last step opens
  Scene scene{};
  std::string_view way_out = "press Escape";
};

std::span<const Sight> sights();

// What the furniture lacks and the ways need: friends, conversations, and a message with all sorts of things.
void furnish_for_sights(Server&);

// A way or sign with the names of the demo, or else of ana's world, in place of its words in braces.
std::string with_cast(std::string_view, bool is_demo);

}
