#include <set>

#include <doctest/doctest.h>

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "backend/commands/messages.h"
#include "backend/commands/requests.h"
#include "backend/events/messages.h"
#include "discord/routes/reactions.h"
#include "store/channels.h"
#include "store/messages.h"
#include "style/palette.h"
#include "testing/client.h"
#include "testing/signed_in.h"
#include "ui/chat/list/message_list.h"
#include "ui/widgets/names.h"

namespace {

using namespace ui;
using ::testing::Client;

constexpr Snowflake CHANNEL{12};

// Fifty messages, one an hour, "message 1" to "message 50". Odd ones take two lines.
std::vector<Message> page(uint64_t first) {
  std::vector<Message> messages;
  for (uint64_t i = first; i < first + 50; ++i)
    messages.push_back({.id = {(i * 3'600'000) << 22},
                        .channel_id = CHANNEL,
                        .author = {.id = {7}, .username = "pebble"},
                        .content = fmt::format("message {}{}", i, i % 2 ? "\nand more" : ""),
                        .timestamp = "2026-03-01T12:00:00+00:00"});
  return messages;
}

struct List {
  Client client;

  explicit List(uint64_t first = 1000) : List(page(first)) {}
  explicit List(std::vector<Message> messages) {
    app::open_channel(client.app, CHANNEL);
    store::apply_message_page(client.app.store(), CHANNEL, {}, std::move(messages));
    client.app.state<app::UnreadMarker>() = {};
    frames(3);
  }
  void frames(int n = 1) {
    client.screen.frames(n, [&](Context& ctx) {
      CentralPanel{.frame = Frame{.fill = palette::current().bg_primary}}.show(ctx, [&](Ui& ui) {
        ui::chat::draw_message_list(client.app, ui, *store::channel(client.app.store(), CHANNEL));
      });
    });
  }
  // "message 1100", by the user.
  Message add_mine() {
    Message mine = page(1100).front();
    mine.author = *client.app.store()->me;
    store::apply_message_create(client.app.store(), mine);
    return mine;
  }
  void scroll(float points) {
    client.screen.move({600, 400});
    client.screen.wheel({0, points});
    frames(20);
  }
  // The y of a text on the screen; none: out of sight.
  std::optional<float> place_of(std::string_view text) const {
    for (const auto& painted : client.screen.texts())
      if (painted.text == text && painted.rect.min.y >= 0 && painted.rect.max.y <= 800) return painted.rect.min.y;
    return {};
  }
  std::string first_in_view() const {
    for (const auto& painted : client.screen.texts())
      if (painted.text.starts_with("message ") && painted.rect.min.y > 0) return painted.text;
    return "";
  }
};

}

TEST_CASE("a short list from the disk rests until the service is there") {
  Client client;
  store::show_cached_messages(client.app.store(), CHANNEL, {page(1000).front()});
  const auto seconds_to_next_frame = [&] {
    return client.screen
        .frame([&](Context& ctx) {
          CentralPanel{}.show(ctx, [&](Ui& ui) {
            ui::chat::draw_message_list(client.app, ui, *store::channel(client.app.store(), CHANNEL));
          });
        })
        .redraw_after;
  };
  for (int i = 0; i < 20; ++i) seconds_to_next_frame();
  CHECK(seconds_to_next_frame() > 1);
}

TEST_CASE("message list: opens at its newest message and follows new ones") {
  List list;
  CHECK(list.place_of("message 1048"));
  const auto last = list.place_of("message 1049");
  app::send_message(list.client.app, CHANNEL, "hello there");
  list.frames(2);
  CHECK(list.place_of("hello there"));
  CHECK(list.place_of("message 1049") < last);
}

TEST_CASE("message list: a user can leave its end right after sending a message") {
  List list;
  app::send_message(list.client.app, CHANNEL, "hello there");
  list.frames(2);
  SUBCASE("with the wheel") {
    list.scroll(600);
  }
  SUBCASE("with a key") {
    chat::scroll_list(list.client.app, -600);
  }
  SUBCASE("by a jump") {
    list.client.app.state<app::ListOrders>().jump = page(1010).front().id;
  }
  list.frames(3);
  CHECK_FALSE(list.place_of("hello there"));
}

TEST_CASE("message list: without a connection, one's own unsent message stays below the last one that is known") {
  List list;
  app::send_message(list.client.app, CHANNEL, "hello there");
  list.frames(2);
  store::read_anew(list.client.app.store(), CHANNEL);
  list.scroll(60);
  CHECK_FALSE(list.place_of("hello there"));
  list.scroll(-60);
  CHECK(list.place_of("hello there"));
}

