#pragma once

#include "store/store.h"
#include "ui/server_settings/safety/automod_form.h"

namespace ui::server_settings {

// The editor of an AutoMod rule, without its buttons.
void draw_rule_fields(Ui&, const store::Store&, Snowflake guild, AutoModRuleForm&);

// Call it when the editor opens: typing then replaces a new rule's suggested name, or adds words to an existing rule.
void begin_rule_fields(Context&, const AutoModRuleForm&);

}
