// Double-clicks every control and holds keys too long, on each sight of testing/sights.cpp: only the control that was
// pressed may react. SIGHT="Pin Message" visits only the sights whose way or sign contains these words.
#include <algorithm>
#include <cstdlib>
#include <set>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "discord/testing/edits.h"
#include "testing/cage.h"
#include "testing/sights.h"
#include "testing/walk.h"
#include "testing/web_views.h"
#include "toolkit/inside.h"
#include "toolkit/widget_details.h"

namespace {

using testing::Sight, testing::SignedIn;
using toolkit::Id, toolkit::Key, toolkit::Rect, toolkit::Vec2, toolkit::WidgetNode, toolkit::testing::Harness;

constexpr std::string_view DRAFT = "half a thought";

// The controls that were used so far, in any client. Those in a dialog count for each sight separately. Of controls
// that are alike, such as rows and emoji, only one is used; with FAST_HAND=all each is.
enum class Alike { BySize, ByKind };
class Used {
 public:
  explicit Used(Alike alike) : alike_(alike) {}
  bool contains(const WidgetNode& control, const Sight& sight) const { return keys_.contains(key_of(control, sight)); }
  void add(const WidgetNode& control, const Sight& sight) { keys_.insert(key_of(control, sight)); }
  size_t count() const { return keys_.size(); }

 private:
  Id key_of(const WidgetNode& control, const Sight& sight) const {
    const bool is_in_panels = control.layer == toolkit::PANEL_LAYER.id;
    const Id place = Id::of(is_in_panels ? std::string_view() : sight.way, control.kind);
    if (!wants_all_) return alike_ == Alike::ByKind ? place : place.with(control.rect.width(), control.rect.height());
    std::string name = control.label.substr(0, 40);
    std::erase_if(name, [](char c) { return c >= '0' && c <= '9'; });  // they may be a time
    return place.with(std::string_view(name));
  }

  const Alike alike_;
  const bool wants_all_ = std::getenv("FAST_HAND");
  std::set<Id> keys_;
};

// A client at one sight, with a draft in the message box.
class Stage {
 public:
  explicit Stage(const Sight& sight) : sight_(sight) {
    furnish_for_sights(server);
    if (sight.scene.arrange) sight.scene.arrange(server, client);
    server.settle();
    if (!sight.way.contains("type")) client.type(DRAFT);
    testing::walk(client, testing::with_cast(sight.way, false));
    sign_ = testing::with_cast(sight.sign, false);
  }

  bool is_there() {
    const auto is_sign = [this](const auto& text) { return testing::is_called(text, sign_); };
    return std::ranges::any_of(client.screen.widgets(), is_sign, &WidgetNode::label) ||
           std::ranges::any_of(client.screen.texts(), is_sign, [](const auto& each) { return each.text; });
  }

  // A control that can be clicked and wasn't used yet.
  std::optional<WidgetNode> control_besides(const Used& used) {
    toolkit::Context& ctx = client.screen.ctx();
    for (const WidgetNode& each : client.screen.widgets()) {
      if (each.kind == WidgetNode::Label || !each.enabled || is_part(each) || used.contains(each, sight_)) continue;
      const auto on_top = ctx.layer_at(each.rect.center());
      if (on_top && on_top->id == each.layer) return each;
    }
    return {};
  }

  bool has_posted_draft() {
    return std::ranges::any_of(server.seen("/channels/"), [](const auto& request) {
      return request.method == "POST" && request.body.contains(DRAFT);
    });
  }

  testing::Server server;
  SignedIn client{server, "ana"};
  testing::WebViews pages{client.app};

 private:
  const Sight& sight_;
  std::string sign_;
};

struct Picture {
  explicit Picture(SignedIn& client) : texts(client.screen.texts()), controls(client.screen.widgets()) {
    for (const auto& [layer, rect] : state_of(client.screen.ctx()).now.areas)
      if (layer.order >= toolkit::Order::Foreground) in_front.insert(layer.id);
  }

  // Null: it isn't there, or more than once.
  const Harness::PaintedText* find(const Harness::PaintedText& like) const {
    const auto is_like = [&](const auto& each) { return each.text == like.text && each.layer == like.layer; };
    const auto found = std::ranges::find_if(texts, is_like);
    return std::ranges::count_if(texts, is_like) == 1 ? &*found : nullptr;
  }

