#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/embeds/embed_groups.h"
#include "ui/embeds/media_plan.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

struct Card {
  const Message& message;
  const EmbedGroup& group;
  const MediaPlan& plan;
  bool hidden = false;  // behind a cover
};

std::string footer_text(const Embed&);  // with the card's time

Response draw_card(App&, Ui&, const Card&);

}
