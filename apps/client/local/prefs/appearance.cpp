#include "local/prefs/appearance.h"

#include "base/json/record.h"

namespace prefs {
namespace {

using json::field;

constexpr json::Fields appearance_fields{
    field<&Appearance::zoom>("zoom"),
    field<&Appearance::sidebar_width>("sidebar_width"),
    field<&Appearance::ui_density>("ui_density"),
    field<&Appearance::windows_title_bar>("windows_title_bar"),
    field<&Appearance::frame_checked>("frame_checked"),
    field<&Appearance::locale>("locale"),
    field<&Appearance::hour24>("hour24"),
    field<&Appearance::toast_seconds>("toast_seconds"),
    field<&Appearance::theme_color>("theme_color"),
    field<&Appearance::theme_dark>("theme_dark"),
    field<&Appearance::theme_follow_device>("theme_follow_device"),
    field<&Appearance::sync_theme>("sync_theme"),
    field<&Appearance::saturation>("saturation"),
    field<&Appearance::saturation_custom>("saturation_custom"),
    field<&Appearance::high_contrast>("high_contrast"),
    field<&Appearance::contrast_sync>("contrast_sync"),
    field<&Appearance::reduced_motion>("reduced_motion"),
    field<&Appearance::reduced_motion_sync>("reduced_motion_sync"),
    field<&Appearance::open_animations>("open_animations"),
    field<&Appearance::switch_icons>("switch_icons"),
    field<&Appearance::role_colors>("role_colors"),
    field<&Appearance::name_styles>("name_styles"),
    field<&Appearance::profile_themes>("profile_themes"),
};

}

const json::Table Appearance::table = json::table<appearance_fields>;

}
