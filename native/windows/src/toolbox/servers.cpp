#include "toolbox/servers.h"

namespace pvw::servers {

const char* const api = PELVANTIR_API_SERVER;
const char* const social = PELVANTIR_SOCIAL_SERVER;
const char* const studio = PELVANTIR_STUDIO_SERVER;
const char* const multiplayer = PELVANTIR_MULTIPLAYER_SERVER;
const char* const terrain = PELVANTIR_TERRAIN_SERVER;

const char* const streamTls = PELVANTIR_STREAM_TLS_SERVER;
const char* const stream = PELVANTIR_STREAM_SERVER;

const char* const updateFeed = PELVANTIR_UPDATE_FEED;

}  // namespace pvw::servers
