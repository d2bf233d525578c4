#include "app/awaited_channels.h"

#include <algorithm>
#include <map>
#include <utility>

#include "app/messages/drafts.h"
#include "app/messages/outbox.h"
#include "app/messages/read_marks.h"
#include "app/messages/removal.h"
#include "app/navigation.h"
#include "app/sending.h"
#include "app/toasts.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "discord/routes/channels.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "store/read_states.h"
#include "store/users.h"

namespace app {
namespace {

using discord::model::ChannelType, discord::model::User;

struct Awaited {
  Channel channel;
  std::optional<Snowflake> message;  // of a thread: the one to jump to
  Place left;                        // where the user was
};

struct AwaitedChannels {
  std::map<Snowflake, Awaited> by_id;
  std::map<Snowflake, Snowflake> own_ids;  // of the channels that have arrived
};

void await(App& app, Channel channel, std::optional<Snowflake> message = {}) {
  const Snowflake id = channel.id;
  auto& awaited = app.state<AwaitedChannels>();
  awaited.own_ids.erase(id);
  awaited.by_id[id] = {std::move(channel), message, place(app)};
  store::touch_channel_messages(app.store(), id);  // so that the list shows as loading
}

// The channel is known from now on, by its own id.
void arrive(App& app, Snowflake awaited, Snowflake channel) {
  app.state<AwaitedChannels>().by_id.erase(awaited);
  if (awaited != channel) {
    for (const SentMessage& sent : draft(app, awaited).outbox.sent)
      store::remove_message(app.store(), awaited, store::copy_id(sent.message.nonce), AsOf::mine());
    move_draft(app, awaited, channel);
    app.state<AwaitedChannels>().own_ids[awaited] = channel;
  }
  if (place(app).channel == awaited) rename_open_channel(app, channel);
  post_waiting(app, channel);
}

// Puts what should have been sent there back into its message box. False: there was nothing.
bool give_back(App& app, Snowflake awaited) {
  const auto& sent = draft(app, awaited).outbox.sent;
  const bool is_any = !sent.empty();
  while (!sent.empty()) take_back(app, awaited, sent.back().message.nonce);  // each goes in front of the others
  return is_any;
}

void give_up(App& app, Snowflake id) {
  const auto awaited = app.state<AwaitedChannels>().by_id.extract(id);
  if (!awaited) return;
  if (give_back(app, id))
    toast(app, "Your message wasn't sent. It will be in the message box when you open the conversation.");
  if (place(app).channel == id) return_to(app, awaited.mapped().left);
}

void ask_for(App&, const Channel&);

void opening_answered(App& app, Snowflake awaited, const ApiResult<json::Value>& answer, AsOf as_of) {
  const json::Value record = answer.value_or(json::Value());
  json::Reader reader = json::lenient(record);
  const auto id = reader.get<Snowflake>("id");
  const bool is_known = answer && store::apply_channel_update(app.store(), reader, as_of);
  const auto& all = app.state<AwaitedChannels>().by_id;
  const auto found = all.find(awaited);
  if (found == all.end()) return;
  const char* failure =
      found->second.channel.type == ChannelType::Dm ? "Couldn't open DM: {e}" : "Couldn't open the thread: {e}";
  if (failed(app, answer, failure)) return give_up(app, awaited);
  if (id.value && !store::channel(app.store(), id)) return ask_for(app, found->second.channel);  // it has gone since
  // The right to see it may have gone while the answer was on its way.
  if (!is_known || !store::allows(app.store(), id, discord::model::VIEW_CHANNEL)) return give_up(app, awaited);
  const auto message = found->second.message;
  arrive(app, awaited, id);
  if (message && place(app).channel == id) jump_to_message(app, id, *message);
}

// Repeated until it is answered, since the user may already be writing there. Asking again is harmless: a conversation
// is only ever made once.
void ask_for(App& app, const Channel& channel) {
  const bool is_conversation = channel.type == ChannelType::Dm;
  const auto answered = [id = channel.id](App& app, const ApiResult<json::Value>& answer, AsOf as_of) {
    opening_answered(app, id, answer, as_of);
  };
  // As a change of mine, its answer wins over an earlier closing of the same conversation.
  const auto change = is_conversation ? std::optional(store::begin_change(app.store())) : std::nullopt;
  auto call = is_conversation ? routes::open_conversation({channel.id}) : routes::channel(channel.id);
  call.record = conversation_record(channel);
  send(app, call, answer_key(app, answered, {}, change), Tries::UntilAnswered);
}

}

const Channel* awaited_channel(App& app, Snowflake id) {
  const auto& awaited = app.state<AwaitedChannels>().by_id;
  const auto found = awaited.find(id);
  return found == awaited.end() ? nullptr : &found->second.channel;
}

Snowflake own_id(App& app, Snowflake channel) {
  const auto& ids = app.state<AwaitedChannels>().own_ids;
  const auto found = ids.find(channel);
  return found == ids.end() ? channel : found->second;
}

std::string conversation_record(const Channel& conversation) {
  return conversation.recipients.empty() ? std::string() : to_string(conversation.recipients[0].id);
}

Snowflake conversation_with(App& app, Snowflake user) {
  if (const Channel* known = store::direct_message_with(app.store(), user)) return known->id;
  if (awaited_channel(app, user)) return user;
  const auto known = app.store()->users.find(user);
  const bool is_known = known != app.store()->users.end();
  await(app, {.id = user, .type = ChannelType::Dm, .recipients = {is_known ? known->second : User{.id = user}}});
  ask_for(app, *awaited_channel(app, user));
  return user;
}

void close_conversation(App& app, Snowflake channel) {
  const Channel* known = store::channel(app.store(), channel);
  if (!known) return;
  const AsOf undo = AsOf::taken_back(app.store());
  const auto answered = [gone = *known, undo](App& app, const ApiResult<json::Value>& answer) {
    const auto open_again = [gone](App& app) {
      if (!gone.recipients.empty())
        ask_for(app, {.id = gone.recipients[0].id, .type = ChannelType::Dm, .recipients = gone.recipients});
    };
    if (failed(app, answer, "Couldn't close the conversation: {e}")) {
      store::put_message_request(app.store(), gone, gone.is_message_request, undo);
      return open_again(app);
    }
    constexpr std::chrono::seconds LONGEST{20};
    // A new message may have reached the service just before it closed the conversation, which is already gone here:
    // then it opens again. My own messages don't count, since they are read once the gateway has reported them.
    const auto caught_up = [=, newest = discord::model::id_from((*answer)["last_message_id"])](App& app, auto&&) {
      const Snowflake read_to = store::read_up_to(app.store(), gone);
      if (newest > std::max(gone.last_message_id.value_or(Snowflake{}), read_to)) open_again(app);
    };
    send_command(app.link(), commands::CatchUp{answer_key(app, caught_up), LONGEST});
  };
  auto closing = routes::close_conversation(channel);
  closing.record = conversation_record(*known);
  closing.is_for_now = true;  // much later somebody may be writing there again
  request(app, closing, answered);
  remove_channel(app, channel, AsOf::mine());
}

void open_unknown_thread(App& app, Snowflake thread, std::optional<Snowflake> message) {
  await(app, {.id = thread, .type = ChannelType::PublicThread}, message);
  open_channel(app, thread);
  ask_for(app, *awaited_channel(app, thread));
}

std::optional<Channel> thread_on_show(App& app) {
  const store::Channel* open = store::channel(app.store(), place(app).channel.value_or(Snowflake{}));
  return open && is_thread(open->type) ? std::optional(*open) : std::nullopt;
}

void reopen_thread(App& app, const Channel& thread) {
  if (store::channel(app.store(), thread.id)) return;
  store::put_back_channel(app.store(), thread, AsOf::mine());
  request(app, routes::channel(thread.id),
          [id = thread.id](App& app, const ApiResult<json::Value>& answer, AsOf as_of) {
            const int status = answer ? 200 : answer.error().status;
            if (status == 404 || status == 403) return remove_channel(app, id, as_of);
            if (!answer) return;
            json::Reader reader = json::lenient(*answer);
            store::apply_channel_update(app.store(), reader, as_of);
          });
}

void conversation_opened(App& app, Snowflake channel) {
  const store::Channel* conversation = store::channel(app.store(), channel);
  if (!conversation || conversation->type != ChannelType::Dm || conversation->recipients.empty()) return;
  const Snowflake user = conversation->recipients[0].id;
  if (awaited_channel(app, user) || own_drafts(app).contains(user)) arrive(app, user, channel);
}

void stop_awaiting(App& app) {
  for (const auto& [id, awaited] : std::exchange(app.state<AwaitedChannels>().by_id, {}))
    for (SentMessage& sent : draft(app, id).outbox.sent) sent.state = SentMessage::Failed;
}

}
