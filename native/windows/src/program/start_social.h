#pragma once

namespace pvw {

struct App;
struct SocialHost;

// Lends the program's parts to the communities and starts them.
void startSocialScreens(App& app);

// The hooks alone, for captures: nothing is asked over the network.
SocialHost makeSocialHost(App& app);

}  // namespace pvw