TEST_CASE("message list: stays at its end however many messages arrive at once") {
  List list;
  Message line = page(1050).front();
  for (int i = 0; i < 40; ++i, line.id.value += 1) {
    line.content = fmt::format("line {}", i);
    store::apply_message_create(list.client.app.store(), line);
    if (i % 7 == 0 || i % 3 == 0) list.frames();
  }
  list.frames(3);
  CHECK(list.place_of("line 39"));
}

TEST_CASE("message list: what one reads stays in its place") {
  List list;
  list.scroll(600);
  const std::string read = list.first_in_view();
  const auto place = list.place_of(read);
  REQUIRE(place);
  store::Store& store = list.client.app.store();
  const char* what = "";
  SUBCASE("") {
    what = "older messages arrive";
    store::apply_message_page(store, CHANNEL, {.before = store::history(store, CHANNEL)->messages.front().id},
                              page(950));
  }
  SUBCASE("") {
    what = "a newer one arrives";
    store::apply_message_create(store, page(1100).front());
  }
  SUBCASE("") {
    what = "one above goes";
    store::remove_message(store, CHANNEL, page(1002).front().id, store::AsOf::now());
  }
  CAPTURE(what);
  for (int frame = 0; frame < 4; ++frame) {
    list.frames();
    CHECK(list.place_of(read) == place);
  }
}

TEST_CASE("message list: what one reads stays though a message changes that the top edge cuts") {
  List list;
  list.scroll(600);
  list.scroll(45 - *list.place_of(list.first_in_view()));  // room for its author, and a bit of the message above
  const std::string read = list.first_in_view();
  const auto place = list.place_of(read);
  REQUIRE(place);
  const Snowflake cut = page(std::stoul(read.substr(8)) - 1).front().id;
  store::Store& store = list.client.app.store();
  const char* what = "";
  SUBCASE("") {
    what = "it grows";
    store::edit_message(store, CHANNEL, cut, store::AsOf::now())->content += "\nand\nmore";
  }
  SUBCASE("") {
    what = "it goes";
    store::remove_message(store, CHANNEL, cut, store::AsOf::now());
  }
  CAPTURE(what);
  for (int frame = 0; frame < 4; ++frame) {
    list.frames();
    CHECK(list.place_of(read).value_or(0) == *place);
  }
}

TEST_CASE("message list: what one reads stays though the first message loses its day to older ones") {
  List list;
  list.scroll(9000);
  const auto place = list.place_of("message 1002");
  REQUIRE(place);
  store::Store& store = list.client.app.store();
  store::apply_message_page(store, CHANNEL, {.before = store::history(store, CHANNEL)->messages.front().id}, page(950));
  for (int frame = 0; frame < 4; ++frame) {
    list.frames();
    CHECK(list.place_of("message 1002").value_or(0) == *place);
  }
}

TEST_CASE("message list: a message that turns out higher than it was guessed doesn't reach into the view below it") {
  std::vector<Message> messages = page(1000);
  Embed chart{.type = "rich", .title = "Chart"};
  for (int i = 0; i < 25; ++i) chart.fields.push_back({.name = "Value", .value = "High", .is_inline = true});
  messages[20].embeds.assign(10, chart);
  List list(messages);
  for (int step = 0; step < 20; ++step) {
    list.client.screen.move({600, 400});
    list.client.screen.wheel({0, 50});
    list.frames();
    CAPTURE(step);
    CHECK_FALSE(list.place_of("High"));
  }
}

TEST_CASE("message list: only pictures in view are loaded when a channel opens") {
  // Records which pictures are asked for, and has none.
  struct Asked : toolkit::TextureLoader {
    std::set<std::string, std::less<>> pictures;
    std::string_view id() const override { return "asked"; }
    void forget(std::string_view) override {}
    void forget_all() override {}
    size_t byte_size() const override { return 0; }
    toolkit::TextureLoad load(Context&, std::string_view address, toolkit::SizeHint) override {
      if (address.contains("picture-")) pictures.emplace(address);
      return toolkit::Pending{};
    }
  };
  std::vector<Message> messages = page(2000);
  for (size_t i = 0; i < messages.size(); ++i)
    messages[i].attachments = {{.id = {i + 1},
                                .filename = "picture.png",
                                .url = fmt::format("https://example.com/picture-{}.png", i),
                                .content_type = "image/png",
                                .width = 400,
                                .height = 300}};
  const auto asked = std::make_shared<Asked>();
  List list;
  list.client.screen.ctx().add_loader(std::shared_ptr<toolkit::TextureLoader>(asked));
  store::apply_message_page(list.client.app.store(), CHANNEL, {}, messages);
  list.frames();
  CHECK(list.place_of("message 2049"));
  CHECK(asked->pictures.size() == 3);
}

