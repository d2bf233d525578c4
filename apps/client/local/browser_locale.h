#pragma once

#include <string>
#include <string_view>
#include <vector>

// The languages and time zone that the client names to the service: the same as a browser on this machine would.
namespace browser_locale {

void init();  // once, before the first request

// Takes what the login page reports about its browser, and remembers the languages for later starts. Call it on the
// interface's thread.
void apply_page_report(std::string_view json);

// What a browser sends for a system in that language; separate for its test.
std::vector<std::string> browser_languages(std::string_view ui_language);

}
