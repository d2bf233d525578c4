#pragma once

#include <string_view>

namespace toolkit {

class Context;

// The toolkit's own buttons and sliders without a text have English names, unless the program translates them.
using Translate = std::string_view (*)(const char* english);
void translate_with(Context&, Translate);
std::string_view translate(Context&, const char* english);

}
