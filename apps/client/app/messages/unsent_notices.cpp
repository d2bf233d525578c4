#include "app/messages/unsent_notices.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include <fmt/ranges.h>

#include "app/messages/chat_sight.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/names.h"

namespace app {
namespace {

struct ToldUnsent {
  std::vector<std::string> places;
};

bool is_unseen(const SentMessage& sent) {
  return sent.state == SentMessage::Failed && !sent.is_seen;
}

void tell_lost_files(App& app, Snowflake channel, const std::string& place, std::vector<std::string> files) {
  if (files.empty()) return;
  const auto text = i18n::translate_format("Attach again in {place}: {files}",
                                           {{"place", place}, {"files", fmt::format("{}", fmt::join(files, ", "))}});
  toast_until_closed(app, text, toolkit::Id::of("lost_files", channel));
}

}

void tell_unsent(App& app, toolkit::Context&) {
  constexpr toolkit::Id NOTICE = toolkit::Id::of("unsent");
  std::vector<std::string> places;
  for (auto& [id, draft] : own_drafts(app)) {
    const store::Channel* channel = store::channel(app.store(), id);
    if (!channel) continue;  // app/lost_places.h tells of its words
    const std::string place(store::channel_display_name(app.store(), *channel));
    tell_lost_files(app, id, place, std::exchange(draft.lost_files, {}));
    if (chat_in_sight(app) == id)
      for (SentMessage& sent : draft.sent) sent.is_seen = sent.state == SentMessage::Failed;
    if (std::ranges::none_of(draft.sent, is_unseen)) continue;
    load_messages(app, id);  // it may have arrived after all
    const store::HistoryState& history = *store::history(app.store(), id);
    if (!history.is_complete() && history.load_error.empty()) return;
    places.push_back(place);
  }
  auto& told = app.state<ToldUnsent>().places;
  if (std::exchange(told, places) == places) return;
  if (places.empty()) return close_toast(app, NOTICE);
  const std::string names = fmt::format("{}", fmt::join(places, ", "));
  toast_until_closed(app, i18n::translate_format("What you wrote in {places} wasn't sent.", {{"places", names}}),
                     NOTICE);
}

}
