#pragma once

#include <string_view>

#include "discord/model/activity.h"
#include "discord/model/user.h"
#include "ui/widgets/activity_summary.h"

// One person in the lists beside a channel.
namespace ui::members {

struct Person {
  const User& user;
  std::string_view name;
  Colour colour;  // of the name
  std::string_view status;
  ActivitySummary activity;
  bool faded = false;           // until the pointer is over the row
  const char* crown = nullptr;  // what a crown beside the name says; null: none
  std::string_view boosts_since{};
  const ClientStatus* devices = nullptr;  // null: no icons for them
  bool colours_devices = false;
};

float row_height(float compact);  // with the user's density: up to 12 more than `compact`
Id member_row_id(Snowflake user);
Response draw_member_row(Ui&, float height, const Person&);

Colour name_colour(const User&, std::optional<Colour> of_role);
void draw_group_label(Ui&, std::string_view);  // "Online — 12"

// The panel's background and the line to its left.
void paint_panel(Ui&);

}
