#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "testing/signed_in.h"

namespace testing {

struct Look {
  std::string theme = "dark";
  toolkit::Vec2 size{1280, 800};
  std::string language = "en-US";
};

// Those in which every sight and page is tried; with LOOK="light 940 560 de" set, that one alone.
std::vector<Look> looks();

void put_on(SignedIn&, const Look&);  // still in English, in which the ways to a sight are told

// Switches the language for a moment and tells what can't be read then. With PICTURES set to a folder, a picture is
// saved there, named after `place` and numbered.
std::string look_at(SignedIn&, const Look&, std::string_view place);

}
