#include "diagnostics/client_log.h"

#include "platform/clock.h"

namespace pvw {
namespace {
constexpr std::size_t mostEvents = 1500;  // of a long session; later ones are not recorded
}

ClientLog::ClientLog() : start_(platform::nowSeconds()) {}

void ClientLog::event(const std::string& kind, pv::Json fields) {
  const std::lock_guard lock(lock_);
  add(kind, fields);
}

void ClientLog::error(const std::string& text) {
  event("error", pv::Json::object().set("text", text));
}

void ClientLog::add(const std::string& kind, const pv::Json& fields) {
  if (events_.size() >= mostEvents) return;
  pv::Json record = pv::Json::object();
  record.set("t", static_cast<std::int64_t>((platform::nowSeconds() - start_) * 1000));
  record.set("k", kind);
  record.set("p", path_);
  for (const auto& [key, value] : fields.members()) record.set(key, value);
  events_.push(record);
}

void ClientLog::setRide(const std::string& world, const std::string& tier) {
  const std::lock_guard lock(lock_);
  ride_ = pv::Json::object().set("world", world).set("tier", tier);
  path_ = "/ride/" + world;
}

void ClientLog::clearRide() {
  const std::lock_guard lock(lock_);
  ride_ = {};
}

pv::Json ClientLog::events() const {
  const std::lock_guard lock(lock_);
  pv::Json copy = pv::Json::array();
  for (const pv::Json& record : events_.items()) copy.push(record);
  return copy;
}

}  // namespace pvw
