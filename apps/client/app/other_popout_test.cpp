#include "app/app_test_popouts.h"

namespace {

// app_test.cpp has a struct of the same name.
struct Popout {
  int number = 0;
};

}

void app_test::change_other_popout(app::App& app, int number) {
  app.state<Popout>().number = number;
}

int app_test::other_popout(app::App& app) {
  return app.state<Popout>().number;
}
