#include "picture/render_log.h"

#include "platform/error.h"

namespace pvw {

bool RenderLog::check(platform::gpu::Code code, std::string_view name) {
  if (code == platform::errorNone) return true;
  errors.push_back(std::string(name) + ": " + platform::errorText(code));
  if (code == platform::errorDeviceRemoved && gpu) {
    errors.push_back("device removed reason: " + platform::errorText(gpu.lostReason()));
  }
  return false;
}

void RenderLog::makeOptional(std::size_t before, std::string_view feature) {
  for (std::size_t i = before; i < errors.size(); i++) {
    warnings.push_back(std::string(feature) + ": " + errors[i]);
  }
  if (errors.size() > before) errors.resize(before);
}

}  // namespace pvw
