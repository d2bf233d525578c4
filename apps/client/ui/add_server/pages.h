#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <tuple>

#include "base/opening.h"
#include "discord/routes/guild_templates.h"
#include "media/picture_preview.h"
#include "ui/widgets/names.h"

namespace ui::add_server {

enum class AddServerPage : uint8_t { Start, Intent, Customize, Join };

struct ChosenIcon {
  std::string data_uri;  // empty: none was chosen
  std::unique_ptr<media::PicturePreview> preview;
};

struct AddServerState {
  bool is_open = false;
  AddServerPage page = AddServerPage::Start;
  discord::routes::GuildTemplate from{};
  std::string name{}, invite{};
  ChosenIcon icon{};
  std::string error{};
  base::Opening opening{};
};

// What a page asks the dialog to do. The pages lead to each other by themselves.
enum class AddServerResult : uint8_t { None, PickIcon, Create, Join };

AddServerResult draw_page(Ui&, AddServerState&);

}
