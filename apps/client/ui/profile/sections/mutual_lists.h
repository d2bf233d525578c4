#pragma once

#include <string>

#include "ui/profile/shown_person.h"

// The friends and servers that the user has in common with somebody.
namespace ui::profile {

size_t mutual_friends(const UserProfile&);  // the service may count more than it lists
std::string count_label(size_t count, const char* none, const char* one, const char* many);

// Both need a profile that is loaded.
void draw_mutual_friends(App&, Ui&, const ShownPerson&);
void draw_mutual_servers(App&, Ui&, const ShownPerson&);

}
