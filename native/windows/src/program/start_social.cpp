#include "program/start_social.h"

#include "platform/folders.h"
#include "program/app.h"
#include "pv/base/url.h"
#include "social/listed_worlds.h"

namespace pvw {

void startSocialScreens(App& app) {
  const Options& options = app.options;
  const auto known = [](const std::string& address) {
    return pv::parseBaseUrl(address).none() ? std::string() : address;
  };
  app.front.ownWorlds.push_back([&app] { return roadWorlds(app.socialScreens.state); });
  app.socialScreens.start({.socialBase = options.socialBase,
                           .studioUrl = known(options.studioBase),
                           .webBase = known(options.apiBase),
                           .dataFolder = platform::dataFolder(),
                           .offline = options.offline});
}

}  // namespace pvw
