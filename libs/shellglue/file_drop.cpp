/*
 * Collects what SDL reports of a drop and sends it as one Arrival under the number given when the
 * drop began, or without content if it takes too long.
 */
#include "shellglue/file_drop.h"

#include <filesystem>
#include <utility>

#include <SDL_events.h>
#include <SDL_stdinc.h>

#include "shellglue/clipboard.h"

namespace shellglue {

using toolkit::event::Arrival, toolkit::event::Paste;

void FileDrop::end(std::optional<Paste> content) {
  // Clearing the number makes a drop end once; for none or 0 nothing is sent.
  const uint64_t number = std::exchange(number_, {}).value_or(0);
  if (number) arrivals_.emplace_back(Arrival{number, std::move(content)});
}

void FileDrop::let_go(double now) {
  // Whoever still waits for an earlier drop gets an empty answer.
  end({});
  new_ = number_ = new_arrival();
  since_ = now;
  content_ = {};
}

std::optional<uint64_t> FileDrop::take_new() {
  return std::exchange(new_, {});
}

std::vector<toolkit::Event> FileDrop::take_arrivals(double now) {
  constexpr double PATIENCE = 10;  // seconds, as for a paste
  if (number_ && now - since_ > PATIENCE) {
    end({});
    // Since 0 is still a value, late files don't start a new drop in translate().
    number_ = 0;  // in case the files arrive after all
  }
  return std::exchange(arrivals_, {});
}

void FileDrop::bring(std::string words) {
  content_.text = std::move(words);
}

void FileDrop::translate(const SDL_Event& event, double now) {
  if (event.drop.file && event.type == SDL_DROPFILE) {
    if (!number_) let_go(now);
    const std::filesystem::path path = event.drop.file;
    content_.files.push_back({.path = path, .name = path.filename()});
  }
  if (event.drop.file && event.type == SDL_DROPTEXT) {
    if (!number_) let_go(now);
    bring(event.drop.file);
  }
  // SDL leaves this string to the receiver. Path and text were copied above, and null is allowed.
  SDL_free(event.drop.file);
  if (event.type == SDL_DROPCOMPLETE) end(std::exchange(content_, {}));
}

}
