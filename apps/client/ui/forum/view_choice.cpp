/*
 * Merges the stored choices for a forum with the forum's own defaults, and changes or erases those
 * choices. They are keyed by the forum's id as text, and both writers save the preferences at
 * once.
 */
#include "ui/forum/view_choice.h"

#include "app/settings/preferences.h"

namespace ui::forum {

using namespace discord::model;

View view_of(App& app, const Channel& forum) {
  constexpr uint8_t BY_CREATION = 1, GALLERY = 2;
  const auto& views = app.state<prefs::Forums>().forum_views;
  const auto found = views.find(to_string(forum.id));
  const prefs::ForumView chosen = found == views.end() ? prefs::ForumView{} : found->second;
  // A stored false beats a default of true, as only an unset choice falls back. Media channels are
  // galleries whatever was stored.
  return {.by_creation = chosen.by_creation.value_or(forum.default_sort_order == BY_CREATION),
          .gallery = forum.type == ChannelType::Media || chosen.gallery.value_or(forum.default_forum_layout == GALLERY),
          .match_all = chosen.match_all.value_or(forum.default_tag_setting == "match_all")};
}

void choose_view(App& app, Snowflake forum, std::optional<bool> prefs::ForumView::* choice, bool value) {
  // Creates the entry if there is none; choices not set here keep following the forum.
  app.state<prefs::Forums>().forum_views[to_string(forum)].*choice = value;
  prefs::save(app);
}

void reset_view(App& app, Snowflake forum) {
  app.state<prefs::Forums>().forum_views.erase(to_string(forum));
  prefs::save(app);
}

}
