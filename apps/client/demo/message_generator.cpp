/*
 * Plays a fixed list of scenes in one channel, over and over: someone types, writes a message and
 * then leaves, edits or deletes it. Edits and deletions take the same path as the user's own
 * commands, so the store and the events agree. After the first 8 seconds, a scene takes 2 + 5 + 8
 * = 15 seconds, and the six of them 90.
 */
#include "demo/message_generator.h"

#include "demo/data/messages.h"
#include "demo/message_answers.h"
#include "demo/message_store.h"

namespace demo {
namespace {

using namespace std::chrono_literals;
using json::object;

constexpr Snowflake GENERAL{12};

// The replacement text is read only for IsEdited, so the other scenes leave it empty.
struct Scene {
  Snowflake author;
  std::string_view text;
  enum Then : uint8_t { Stays, IsEdited, IsDeleted } then = Stays;
  std::string_view edited{};
};

constexpr Scene SCENES[] = {
    {PEBBLE, "just shipped a release build, it idles at 60 MB of RAM 📉", Scene::IsEdited,
     "just shipped a release build, it idles at 45 MB of RAM 📉 (measured properly this time)"},
    {BRISTLE, "i'm going to delete this message before anyone sees it", Scene::IsDeleted},
    {QUILL, "Fun fact: this window is only drawn again when something in it changes."},
    {PEBBLE, "teh octopus has three hearts and still no time for slow software", Scene::IsEdited,
     "the octopus has three hearts and still no time for slow software"},
    {BRISTLE, "sudo make friends", Scene::IsDeleted},
    {QUILL, "Reminder: drink some water 💧"},
};

}

net::Task<> message_generator_task(WorldRef world) {
  co_await pause(world, 8s);
  for (size_t turn = 0;; ++turn) {
    // Starts again after the last scene: with six scenes, turn 7 plays index 1, the second one.
    const Scene& scene = SCENES[turn % std::size(SCENES)];
    dispatch(*world, "TYPING_START", object({{"channel_id", GENERAL}, {"user_id", scene.author}}));
    co_await pause(world, 2s);

    const Snowflake id = make_id(*world);
    const json::Value message = build_message(id, GENERAL, scene.author, scene.text);
    // Has to come before the edit below, which changes the stored version only if it finds one.
    record_message(*world, message);
    dispatch(*world, "MESSAGE_CREATE", message);
    co_await pause(world, 5s);

    if (scene.then == Scene::IsDeleted) delete_message(*world, GENERAL, id);
    if (scene.then == Scene::IsEdited) edit_message(world, {GENERAL, id, std::string(scene.edited)});
    co_await pause(world, 8s);
  }
}

}
