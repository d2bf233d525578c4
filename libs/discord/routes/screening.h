#pragma once

#include "discord/model/screening_form.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<ScreeningForm> screening_form(Snowflake guild);  // 404: the guild never had one

// The service sets the guild's features by it: the gate while it is enabled, manual approval while it asks questions.
// `enabled` is given if it changes.
Route<ScreeningForm> save_screening_form(Snowflake guild, const ScreeningForm& before, const ScreeningForm& edited,
                                         std::optional<bool> enabled);

}
