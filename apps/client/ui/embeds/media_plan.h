#pragma once

#include <string>
#include <string_view>

#include "discord/model/embed.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

// Which of an embed's media are shown, and as what. Good as long as the embed.
struct MediaPlan {
  std::string poster;     // a still picture that stands for them; empty: there is none
  std::string_view kind;  // of the embed
  const EmbedMedia* large = nullptr;
  const EmbedMedia* thumbnail = nullptr;  // small, beside the text
  const EmbedMedia* video = nullptr;      // one that can be played
};
MediaPlan plan_media(const Embed&);

std::string still_of_video(const EmbedMedia&);  // by the service; empty: it has none

// How large its media may get.
Vec2 largest_size(const Embed&, const MediaPlan&);

}
