#include "toolbox/environment.h"

#include "platform/process.h"

namespace pvw {
namespace {

// Behind the host's name comes the end of the address, a path, or a port. Anything else is another host, such
// as "http://localhost.example.org".
bool endsHost(std::string_view rest) {
  if (rest.starts_with(':'))
    rest.remove_prefix(std::min(rest.find_first_not_of("0123456789", 1), rest.size()));
  return rest.empty() || rest.front() == '/' || rest.front() == '?';
}

bool isAccepted(std::string_view url) {
  if (url.starts_with("https://")) return true;
  for (const std::string_view own : {"http://localhost", "http://127.0.0.1"})
    if (url.starts_with(own)) return endsHost(url.substr(own.size()));
  return false;
}

}  // namespace

std::string readUrlOverride(const std::string& variable) {
  const std::string value = platform::environment(variable).value_or("");
  return isAccepted(value) ? value : "";
}

void applyEnvironmentOverrides(Options& options) {
  const struct {
    const char* variable;
    std::string& field;
  } rows[] = {
      {"PELVANTIR_API_BASE", options.apiBase},       {"PELVANTIR_SOCIAL_BASE", options.socialBase},
      {"PELVANTIR_STUDIO_BASE", options.studioBase}, {"PELVANTIR_TERRAIN_BASE", options.terrainBase},
      {"PELVANTIR_MP_URL", options.mpUrl},
  };
  for (const auto& row : rows)
    if (std::string url = readUrlOverride(row.variable); !url.empty()) row.field = std::move(url);
}

}  // namespace pvw
