#pragma once

#include <cstdint>
#include <optional>
#include <string>

union SDL_Event;

// What another program drags over the window. SDL reports only files, and only once they have arrived. So this reads
// SDL's system events, each of which comes right before the event that SDL makes of it.
namespace shellglue::x11 {

// Words: a text, or a picture or link of a web page.
enum class Drag : uint8_t { FilesOver, WordsOver, Away, LetGo };
std::optional<Drag> drag(const SDL_Event&);  // none: nothing is dragged, or something of another kind

// The dropped text, or the dropped addresses that aren't files. None: the event is something else.
std::optional<std::string> dropped_words(const SDL_Event&);

}