  std::vector<Harness::PaintedText> texts;
  std::vector<WidgetNode> controls;
  std::set<Id> in_front;
};

// Finds a control whose id went to another control of the same name when its row moved. Such ids number the rows, so
// the pointer takes the next row's control for the one that was pressed.
std::optional<WidgetNode> numbered_control(const Picture& before, const Picture& after) {
  constexpr float HIGHEST_ROW = 100;
  for (const auto& text : before.texts) {
    const auto* moved = before.find(text) ? after.find(text) : nullptr;
    if (!moved || moved->rect.min.x != text.rect.min.x || moved->rect.min.y == text.rect.min.y) continue;
    const Vec2 way = moved->rect.min - text.rect.min;
    for (const WidgetNode& control : before.controls) {
      const Rect& rect = control.rect;
      const bool is_in_row = control.layer == text.layer.id && rect.height() < HIGHEST_ROW &&
                             rect.min.y < text.rect.center().y && rect.max.y > text.rect.center().y;
      if (!is_in_row || control.kind == WidgetNode::Label || is_only_spoken(control)) continue;
      const auto is_it = [&](const WidgetNode& each) {
        return each.label == control.label && each.rect == rect.moved(way) && !is_only_spoken(each);
      };
      const auto now = std::ranges::find_if(after.controls, is_it);
      const auto had_its_id = [&](const WidgetNode& each) {
        return each.id == now->id && each.label == control.label && each.rect != control.rect;
      };
      if (now != after.controls.end() && now->id != control.id && std::ranges::any_of(before.controls, had_its_id))
        return control;
    }
  }
  return {};
}

std::string name_of(SignedIn& client, Id id) {
  const WidgetNode* node = client.screen.find(id);
  return node ? node->label : fmt::format("{:x}", id.value);
}

void press_and_release(SignedIn& client) {
  client.screen.press();
  client.frame();
  client.screen.release();
  client.frame();
}

// Harness::key would wait until a user has seen what the first press did.
template <Key key> void press_key(SignedIn& client) {
  for (const bool pressed : {true, false})
    client.screen.event(toolkit::event::KeyPress{.key = key, .pressed = pressed});
  client.frame();
}

void press_twice(SignedIn& client, void (*press)(SignedIn&)) {
  const Picture before(client);
  client.screen.take_clicked();
  press(client);
  client.settle();
  const auto first = client.screen.take_clicked();
  const Picture after(client);
  press(client);
  client.settle();
  for (const Id id : client.screen.take_clicked())
    CHECK_MESSAGE(std::ranges::count(first, id) > 0, "the second half went to \"", name_of(client, id), '"');
  for (const Id layer : after.in_front)
    CHECK_MESSAGE((before.in_front.contains(layer) || Picture(client).in_front.contains(layer)),
                  "what it opened has closed again");
  if (const auto numbered = numbered_control(before, after))
    FAIL_CHECK("\"", numbered->label, "\" is called by the number of its row");
}

void double_click(Stage& stage, const WidgetNode& control) {
  testing::hover(stage.client, control);
  press_twice(stage.client, press_and_release);
}

template <Key key> void press_key_twice(Stage& stage, const WidgetNode& control) {
  stage.client.screen.ctx().request_focus(control.id);
  stage.client.settle();
  press_twice(stage.client, press_key<key>);
}

// Counts the requests that do something for the user. Those that the client sends by itself don't count: typing, read
// marks and settings.
ptrdiff_t count_actions(const testing::Server& server) {
  return std::ranges::count_if(server.seen("/"), [](const auto& request) {
    return (request.method == "POST" || request.method == "PUT" || request.method == "DELETE") &&
           !request.path.ends_with("/typing") && !request.path.ends_with("/ack");
  });
}

void hold(Stage& stage, const WidgetNode& control, Key key) {
  constexpr int REPEATS = 10;
  SignedIn& client = stage.client;
  client.screen.ctx().request_focus(control.id);
  client.settle();
  const toolkit::event::KeyPress press{.key = key, .pressed = true};
  client.screen.event(press);
  client.settle();
  const std::set<Id> in_front = Picture(client).in_front;
  const ptrdiff_t actions = count_actions(stage.server);
  client.screen.take_clicked();
  for (int i = 0; i < REPEATS; ++i) {
    client.screen.event(press);
    client.frame();
  }
  client.settle();
  client.screen.event(toolkit::event::KeyPress{.key = key, .pressed = false});
  client.settle();
  for (const Id id : client.screen.take_clicked()) FAIL_CHECK("its repeats press \"", name_of(client, id), '"');
  CHECK_MESSAGE(std::ranges::includes(Picture(client).in_front, in_front), "its repeats close something");
  CHECK_MESSAGE(count_actions(stage.server) == actions, "its repeats ask the server for something");
}

void try_sight(const Sight& sight, Used& used, void (*use)(Stage&, const WidgetNode&)) {
  std::optional<Stage> stage;
  while (true) {
    try {
      if (!stage || !stage->is_there()) stage.emplace(sight);
    } catch (const testing::OutOfReach&) {
      return;  // the tour reports what is missing
    }
    const auto control = stage->control_besides(used);
    if (!control) return;
    used.add(*control, sight);
    INFO("at ", control->label);
    try {
      use(*stage, *control);
    } catch (const testing::OutOfReach&) {  // only a part of the control shows
    }
    CHECK_FALSE(stage->has_posted_draft());
  }
}

void post_a_card(testing::Server& server, SignedIn&) {
  const json::Value card = json::object({{"type", "rich"}, {"title", "A recipe"}});
  post_message(server.world, server.channel(discord::testing::GENERAL), server.person("ana"),
               json::object({{"embeds", json::list({card})}}));
}

// Buttons that show a question in their own place before they do anything, each with its question.
constexpr Sight ASKED_AGAIN[] = {
    {"Direct Messages > {friend} > hover Block", "Click again to block"},
    {"hover A recipe > hover Remove all embeds…", "Click ✕ again…", {.arrange = post_a_card}},
    {"User Settings > Voice & Video > hover Reset", "Click again to reset"},
    {"User Settings > Connected Apps > hover Deauthorize", "Click again to confirm"},
};

// Tries each control once, at the first sight that has it.
void try_everything(Alike alike, void (*use)(Stage&, const WidgetNode&)) {
  const testing::Cage cage;
  Used used(alike);
  const char* words = std::getenv("SIGHT");
  for (const Sight& sight : testing::sights()) {
    if (words && !sight.way.contains(words) && !sight.sign.contains(words)) continue;
    INFO(std::string(sight.way));
    try_sight(sight, used, use);
  }
  MESSAGE("used ", used.count(), " controls");
}

}

