#include "shellglue/clipboard.h"

#include <memory>
#include <mutex>
#include <thread>

#include <SDL_clipboard.h>
#include <SDL_error.h>
#include <SDL_stdinc.h>
#include <SDL_video.h>
#include <pthread.h>

#include "base/log.h"
#include "base/text/utf8.h"

namespace shellglue {
namespace {

std::string text_of_sdl() {
  const std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
  if (text) return text::make_utf8(text.get());
  log::error("shellglue::clipboard", "the clipboard can't be read: {}", SDL_GetError());
  return {};
}

void end_lines_with_lf(std::string& text) {
  size_t kept = 0;
  for (size_t i = 0; i < text.size(); ++i)
    if (!std::string_view(text).substr(i).starts_with("\r\n")) text[kept++] = text[i];
  text.resize(kept);
}

}

struct SystemClipboard::Answer {
  std::mutex lock;
  std::optional<clipboard::Copied> copied;
};

void SystemClipboard::write(const std::string& text) {
  if (!SDL_GetCurrentVideoDriver())
    own_text_ = text;
  else if (SDL_SetClipboardText(text.c_str()) != 0)
    log::error("shellglue::clipboard", "the clipboard can't be written: {}", SDL_GetError());
}

void SystemClipboard::ask(std::function<void()> answered) {
  if (answer_) return;
  answer_ = std::make_shared<Answer>();
  asked_ = std::chrono::steady_clock::now();
  const char* const driver = SDL_GetCurrentVideoDriver();
  if (!driver || driver != std::string_view("x11")) {
    answer_->copied = {.text = driver ? text_of_sdl() : own_text_};
    return;
  }
  std::thread([answer = answer_, answered = std::move(answered)] {
    pthread_setname_np(pthread_self(), "talverno-paste");
    clipboard::Copied copied = clipboard::read();
    {
      const std::scoped_lock held(answer->lock);
      answer->copied = std::move(copied);
    }
    answered();
  }).detach();
}

bool SystemClipboard::is_late() const {
  constexpr std::chrono::milliseconds PATIENCE{500};
  return answer_ && std::chrono::steady_clock::now() - asked_ > PATIENCE;
}

bool SystemClipboard::has_answer() const {
  if (!answer_) return false;
  const std::scoped_lock held(answer_->lock);
  return answer_->copied.has_value();
}

std::optional<clipboard::Copied> SystemClipboard::take_answer() {
  if (!has_answer()) return {};
  clipboard::Copied copied = std::move(*std::exchange(answer_, nullptr)->copied);
  end_lines_with_lf(copied.text);
  return copied;
}

}
