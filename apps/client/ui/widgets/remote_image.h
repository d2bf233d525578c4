#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "discord/model/snowflake.h"
#include "discord/model/user.h"
#include "ui/widgets/names.h"

// Pictures by address: of people, emoji and attachments.
namespace ui {

std::string user_avatar_url(const User&, int size, bool moving);

// The address of an emoji's picture. `name` is a standard emoji itself or its name, with or without colons. None: there
// is no such emoji.
std::optional<std::string> emoji_image_url(std::optional<Snowflake> custom, std::string_view name, bool animated);

// The part of a picture that shows when it fills the box. What doesn't fit is cut off equally on both sides.
Rect cover_uv(Vec2 picture, Vec2 box);
bool paint_image_fit(Ui&, const Rect&, std::string_view address, const CornerRadii& = {});

// A picture that takes clicks. While it loads, the same picture shows in another size, or blurred as in its hash, or a
// faint box.
Response image_with_placeholder(Ui&, std::string_view address, Vec2 size, float radius,
                                std::string_view thumbhash = {});

// The picture that was right-clicked. The message list notes it, then passes it to the menu or clears the last one.
struct ImageTarget {
  std::string address;  // where it is loaded from
  std::string link;     // what the user copies or opens
};
void remember_image_target(Ui&, const Rect&, std::string_view address, std::string_view link);
void take_image_target(Context&);
std::optional<ImageTarget> image_menu_target(Context&);

bool is_video_url(std::string_view address, std::string_view content_type = {});

}