TEST_CASE("a double click on any control is answered by nothing else") {
  try_everything(Alike::BySize, double_click);
}

TEST_CASE("a double click doesn't answer the question that its first half brings, nor do Enter and Space twice") {
  const testing::Cage cage;
  for (const Sight& question : ASKED_AGAIN) {
    for (const auto press : {press_and_release, press_key<Key::Enter>, press_key<Key::Space>}) {
      INFO(std::string(question.way), press == press_and_release ? std::string() : " with a key");
      Stage stage(question);
      toolkit::Context& ctx = stage.client.screen.ctx();
      ctx.request_focus(state_of(ctx).now.thing_at(*ctx.input().pointer.latest_pos)->id);
      stage.client.settle();
      press(stage.client);
      press(stage.client);
      stage.client.settle();
      CHECK(stage.is_there());
      stage.client.screen.advance(1);  // by now the user has seen the question
      press(stage.client);
      stage.client.settle();
      stage.client.screen.advance(1);  // the question fades out
      stage.client.settle();
      CHECK_FALSE(stage.is_there());
    }
  }
}

TEST_CASE("Enter or Space pressed twice on any control is answered by nothing else") {
  try_everything(Alike::ByKind, press_key_twice<Key::Enter>);
  try_everything(Alike::ByKind, press_key_twice<Key::Space>);
}

TEST_CASE("Enter and Escape held on any control do no more than a press of them") {
  try_everything(Alike::ByKind, [](Stage& stage, const WidgetNode& control) { hold(stage, control, Key::Enter); });
  try_everything(Alike::ByKind, [](Stage& stage, const WidgetNode& control) { hold(stage, control, Key::Escape); });
}
