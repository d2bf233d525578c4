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

// The looks in which every sight and page is tried. With LOOK="light 940 560 de" in the environment, only that one.
std::vector<Look> looks();

void put_on(SignedIn&, const Look&);  // the language stays English: the ways to a sight use English names

// Switches the language for a moment, and returns which texts can't be read then. If PICTURES is set to a folder, saves
// a picture there, named after `place` and numbered.
std::string look_at(SignedIn&, const Look&, std::string_view place);

}
