#include "app/file_choice.h"
#include "app/people/profiles.h"
#include "app/toasts.h"
#include "base/merged.h"
#include "base/text/characters.h"
#include "discord/routes/own_account.h"
#include "discord/routes/profiles.h"
#include "store/users.h"
#include "ui/settings/pages.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/text_fields.h"

namespace ui::settings {
namespace {

constexpr char FAILURE[] = "Couldn't save your profile: {e}";

struct ProfileTexts {
  std::string display_name, pronouns, bio;
  bool operator==(const ProfileTexts&) const = default;
};

void adopt_user(App& app, const User& me, AsOf as_of) {
  store::update_user(app.store(), me, as_of);
  app::edit_profiles(app, me.id, [&](UserProfile& profile) {
    profile.user.global_name = me.global_name;
    profile.user.avatar = me.avatar;
  });
}

void save_profile(App& app, const ProfileTexts& before, const ProfileTexts& edited) {
  const bool is_renamed = edited.display_name != before.display_name;
  const auto if_changed = [&](std::string ProfileTexts::* text) {
    return edited.*text != before.*text ? std::optional(edited.*text) : std::nullopt;
  };
  const auto pronouns = if_changed(&ProfileTexts::pronouns), bio = if_changed(&ProfileTexts::bio);
  const auto tell_when_all_is_saved = [left = std::make_shared<int>(is_renamed + (pronouns || bio))](App& app) {
    if (--*left == 0) app::toast(app, "Profile saved.");
  };
  if (is_renamed)
    settings_frame::send(app, routes::set_display_name(text::trim(edited.display_name)), FAILURE,
                         [=](App& app, const User& me, AsOf as_of) {
                           adopt_user(app, me, as_of);
                           tell_when_all_is_saved(app);
                         });
  if (pronouns || bio)
    settings_frame::send(app, routes::change_own_profile(pronouns, bio), FAILURE, [=](App& app) {
      app::edit_profiles(app, app.store()->me->id, [&](UserProfile& profile) {
        if (!profile.user_profile) profile.user_profile.emplace();
        profile.user_profile->pronouns = edited.pronouns;
        profile.user_profile->bio = profile.user.bio = edited.bio;
      });
      tell_when_all_is_saved(app);
    });
}

ProfileTexts merge_texts(const ProfileTexts& before, const ProfileTexts& edited, const ProfileTexts& now) {
  return base::merged_fields(before, edited, now, &ProfileTexts::display_name, &ProfileTexts::pronouns,
                             &ProfileTexts::bio);
}

void upload_avatar(App& app, const app::ChosenPicture& picture) {
  settings_frame::send(app, routes::set_avatar(picture.upload.data_address()), FAILURE,
                       [](App& app, const User& me, AsOf as_of) {
                         adopt_user(app, me, as_of);
                         app::toast(app, "Profile saved.");
                       });
}

void draw_avatar_row(App& app, Ui& ui, const User& me) {
  ui.row([&](Ui& ui) {
    paint_avatar(ui, ui.allocate({80, 80}).rect, me);
    ui.space(16);
    // Uploading a photo may take minutes.
    if (button(ui, "Change Avatar", {.busy = settings_frame::is_sending(app, routes::set_avatar({}))}).clicked())
      app::choose_picture(app, "Change Avatar", {.longest_side = 1024, .most_bytes = 8 << 20}, upload_avatar);
  });
}

void draw_profile(App& app, Ui& ui) {
  const auto& me = app.store()->me;
  if (!me) return;
  const auto opening = uint32_t(settings_frame::note_load(app, routes::user_profile(me->id, {})));
  const auto profile = app::load_profile(app, me->id, {}, opening);
  if (not_loaded(ui, profile)) return;
  const ProfileMeta saved = profile->user_profile.value_or(ProfileMeta{});
  auto& texts =
      settings_frame::draft(app, ProfileTexts{me->global_name, saved.pronouns, saved.bio}, save_profile, merge_texts);

  draw_avatar_row(app, ui, *me);
  ui.space(20);
  const TextField fields[] = {
      {.text = texts.display_name,
       .id = Id::of("own_display_name"),
       .label = "Display Name",
       .hint = me->username,
       .limit = 32},
      {.text = texts.pronouns,
       .id = Id::of("own_pronouns"),
       .label = "Pronouns",
       .hint = "Add your pronouns",
       .limit = 40},
      {.text = texts.bio, .id = Id::of("own_bio"), .label = "About Me", .rows = 4, .limit = 190},
  };
  for (const TextField& field : fields) text_field(ui, field);
}

constexpr settings_frame::Section SECTIONS[] = {
    {"Main Profile", draw_profile, {"Change Avatar", "Display Name", "Pronouns", "About Me"}},
};

}

constexpr settings_frame::Page PROFILES_PAGE{
    .key = "PROFILES", .title = "Profiles", .icon = icons::EDIT, .sections = SECTIONS};

}
