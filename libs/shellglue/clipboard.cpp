#include "shellglue/clipboard.h"

#include <memory>

#include <SDL_clipboard.h>
#include <SDL_error.h>
#include <SDL_stdinc.h>
#include <SDL_video.h>

#include "base/log.h"
#include "base/text/utf8.h"
#include "platform/clipboard.h"

namespace shellglue {

std::optional<std::string> SystemClipboard::read() {
  if (!SDL_GetCurrentVideoDriver()) return own_text_;
  if (!clipboard::offers_text() || !SDL_HasClipboardText()) return {};
  const std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
  if (text) return text::make_utf8(text.get());  // other programs may write anything there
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
  size_t kept = 0;
  for (size_t i = 0; i < text->size(); ++i)
    if (!std::string_view(*text).substr(i).starts_with("\r\n")) (*text)[kept++] = (*text)[i];
  text->resize(kept);
  if (text->empty()) return {};
  return text;
}

}
