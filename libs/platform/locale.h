#pragma once

#include <optional>
#include <string>
#include <vector>

namespace platform {

// What the user reads, the best first: "pt-BR", "sr-Latn-RS". Empty: the system has no wish.
std::vector<std::string> ui_languages();

std::optional<std::string> time_zone();  // "Europe/Berlin"

}
