#pragma once

#include "backend/commands/messages.h"
#include "backend/task_context.h"
#include "store/as_of.h"

// How far each channel is read. Marks leave in the order in which they were made, one request at a time, and are sent
// until the service has them. Of a channel's marks only the last one counts, whatever made it.
namespace backend {

net::Task<> ack_task(TaskContext, commands::AckMessage);
net::Task<> ack_many_task(TaskContext, commands::AckMessages);
net::Task<> mark_unread_task(TaskContext, commands::MarkUnread);

void put_read_marks(const TaskContext&, store::Store&);  // READY may have been made before the service took them
void forget_answered_marks(const TaskContext&);          // the next READY knows of those
void read_mark_told(const TaskContext&, std::string_view message_ack);  // what another device has said since counts

}