TEST_CASE("message list: rests on every screen, wherever between two points its pixels lie") {
  float zoom = 1;
  SUBCASE("") {
    zoom = 1.25f;
  }
  SUBCASE("") {
    zoom = 1.5f;
  }
  SUBCASE("") {
    zoom = 1.75f;
  }
  SUBCASE("") {
    zoom = 2;
  }
  CAPTURE(zoom);
  Client client;
  client.open_channel(CHANNEL);
  client.screen.ctx().set_zoom(zoom);
  const auto draw = [&](Context& ctx) {
    CentralPanel{.frame = Frame{.inner = {.bottom = 40.64f}}}.show(ctx, [&](Ui& ui) {
      ui::chat::draw_message_list(client.app, ui, *store::channel(client.app.store(), CHANNEL));
    });
  };
  client.screen.frames(5, draw);
  for (int place = 0; place < 12; ++place) {
    CAPTURE(place);
    client.screen.frames(3, draw);
    const auto [top, end] = ui::chat::list_position(client.app);
    for (int frame = 0; frame < 5; ++frame) {
      client.screen.frame(draw);
      CHECK(ui::chat::list_position(client.app).top == top);
      CHECK(ui::chat::list_position(client.app).end == end);
    }
    ui::chat::scroll_list(client.app, -33.4f);
  }
}

TEST_CASE("message list: autoscroll leaves the newest message however slowly it goes") {
  List list;
  const auto before = list.place_of("message 1049");
  REQUIRE(before);
  list.client.screen.move({600, 400});
  for (int i = 0; i < 100; ++i) {
    list.client.screen.event(event::Wheel{.lines = false, .delta = {0, 0.3f}});
    list.frames();
  }
  CHECK(*list.place_of("message 1049") > *before + 20);
}

TEST_CASE("message list: a jump brings its message into the middle") {
  List list;
  list.client.app.state<app::ListOrders>().jump = page(1010).front().id;
  list.frames(2);
  const auto place = list.place_of("message 1010");
  REQUIRE(place);
  CHECK(*place == doctest::Approx(400).epsilon(0.1));

  const Snowflake high = page(1020).front().id;
  for (int i = 0; i < 60; ++i)
    store::edit_message(list.client.app.store(), CHANNEL, high, store::AsOf::now())->content += "\nand more";
  for (int jump = 0; jump < 2; ++jump) {  // at the second jump its height is known
    list.client.app.state<app::ListOrders>().jump = high;
    list.frames(2);
    CHECK(list.place_of("message 1020"));  // a message that is higher than the view shows its start
  }
}

TEST_CASE("message list: one comes back to where one read") {
  List list;
  list.scroll(700);
  const std::string read = list.first_in_view();
  const auto place = list.place_of(read);
  app::open_channel(list.client.app, Snowflake{13});
  app::open_channel(list.client.app, CHANNEL);
  list.frames(2);
  CHECK(list.place_of(read) == place);
}

TEST_CASE("message list: older history is asked for near its start, once") {
  List list(0);
  list.client.forget_sent();
  list.scroll(300);
  CHECK(!list.client.has_sent<backend::commands::FetchMessages>());
  list.scroll(5000);
  CHECK(list.client.sent<backend::commands::FetchMessages>().channel == CHANNEL);
  list.client.forget_sent();
  list.scroll(100);
  CHECK(!list.client.has_sent<backend::commands::FetchMessages>());
}

TEST_CASE("inline editing: Enter saves, Escape leaves, an empty text asks whether to delete") {
  List list;
  Client& client = list.client;
  const Message mine = list.add_mine();
  app::start_edit(client.app, CHANNEL, mine.id);
  list.frames(3);
  client.screen.type("!");
  SUBCASE("Enter") {
    client.screen.key(Key::Enter);
    list.frames();
    CHECK(client.sent<backend::commands::EditMessage>().content == "message 1100!");
    CHECK(list.place_of("message 1100!"));
    client.receive(backend::events::EditDone{mine.id, "no", {}});
    CHECK(app::open_edit(client.app, CHANNEL, mine.id));
    app::close_edit(client.app, CHANNEL, mine.id);
    list.frames(3);
    CHECK_FALSE(list.place_of("message 1100!"));
  }
  SUBCASE("Escape") {
    client.screen.key(Key::Escape);
    list.frames();
    CHECK(!client.has_sent<backend::commands::EditMessage>());
  }
  CHECK(!client.app.state<app::EditorInUse>().message);
}

TEST_CASE("inline editing: names are completed, and stand in the text as they are sent") {
  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};
  ana.type("hello");
  ana.key(Key::Enter);
  ana.key(Key::ArrowUp);
  ana.type(" @Cle");
  CHECK(ana.shows("Members matching @Cle"));
  ana.key(Key::Tab);
  CHECK(ana.shows("@Cleo Marsh"));
  ana.type("there");
  ana.key(Key::Enter);
  const auto& sent = server.channel(discord::testing::GENERAL).messages.back();
  CHECK(sent["content"].text() == fmt::format("hello <@{}> there", server.person("cleo").id.value));
}

