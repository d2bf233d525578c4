#pragma once

#include <string_view>

namespace toolkit {

class Context;

void set_date_language(Context&, std::string_view locale);  // for DateButton and its calendar; English by default

}
