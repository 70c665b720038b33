#pragma once

namespace platform {

// The server means "later", not "no": as good as no answer for what can wait.
constexpr bool saysLater(int httpStatus) {
  return httpStatus == 429 || (httpStatus >= 502 && httpStatus <= 504);
}

}  // namespace platform
