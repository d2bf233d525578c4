#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>

// The words in which errors say what was found where something else was expected.
namespace json {

std::string describe(bool);                                     // boolean `true`
std::string describe(std::variant<uint64_t, int64_t, double>);  // integer `-5`, floating point `1.0`
std::string describe(std::string_view);                         // string "a \"quoted\" word"
std::string type_name(char sign, uint64_t most);                // u8, i32

}
