#include "shellglue/clipboard.h"

#include <memory>

#include <SDL_clipboard.h>
#include <SDL_error.h>
#include <SDL_stdinc.h>
#include <SDL_video.h>

#include "base/log.h"

namespace shellglue {

std::optional<std::string> SystemClipboard::read() {
  if (!SDL_GetCurrentVideoDriver()) return own_text_;
  if (!SDL_HasClipboardText()) return {};
  const std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
  if (text) return std::string(text.get());
  log::error("shellglue::clipboard", "the clipboard can't be read: {}", SDL_GetError());
  return {};
}

void SystemClipboard::write(const std::string& text) {
  if (!SDL_GetCurrentVideoDriver())
    own_text_ = text;
  else if (SDL_SetClipboardText(text.c_str()) != 0)
    log::error("shellglue::clipboard", "the clipboard can't be written: {}", SDL_GetError());
}

std::optional<std::string> SystemClipboard::read_for_paste() {
  std::optional<std::string> text = read();
  if (!text) return {};
  for (size_t at = 0; (at = text->find("\r\n", at)) != text->npos;) text->erase(at, 1);
  if (text->empty()) return {};
  return text;
}

}
