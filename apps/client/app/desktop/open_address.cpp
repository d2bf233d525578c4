#include "app/desktop/open_address.h"

#include "app/mailbox.h"
#include "app/toasts.h"
#include "platform/open_address.h"

namespace app {

void open_address(App& app, const std::string& address, const char* failure) {
  platform::open_address(address,
                         [post = mailbox(app), failure] { post([=](App& app) { toast_error(app, failure); }); });
}

}
