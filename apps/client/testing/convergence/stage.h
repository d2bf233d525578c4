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

// Runs two whole clients on one test server, through random steps on good and bad networks ("weather"). Once everything
// has come to rest, the clients must show what the server has. steps.h lists the steps, comparisons.h what is compared.
namespace testing::convergence {

using discord::model::Snowflake;

// Random numbers for one step. The same seed makes the same step.
class Dice {
 public:
  explicit Dice(unsigned seed) : numbers_(seed) {}
  size_t below(size_t end) { return numbers_() % end; }
  bool once_in(size_t times) { return below(times) == 0; }
  template <class List> auto& one_of(List&& list) { return list[below(std::size(list))]; }

 private:
  std::mt19937 numbers_;
};

// What a user has written with one account, and may expect to find again.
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
  std::vector<Typed> first_messages;      // of new threads in that channel
  std::vector<Edit> saved_edits;
};

// A paste or dropped file whose program is slow to hand it over.
struct LatePaste {
  uint64_t number = 0;
  Snowflake account, channel;
  std::string word;
  bool is_edit = false;  // into an edit, which the user may have discarded since
  bool is_file = false;  // `word` is the file's name
};

// A client and its user, who has a second account.
struct Actor : Written {
  Actor(Server&, std::string name, std::string second);
  void start_anew(Server&);
  void has_begun_anew();       // forgets what neither the server nor the disk has kept
  void has_changed_account();  // to the other account
  app::App& app() const { return client->app; }
  const store::Store& store() const { return client->app.store(); }
  std::optional<Snowflake> open_channel() const;  // none on a home page
  void has_moved();                               // by their own choice

  std::string name, other_name;
  Snowflake id, other_id;
  std::unique_ptr<SignedIn> client;
  app::Place left_at;
  bool may_be_moved = false;  // the place that they had open is gone
  bool was_kicked = false;    // since the last rest; the client may learn it late
  bool is_on_phone = false;   // with the call that they were last in here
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
  void tell(std::string_view) const;            // prints to standard error, if wanted
  void found(std::string kind, std::string detail);

  void pass(double seconds);  // lets time pass, without a frame
  void after_step(std::string_view told, bool settles);
  void come_to_rest();  // with a good network and every window focused

  bool sees(Snowflake person, Snowflake channel);

  MadeClock clock;
  Server server;
  MadeCalls calls{server};
  std::vector<std::unique_ptr<Actor>> actors;
  std::set<std::string, std::less<>> passed_on;  // every text that the server ever sent to anybody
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
