# The addresses that a build is made for. Names ending in ".invalid" never resolve.
set(PELVANTIR_API_SERVER "https://api.invalid" CACHE STRING "Accounts, rides, worlds, diagnostics")
set(PELVANTIR_SOCIAL_SERVER "https://social.invalid" CACHE STRING "Communities")
set(PELVANTIR_STUDIO_SERVER "https://studio.invalid" CACHE STRING "Asset library and the Studio on the web")
set(PELVANTIR_MULTIPLAYER_SERVER "https://rooms.invalid" CACHE STRING "Rooms of riders")
set(PELVANTIR_TERRAIN_SERVER "https://terrain.invalid" CACHE STRING "Heights of the world, as terrarium tiles")
set(PELVANTIR_STREAM_TLS_SERVER "" CACHE STRING "A streaming service that takes rtmps")
set(PELVANTIR_STREAM_SERVER "" CACHE STRING "The same by rtmp")
set(PELVANTIR_WEB_HOSTS "pelvantir.invalid www.pelvantir.invalid ride.pelvantir.invalid" CACHE STRING
    "Hosts whose pages lead to rides, with blanks between; that of the accounts counts by itself")
set(PELVANTIR_UPDATE_FEED "" CACHE STRING
    "Where newer releases lie. Empty: a developer's build, which looks for none and sends no diagnostics by itself")
set_property(SOURCE native/windows/src/toolbox/servers.cpp APPEND PROPERTY
             COMPILE_DEFINITIONS PELVANTIR_UPDATE_FEED="${PELVANTIR_UPDATE_FEED}")
string(REGEX REPLACE "^[a-z]+://([^/:]*).*" "\\1" api_host "${PELVANTIR_API_SERVER}")
string(TOLOWER "${PELVANTIR_WEB_HOSTS} ${api_host}" web_hosts)
set_property(SOURCE native/core/src/links/ride_link.cpp APPEND PROPERTY
             COMPILE_DEFINITIONS PELVANTIR_WEB_HOSTS="${web_hosts}")
foreach(server API SOCIAL STUDIO MULTIPLAYER TERRAIN STREAM_TLS STREAM)
  set_property(SOURCE native/windows/src/toolbox/servers.cpp APPEND PROPERTY
               COMPILE_DEFINITIONS PELVANTIR_${server}_SERVER="${PELVANTIR_${server}_SERVER}")
endforeach()
