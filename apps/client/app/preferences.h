#pragma once

#include <filesystem>

// The records of local/prefs are states of the application: app.state<prefs::Chat>().compact. Whoever changes one
// saves.
namespace app {
class App;
}

namespace prefs {

void load(app::App&, const std::filesystem::path& file);  // prefs.json; before it nothing is saved
void save(app::App&);                                     // and applies: the next frame shows the change
void apply(app::App&);

}
