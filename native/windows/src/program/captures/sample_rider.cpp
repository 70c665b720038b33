#include "program/captures/sample_rider.h"

#include <memory>
#include <utility>

namespace pvw {
namespace {

class SilentAccount final : public AccountClient {
 public:
  explicit SilentAccount(SampleAccount account) : account_(std::move(account)) {}
  bool isSignedIn() const override { return true; }
  std::optional<AccountUser> currentUser() const override {
    return AccountUser{.id = account_.email, .email = account_.email, .name = account_.name};
  }
  std::string sessionToken() const override { return account_.token; }

 private:
  const SampleAccount account_;
};

}  // namespace

void signInSample(Rider& rider, const SampleAccount& account) {
  const bool imperial = rider.imperial();
  rider.open(
      {.account = std::make_unique<SilentAccount>(account), .thisRun = {.kg = {}, .imperial = imperial}});
  rider.takeProfile(pv::Json::object().set("ftp_w", 250).set("weight_kg", 68.5).set("height_m", 1.78),
                    rider.id());
}

}  // namespace pvw
