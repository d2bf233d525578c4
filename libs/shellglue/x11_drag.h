#pragma once

#include <cstdint>
#include <optional>
#include <string>

union SDL_Event;

// What another program drags over the window. SDL tells only of files, and only when they are there. Read from its
// system events, each of which comes right before the event that SDL makes of it.
namespace shellglue::x11 {

// Words: a text, or a picture or link of a web page.
enum class Drag : uint8_t { FilesOver, WordsOver, Away, LetGo };
std::optional<Drag> drag(const SDL_Event&);  // none: nothing is dragged, or something of another kind

// The text that was let go, or the addresses of what is no file. None: another event.
std::optional<std::string> dropped_words(const SDL_Event&);

}
