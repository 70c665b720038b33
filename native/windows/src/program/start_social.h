#pragma once

namespace pvw {

struct App;

void startSocialScreens(App& app);

}  // namespace pvw
