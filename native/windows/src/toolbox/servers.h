#pragma once

// The addresses of the program's own servers, settings of the build. Without them they lead nowhere, so that
// nothing is ever called by accident.
namespace pvw::servers {

extern const char* const api;          // accounts, rides, worlds, diagnostics
extern const char* const social;       // communities
extern const char* const studio;       // asset library and the Studio on the web
extern const char* const multiplayer;  // rooms
extern const char* const terrain;      // heights for roads whose files have none

// Where rides are streamed to until the rider names a server, encrypted and not; either may be empty.
extern const char* const streamTls;
extern const char* const stream;

// Where newer versions are looked for. Empty: a developer's build, which looks for none, registers nothing with
// the desktop and sends no diagnostics by itself.
extern const char* const updateFeed;

}  // namespace pvw::servers
