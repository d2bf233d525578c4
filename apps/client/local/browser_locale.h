#pragma once

#include <string>
#include <string_view>
#include <vector>

// Which languages and time zone the client names to the service: those that a browser on this machine would.
namespace browser_locale {

void init();  // once, before the first request

// What the login page says of its browser; remembered for later starts. Interface thread.
void apply_page_report(std::string_view json);

// What a browser sends for a system in that language; separate for its test.
std::vector<std::string> browser_languages(std::string_view ui_language);

}
