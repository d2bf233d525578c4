#include <string>

#include <doctest/doctest.h>

#include "discord/addresses.h"
#include "media/fairness/fair_queue.h"

namespace media {
namespace {

using discord::model::Snowflake;

constexpr Owner ANA{1}, BEN{2}, CLEO{3};

struct Line {
  FairQueue<std::string> queue{6, 2};

  void wait(Owner owner, const char* job, size_t room = 1, size_t weight = 0) { queue.add({owner, room, job}, weight); }
  std::string served() {
    std::string all;
    while (const auto turn = queue.next()) all += turn->job + " ";
    return all;
  }
};

}

TEST_CASE("a hundred files of one person never take the places that the others need") {
  Line line;
  for (int i = 0; i < 100; ++i) line.wait(ANA, "a");
  CHECK(line.served() == "a a a ");
  line.wait(BEN, "b");
  line.wait(CLEO, "c");
  line.wait(BEN, "b");
  CHECK(line.served() == "b c ");
  line.queue.end(ANA, 1);
  line.queue.end(ANA, 1);
  CHECK(line.served() == "a b ");
  CHECK(line.queue.size() == 96);
}

TEST_CASE("three people with a hundred files each still leave a place for a fourth") {
  FairQueue<std::string> downloads{12, 6};
  for (const Owner owner : {ANA, BEN, CLEO})
    for (int i = 0; i < 100; ++i) downloads.add({.owner = owner, .job = "slow"});
  while (downloads.next()) continue;
  downloads.add({.owner = Owner{4}, .job = "friend"});
  CHECK(downloads.next().has_value());
}

TEST_CASE("who needs much room waits for it alone, and the lightest of one's jobs comes first") {
  Line line;
  line.wait(ANA, "big", 4, 9);
  CHECK(line.served() == "big ");
  line.wait(ANA, "big", 4, 9);
  line.wait(BEN, "large", 3, 9);
  line.wait(BEN, "heavy", 1, 5);
  line.wait(BEN, "light", 1, 1);
  CHECK(line.served() == "light ");
  line.queue.end(ANA, 4);
  CHECK(line.served() == "big ");
}

TEST_CASE("what is drawn in a message is its author's doing, all else that of whom or what the address names") {
  const std::string cdn(discord::addresses::MEDIA);
  CHECK(owner_of("https://x.org/a.png") == owner_of("https://x.org/b/c.png"));
  CHECK(owner_of("https://x.org/a.png") != owner_of("https://y.org/a.png"));
  CHECK(owner_of(cdn + "/avatars/12/a.png") == owner_of(cdn + "/avatars/12/b.png"));
  CHECK(owner_of(cdn + "/avatars/12/a.png") != owner_of(cdn + "/avatars/13/a.png"));
  {
    const PostedBy ben(Snowflake{2});
    CHECK(owner_of("https://x.org/a.png") == BEN);
    {
      const PostedBy cleo(Snowflake{3});
      CHECK(owner_of("https://x.org/a.png") == CLEO);
    }
    CHECK(owner_of("https://y.org/a.png") == BEN);
  }
  CHECK(owner_of("https://x.org/a.png") != BEN);
}

}
