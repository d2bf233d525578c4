#pragma once

#include "discord/model/screening_form.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<ScreeningForm> screening_form(Snowflake guild);  // 404: the guild never had one

// The service sets two of the guild's features by the form: the gate while the form is enabled, and manual approval
// while it asks questions. `enabled` is given only if it changes.
Route<ScreeningForm> save_screening_form(Snowflake guild, const ScreeningForm& before, const ScreeningForm& edited,
                                         std::optional<bool> enabled);

}