TEST_CASE("inline editing: what is typed arrives though the message was scrolled out of sight") {
  List list;
  Client& client = list.client;
  const Message mine = list.add_mine();
  app::start_edit(client.app, CHANNEL, mine.id);
  list.frames(3);
  list.scroll(1500);
  REQUIRE(!list.place_of("message 1049"));

  client.screen.type("!");
  list.frames();
  CHECK(app::open_edit(client.app, CHANNEL, mine.id)->text == "message 1100!");
  list.frames(3);
  CHECK(list.place_of("message 1100!"));

  client.screen.key(Key::Escape);
  list.frames(2);
  app::start_edit(client.app, CHANNEL, mine.id);
  list.frames(2);
  client.screen.type("?");
  list.frames();
  CHECK(app::open_edit(client.app, CHANNEL, mine.id)->text == "message 1100?");  // at the end, not at the old cursor
}

TEST_CASE("inline editing: the list stays at its end, however much is pasted into its last message") {
  List list;
  Client& client = list.client;
  const Message mine = list.add_mine();
  app::start_edit(client.app, CHANNEL, mine.id);
  list.frames(3);
  client.screen.type("\none\ntwo\nthree\nfour\nfive");
  list.frames(3);
  client.screen.key(Key::Enter);
  store::apply_message_create(client.app.store(), page(1101).front());
  list.frames(3);
  CHECK(list.place_of("message 1101"));
}

TEST_CASE("inline editing: after an edit of the last message that began out of sight, new messages come into view") {
  List list;
  Client& client = list.client;
  const Message mine = list.add_mine();
  list.frames(3);
  list.scroll(1500);
  REQUIRE(!list.place_of("message 1100"));
  app::start_edit(client.app, CHANNEL, mine.id);
  list.frames(3);
  client.screen.type("\nand more");
  client.screen.key(Key::Enter);
  list.frames(3);
  store::apply_message_create(client.app.store(), page(1101).front());
  list.frames(3);
  CHECK(list.place_of("message 1101"));
}

TEST_CASE("inline editing: a message above the view comes into it") {
  for (const uint64_t above : {1004, 1038}) {
    CAPTURE(above);
    List list;
    const std::string text = fmt::format("message {}", above);
    REQUIRE(!list.place_of(text));
    app::start_edit(list.client.app, CHANNEL, {(above * 3'600'000) << 22});
    list.frames(3);
    CHECK(list.place_of(text));
  }
}

TEST_CASE("message list: the toolbar of the row under the pointer answers, edits and reacts") {
  List list;
  Client& client = list.client;
  const Message mine = list.add_mine();
  list.frames(2);
  const auto place = list.place_of("message 1100");
  REQUIRE(place);
  client.screen.move({300, *place + 5});
  list.frames(2);
  const auto press = [&](const char* label) {
    const WidgetNode* button = client.screen.find(label);
    REQUIRE(button);
    client.screen.move(button->rect.center());
    list.frames(2);  // the toolbar stays, though it reaches over the row above
    client.screen.press();
    client.screen.release();
    list.frames(2);
  };
  SUBCASE("answer") {
    press("Reply");
    CHECK(app::draft(client.app, CHANNEL).reply.message == mine.id);
  }
  SUBCASE("edit") {
    press("Edit");
    CHECK(client.app.state<app::EditorInUse>().message == mine.id);
  }
  SUBCASE("react") {
    press("👍");
    CHECK(client.sent<backend::commands::HttpRequest>().path ==
          discord::routes::set_own_reaction(CHANNEL, mine.id, {.name = "👍"}, true).path);
  }
}

TEST_CASE("message list: between two rows only one has a toolbar") {
  List list;
  Client& client = list.client;
  for (float y = 300; y < 380; ++y) {
    client.screen.move({300, y});
    list.frames(2);
    const auto widgets = client.screen.widgets();
    CHECK(std::ranges::count(widgets, "Reply", &WidgetNode::label) == 1);
  }
}

TEST_CASE("message list: the bar tells of new messages and leads to the first") {
  List list;
  Client& client = list.client;
  client.app.state<app::UnreadMarker>() = {page(1030).front().id, true};
  list.frames(2);
  const auto widgets = client.screen.widgets();
  const auto bar = std::ranges::find_if(
      widgets, [](const WidgetNode& widget) { return widget.label.starts_with("19 new messages since "); });
  REQUIRE(bar != widgets.end());
  client.screen.move(bar->rect.center());
  list.frames();
  client.screen.press();
  client.screen.release();
  list.frames(3);
  CHECK(list.place_of("message 1031"));
  CHECK(!client.screen.painted("Mark As Read"));
}
