#pragma once

#include <string>
#include <string_view>

// Words of Hebrew, Arabic and their relatives run from the right.
namespace text {

bool runs_from_right(std::string_view);  // some of them do

// Wraps a name that is put among other words, so that its direction and theirs don't affect each other.
std::string isolated(std::string_view);
std::string without_isolates(std::string_view);  // for a text that somebody is going to edit

}
