#pragma once

#include "ui/server_settings/safety/audit_sentences.h"

namespace ui::server_settings {

inline constexpr float AUDIT_ROW_HEIGHT = 60;

bool draw_audit_row(Ui&, const AuditScene&, Id, bool is_expanded);  // true: its details are to be shown or hidden
Response draw_audit_details(Ui&, const AuditLogEntry&);             // attaches to the row above it

}
