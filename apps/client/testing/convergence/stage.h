#pragma once

#include <memory>
#include <optional>
#include <random>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/navigation.h"
#include "discord/model/channel.h"
#include "testing/made_calls.h"
#include "testing/made_clock.h"
#include "testing/signed_in.h"

// Two whole clients on one test server, while random steps happen to them in any weather. Once everything has come to
// rest, what they show must be what the server has. steps.h has what happens, comparisons.h what is compared then.
namespace testing::convergence {

using discord::model::Snowflake;

// The numbers of one step: the same seed makes the same step.
class Dice {
 public:
  explicit Dice(unsigned seed) : numbers_(seed) {}
  size_t below(size_t end) { return numbers_() % end; }
  bool once_in(size_t times) { return below(times) == 0; }
  template <class List> auto& one_of(List&& list) { return list[below(std::size(list))]; }

 private:
  std::mt19937 numbers_;
};

// What somebody has written with an account, and may expect to find again.
struct Written {
  struct Typed {
    Snowflake channel;
    std::string text;
  };
  struct Edit {
    Snowflake channel, message;
    std::string text;
  };
  std::vector<Typed> sent, words, files;  // files by their names
  std::vector<Typed> first_messages;      // of threads in that channel
  std::vector<Edit> saved_edits;
};

// Was pasted or dropped, but the program that holds it takes its time.
struct LatePaste {
  uint64_t number = 0;
  Snowflake account, channel;
  std::string word;
  bool is_edit = false;  // which the user may have thrown away since
  bool is_file = false;  // of that name
};

// A client and its user, who has a second account.
struct Actor : Written {
  Actor(Server&, std::string name, std::string second);
  void start_anew(Server&);
  void has_begun_anew();       // the client knows nothing any more that the server or the disk didn't
  void has_changed_account();  // to the other one
  app::App& app() const { return client->app; }
  const store::Store& store() const { return client->app.store(); }
  std::optional<Snowflake> open_channel() const;  // none on a home page
  void has_moved();                               // by a step of their own

  std::string name, other_name;
  Snowflake id, other_id;
  std::unique_ptr<SignedIn> client;
  app::Place left_at;
  bool may_be_moved = false;  // what they had open has gone
  bool was_kicked = false;    // since the last rest, and may hear of it late
  bool is_on_phone = false;   // with the call that they were in here last
  Written with_other_account;
  std::optional<Edit> edit;
  std::optional<Snowflake> reply;
  std::vector<LatePaste> pasted;
};

struct Finding {
  std::string kind, detail;
};

class Stage {
 public:
  explicit Stage(bool tells);
  ~Stage();

  discord::testing::World& world() { return server.world; }
  std::string new_text(std::string_view what);  // "word 17"
  void tell(std::string_view) const;            // on the error output, if wanted
  void found(std::string kind, std::string detail);

  void pass(double seconds);  // without a frame
  void after_step(std::string_view told, bool settles);
  void come_to_rest();  // in fine weather, with every window looked at

  bool sees(Snowflake person, Snowflake channel);

  MadeClock clock;
  Server server;
  MadeCalls calls{server};
  std::vector<std::unique_ptr<Actor>> actors;
  std::set<std::string, std::less<>> passed_on;  // every text that the server ever told anybody
  std::vector<Finding> findings;

 private:
  void forget_what_has_gone();

  int texts_ = 0;
  bool tells_;
};

bool holds_text(const discord::testing::Channel&);
bool is_archived(const discord::testing::Channel&);
discord::model::ChannelType type_of(const discord::testing::Channel&);
std::string name_of(const discord::testing::Channel&);

}
