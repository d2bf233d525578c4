/*
 * Reads and writes the desktop's clipboard, and turns what was read into pastes with LF line ends
 * and, where possible, PNG in place of BMP. A question is stored with a shared reading, which is
 * filled at once or, under X11, by a detached thread; finished questions are collected later. The
 * reading's mutex guards what that thread shares with the asker. The list of questions has no
 * lock, so one thread must make all calls to a clipboard object.
 */
#include "shellglue/clipboard.h"

#include <algorithm>
#include <mutex>
#include <thread>
#include <utility>

#include <SDL_clipboard.h>
#include <SDL_error.h>
#include <SDL_stdinc.h>
#include <SDL_video.h>
#include <pthread.h>

#include "base/log.h"
#include "base/text/utf8.h"
#include "imaging/decode.h"
#include "imaging/encode.h"
#include "platform/clipboard.h"

namespace shellglue {
namespace {

using std::chrono::steady_clock, toolkit::event::Paste;

std::string text_of_sdl() {
  const std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
  if (text) return text::make_utf8(text.get());
  log::error("shellglue::clipboard", "the clipboard can't be read: {}", SDL_GetError());
  return {};
}

// Closes the gaps in place: kept never passes i, so no unread character is overwritten. "a\r\nb"
// becomes "a\nb", and a lone \r stays.
void end_lines_with_lf(std::string& text) {
  size_t kept = 0;
  for (size_t i = 0; i < text.size(); ++i)
    if (!std::string_view(text).substr(i).starts_with("\r\n")) text[kept++] = text[i];
  text.resize(kept);
}

// Reads again if a picture is damaged, since under Wayland a desktop may deliver a large picture with holes.
std::optional<clipboard::Copied> read_whole() {
  auto copied = clipboard::read();
  // At most three reads in all; the last is returned without another check.
  for (int again = 0; again < 2 && copied && !copied->picture.empty(); ++again) {
    if (imaging::is_too_big(copied->picture) || imaging::decode(copied->picture)) break;
    copied = clipboard::read();
  }
  return copied;
}

// Windows programs offer pictures only as BMP, which the service would treat as a mere file.
void convert_bitmap(clipboard::Copied& copied) {
  if (imaging::format_of(copied.picture) != imaging::Format::Bmp) return;
  const auto picture = imaging::decode(copied.picture);
  if (!picture) return;
  // Replaces the whole content, so text and files go too. If decoding or encoding fails, the BMP
  // is kept.
  if (auto png = imaging::encode_png(*picture)) copied = {.picture = std::move(*png), .picture_name = "image.png"};
}

Paste paste_of(clipboard::Copied copied) {
  // Comes first, so that the name and bytes below are those of the PNG.
  convert_bitmap(copied);
  Paste paste{.text = std::move(copied.text)};
  end_lines_with_lf(paste.text);
  for (const auto& path : copied.files) paste.files.push_back({.path = path, .name = path.filename()});
  if (!copied.picture.empty())
    paste.files.push_back(
        {.name = copied.picture_name, .bytes = std::make_shared<const std::string>(std::move(copied.picture))});
  return paste;
}

}

uint64_t new_arrival() {
  // The first number is 1, which leaves 0 free for FileDrop to mean that nobody waits.
  static uint64_t last = 0;
  return ++last;
}

struct SystemClipboard::Reading {
  std::mutex lock;
  bool is_done = false;
  std::optional<Paste> content;

  void finish(std::optional<clipboard::Copied> copied) {
    // Converted before locking, since has_answer() and take_answers() would otherwise wait while a
    // picture is decoded.
    auto read = copied ? std::optional(paste_of(*std::move(copied))) : std::nullopt;
    const std::scoped_lock held(lock);
    content = std::move(read);
    is_done = true;
  }
};

void SystemClipboard::write(const std::string& text) {
  if (!SDL_GetCurrentVideoDriver())
    own_text_ = text;
  else if (SDL_SetClipboardText(text.c_str()) != 0)
    log::error("shellglue::clipboard", "the clipboard can't be written: {}", SDL_GetError());
}

std::shared_ptr<SystemClipboard::Reading> SystemClipboard::read(std::function<void()> answered) const {
  auto reading = std::make_shared<Reading>();
  const char* const driver = SDL_GetCurrentVideoDriver();
  // The null check must come first, as a string_view can't be compared with a null pointer.
  if (!driver || driver != std::string_view("x11")) {
    // Done before read() returns, so answered isn't called; has_answer() is true right after
    // ask().
    reading->finish(clipboard::Copied{.text = driver ? text_of_sdl() : own_text_});
    return reading;
  }
  // The thread shares ownership of the reading, which may thus outlive the question and the
  // clipboard. What answered refers to must live as long.
  std::thread([reading, answered = std::move(answered)] {
    // Linux allows 15 characters here; this has 14.
    pthread_setname_np(pthread_self(), "talverno-paste");
    reading->finish(read_whole());
    answered();
  }).detach();
  return reading;
}

uint64_t SystemClipboard::ask(std::function<void()> answered) {
  // Holding the keys down while a program is slow asks it again and again, so the last questions share an answer.
  constexpr size_t MOST_READINGS = 8;
  // A ninth question shares the newest reading and its callback; its own is dropped.
  auto reading = open_.size() < MOST_READINGS ? read(std::move(answered)) : open_.back().reading;
  return open_.emplace_back(new_arrival(), std::move(reading), steady_clock::now()).number;
}

bool SystemClipboard::is_late(uint64_t question) const {
  const auto open = std::ranges::find(open_, question, &Question::number);
  // A question that was already taken counts as late too.
  return open == open_.end() || steady_clock::now() - open->asked >= PATIENCE;
}

bool SystemClipboard::has_answer() const {
  return std::ranges::any_of(open_, [](const Question& question) {
    const std::scoped_lock held(question.reading->lock);
    return question.reading->is_done;
  });
}

std::vector<SystemClipboard::Answer> SystemClipboard::take_answers() {
  std::vector<Answer> answers;
  std::erase_if(open_, [&](const Question& question) {
    const std::scoped_lock held(question.reading->lock);
    // Copied, not moved, because several questions may share this reading.
    if (question.reading->is_done) answers.push_back({question.number, question.reading->content});
    return question.reading->is_done;
  });
  return answers;
}

}
