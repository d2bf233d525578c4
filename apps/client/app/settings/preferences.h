#pragma once

#include <filesystem>

// The records of local/prefs are states of the application: app.state<prefs::Chat>().compact. After changing one, call
// save.
namespace app {
class App;
}
namespace toolkit {
class Context;
}

namespace prefs {

void load(app::App&, const std::filesystem::path& file);  // prefs.json; until then nothing is saved
void save(app::App&);  // and applies: the next frame shows the change. The file follows when the changes stop
void write_changes(app::App&, toolkit::Context&);  // each frame: half a second after the last one
void finish(app::App&);                            // before the program ends
void tell_unsaved(app::App&, toolkit::Context&);   // each frame: while the disk takes no settings, a notice says so
void apply(app::App&);

}
