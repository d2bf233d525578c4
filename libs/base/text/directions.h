#pragma once

#include <string>
#include <string_view>

// Words of Hebrew, Arabic and their relatives run from the right.
namespace text {

bool runs_from_right(std::string_view);  // some of them do

// A name for a place among other words: whatever it holds keeps its order, and doesn't change that of its neighbours.
std::string isolated(std::string_view);
std::string without_isolates(std::string_view);  // what somebody is going to edit

}
