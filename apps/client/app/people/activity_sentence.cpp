#include "app/people/activity_sentence.h"

#include "text/i18n.h"

namespace app {

std::string activity_sentence(const discord::model::Activity& activity) {
  const auto named = [&](const char* words) { return i18n::translate_format(words, {{"name", activity.name}}); };
  switch (activity.type) {
    using enum discord::model::ActivityType;
  case Streaming:
    return named("Streaming {name}");
  case Listening:
    return named("Listening to {name}");
  case Watching:
    return named("Watching {name}");
  case Competing:
    return named("Competing in {name}");
  default:
    return named("Playing {name}");
  }
}

}
