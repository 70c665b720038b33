#include "platform/keep_awake.h"

#include <sdbus-c++/sdbus-c++.h>

#include <map>
#include <string>

namespace platform {

// The desktop forgets the request as soon as its connection closes, also when this program crashes.
struct KeepAwake::Request {
  std::unique_ptr<sdbus::IConnection> connection;
  std::unique_ptr<sdbus::IProxy> portal;
};

KeepAwake::KeepAwake() = default;
KeepAwake::~KeepAwake() = default;

void KeepAwake::set(bool on) {
  if (on == on_) return;
  on_ = on;
  request_.reset();
  if (!on) return;
  constexpr std::uint32_t suspend = 4, idle = 8;
  try {
    auto request = std::make_unique<Request>();
    request->connection = sdbus::createSessionBusConnection();
    request->portal = sdbus::createProxy(*request->connection, "org.freedesktop.portal.Desktop",
                                         "/org/freedesktop/portal/desktop");
    const std::map<std::string, sdbus::Variant> details = {
        {"reason", sdbus::Variant(std::string("A ride is on"))}};
    // Without an answer: the first call may start the portal, which takes longer than a frame.
    request->portal->callMethod("Inhibit")
        .onInterface("org.freedesktop.portal.Inhibit")
        .withArguments(std::string(), suspend | idle, details)
        .dontExpectReply();
    request_ = std::move(request);
  } catch (const sdbus::Error&) {  // no desktop
  }
}

}  // namespace platform
