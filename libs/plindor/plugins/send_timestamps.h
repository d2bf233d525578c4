#pragma once

#include <chrono>
#include <string>
#include <string_view>

namespace plindor::plugins {

// Each `18:30` or `6:30 PM` becomes the timestamp markup of the next such moment in the machine's time zone.
std::string with_timestamps(std::string_view text, std::chrono::system_clock::time_point now);

}
