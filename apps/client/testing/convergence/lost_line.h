#pragma once

#include <algorithm>
#include <chrono>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/toasts.h"
#include "testing/made_clock.h"
#include "testing/signed_in.h"

namespace testing {

// For tests of what a bad connection does to one client over time.
struct LostLine {
  MadeClock clock;
  Server server;
  SignedIn ana{server, "ana"};

  void pass(std::chrono::milliseconds time, std::chrono::milliseconds step = std::chrono::seconds(1)) {
    for (; time.count() > 0; time -= step) {
      clock.pass(step);
      server.settle();
    }
  }
  // Ends the gateway's connection, and lets that many attempts to renew it fail.
  void be_cut_off(int attempts) {
    server.fault("/gateway", {.status = 502, .times = attempts});
    server.gateway.drop({});
  }
  void switch_to(std::string_view name) {
    using Use = backend::commands::FindLogin::Use;
    const discord::testing::Person& person = server.person(name);
    const discord::model::AccountId account{server.world.address, person.id};
    app::login_found(ana.app,
                     {{{account}, Use::SwitchTo, ana.app.state<app::Session>().number}, account, person.token});
    server.settle();
  }
  size_t errors() { return size_t(std::ranges::count_if(ana.app.state<app::Toasts>().list, &app::Toast::error)); }
};

}
