#pragma once

#include "ui/forum/post_card.h"
#include "ui/widgets/names.h"

// The two looks of a post's card. Their heights are known beforehand, so that only visible cards need to be made.
namespace ui::forum {

float list_card_height(bool has_tags);
void paint_list_card(Ui&, const Rect&, const PostCard&, bool is_lit);

float gallery_card_height(float width);
void paint_gallery_card(Ui&, const Rect&, const PostCard&, bool is_lit);

}
