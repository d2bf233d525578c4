/*
 * Turns the action numbers of Discord's audit log into what the client shows for them: a tone, a
 * title and a sentence with placeholders. One constant table serves both functions, one handing
 * out the whole of it and the other finding the row for a number. Numbers without a row share a
 * fallback entry that stands outside the table, so a lookup gives a usable result for every
 * number. What both functions return refers to constants that last as long as the program, so
 * callers may keep it.
 */
#include "ui/server_settings/safety/audit_actions.h"

#include <algorithm>

namespace ui::server_settings {
namespace {

using enum AuditTone;

// Each row has the number, tone, title and sentence in that order. The numbers are Discord's and
// must match what its API sends, so they can't be renumbered to close gaps. Sentences keep their
// placeholders in braces; nothing here fills them in. Rows whose sentence has {name} also carry a
// noun such as "an emoji", except for the threads, which leave it at its default. Some rows have a
// null title but still a full sentence. Several numbers may share one sentence, as 163 to 167 do,
// but a number should appear once, since a lookup stops at the first match.
constexpr AuditAction ACTIONS[] = {
    {1, Changed, "Update Server", "{actor} updated the server"},
    {10, Added, "Create Channel", "{actor} created a text channel {channel}"},
    {11, Changed, "Update Channel", "{actor} updated the channel {channel}"},
    {12, Removed, "Delete Channel", "{actor} removed {channel}"},
    {13, Added, "Create Channel Permissions", "{actor} added permission overrides for {subject} in {channel}"},
    {14, Changed, "Update Channel Permissions", "{actor} updated permission overrides for {subject} in {channel}"},
    {15, Removed, "Delete Channel Permissions", "{actor} removed permission overrides for {subject} from {channel}"},
    {20, Removed, "Kick Member", "{actor} kicked {user}"},
    {21, Removed, "Prune Members", "{actor} pruned {members} members for {days} days of inactivity"},
    {22, Removed, "Ban Member", "{actor} banned {user}"},
    {23, Added, "Unban Member", "{actor} revoked the ban for {user}"},
    {24, Changed, "Update Member", "{actor} updated {user}"},
    {25, Changed, "Update Member Roles", "{actor} updated roles for {user}"},
    {26, Changed, "Move Member", "{actor} moved {count} members to {place}"},
    {27, Removed, "Disconnect Member", "{actor} disconnected {count} members from voice"},
    {28, Added, "Add Bot", "{actor} added {user} to the server"},
    {30, Added, "Create Role", "{actor} created the role {role}"},
    {31, Changed, "Update Role", "{actor} updated the role {role}"},
    {32, Removed, "Delete Role", "{actor} deleted the role {role}"},
    {40, Added, "Create Invite", "{actor} created an invite {code}"},
    {41, Changed, "Update Invite", "{actor} updated the invite {code}"},
    {42, Removed, "Delete Invite", "{actor} deleted the invite {code}"},
    {50, Added, "Create Webhook", "{actor} created the webhook {name}", "a webhook"},
    {51, Changed, "Update Webhook", "{actor} updated the webhook {name}", "a webhook"},
    {52, Removed, "Delete Webhook", "{actor} deleted the webhook {name}", "a webhook"},
    {60, Added, "Create Emoji", "{actor} created the emoji {name}", "an emoji"},
    {61, Changed, "Update Emoji", "{actor} updated the emoji {name}", "an emoji"},
    {62, Removed, "Delete Emoji", "{actor} deleted the emoji {name}", "an emoji"},
    {72, Removed, "Delete Message", "{actor} deleted a message by {user} in {place}"},
    {73, Removed, "Bulk Delete Messages", "{actor} deleted {count} messages in {channel}"},
    {74, Added, "Pin Message", "{actor} pinned a message by {user} in {place}"},
    {75, Changed, "Unpin Message", "{actor} unpinned a message by {user} in {place}"},
    {80, Added, "Add Integration", "{actor} added an integration for {name}", "an app"},
    {81, Changed, "Update Integration", "{actor} updated the integration {name}", "an app"},
    {82, Removed, "Remove Integration", "{actor} removed the integration {name}", "an app"},
    {83, Added, "Start Stage", "{actor} started the stage {topic}"},
    {84, Changed, "Update Stage", "{actor} updated the stage {topic}"},
    {85, Removed, "End Stage", "{actor} ended the stage {topic}"},
    {90, Added, "Create Sticker", "{actor} created the sticker {name}", "a sticker"},
    {91, Changed, "Update Sticker", "{actor} updated the sticker {name}", "a sticker"},
    {92, Removed, "Delete Sticker", "{actor} deleted the sticker {name}", "a sticker"},
    {100, Added, "Create Event", "{actor} created the event {name}", "an event"},
    {101, Changed, "Update Event", "{actor} updated the event {name}", "an event"},
    {102, Removed, "Cancel Event", "{actor} deleted the event {name}", "an event"},
    {110, Added, "Create Thread", "{actor} created a thread {name}"},
    {111, Changed, "Update Thread", "{actor} updated the thread {name}"},
    {112, Removed, "Delete Thread", "{actor} deleted the thread {name}"},
    {121, Changed, "Update Command Permissions", "{actor} updated command permissions for {name}", "an app"},
    {130, Added, "Create Sound", "{actor} uploaded the sound {name}", "a sound"},
    {131, Changed, "Update Sound", "{actor} updated the sound {name}", "a sound"},
    {132, Removed, "Delete Sound", "{actor} deleted the sound {name}", "a sound"},
    {140, Added, "Create AutoMod Rule", "{actor} created the AutoMod rule {name}", "a rule"},
    {141, Changed, "Update AutoMod Rule", "{actor} updated the AutoMod rule {name}", "a rule"},
    {142, Removed, "Delete AutoMod Rule", "{actor} deleted the AutoMod rule {name}", "a rule"},
    {143, Removed, "AutoMod Block Message", "{actor} blocked a message by {user}"},
    {144, Changed, "AutoMod Flag to Channel", "{actor} flagged a message by {user}"},
    {145, Removed, "AutoMod Timeout Member", "{actor} timed out {user}"},
    {150, Changed, nullptr, "{actor} asked to turn on server subscriptions"},
    {151, Changed, nullptr, "{actor} accepted the server subscription terms"},
    {163, Changed, nullptr, "{actor} updated onboarding"},
    {164, Changed, nullptr, "{actor} updated onboarding"},
    {165, Changed, nullptr, "{actor} updated onboarding"},
    {166, Changed, nullptr, "{actor} updated onboarding"},
    {167, Changed, nullptr, "{actor} updated onboarding"},
    {190, Changed, nullptr, "{actor} updated the server guide"},
    {191, Changed, nullptr, "{actor} updated the server guide"},
    {192, Added, "Set Voice Channel Status", "{actor} set the status of {channel}"},
    {193, Removed, "Clear Voice Channel Status", "{actor} cleared the status of {channel}"},
};

// Stands in for numbers that the table lacks, such as 29. Its sentence has a {number} placeholder,
// so that the reader at least learns which action it was. That number has to come from the log
// entry itself, because the type here is always 0. It has no title, and being outside ACTIONS it
// isn't among the rows that audit_actions returns.
constexpr AuditAction UNKNOWN{0, Changed, nullptr, "{actor} made a change (action {number})"};

}

// Gives a view of the table without copying it, in the order written above. It includes the rows
// with a null title, so a caller must check the pointer before using it as text.
std::span<const AuditAction> audit_actions() {
  return ACTIONS;
}

const AuditAction& audit_action_of(uint64_t type) {
  // Compares the number with the type of one row after another, so the table needn't be sorted and
  // a new row may go anywhere. For 22 this stops at the ban; for 2 it runs to the end.
  const auto found = std::ranges::find(ACTIONS, type, &AuditAction::type);
  // The end must be checked before the iterator is dereferenced, as it points past the last row.
  // Both branches are constants with static lifetime, so the reference returned stays valid. A
  // caller that has to tell a known action from an unknown one can look at the type, which is 0
  // just for the fallback.
  return found == std::end(ACTIONS) ? UNKNOWN : *found;
}

}
