#pragma once

#include <cstdint>
#include <string>

#include "discord/commerce/shop.h"

// Numbers as texts, in the notation of the interface's language.
namespace format {

std::string file_size(uint64_t bytes);               // "900 bytes", "1.5 KB"
std::string decimal(double);                         // one place: "1.5"
std::string thousands(uint64_t count);               // "1,234,567"
std::string price(const discord::commerce::Money&);  // "$19.99", "19.99 CHF", "700 Orbs"

}
