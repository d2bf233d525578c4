#pragma once

#include "store/store.h"
#include "ui/server_settings/safety/automod_form.h"

namespace ui::server_settings {

// The editor of an AutoMod rule, without its buttons.
void draw_rule_fields(Ui&, const store::Store&, Snowflake guild, AutoModRuleForm&);

// Whoever opens it types a new rule's name in place of the suggested one, or more words for an old one.
void begin_rule_fields(Context&, const AutoModRuleForm&);

}
