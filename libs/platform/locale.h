#pragma once

#include <optional>
#include <string>
#include <vector>

namespace platform {

// The languages that the user reads, best first: "pt-BR", "sr-Latn-RS". Empty: the system names none.
std::vector<std::string> ui_languages();

std::optional<std::string> time_zone();  // "Europe/Berlin"

}
