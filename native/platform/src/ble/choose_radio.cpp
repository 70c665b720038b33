#include <cstdio>

#include "ble/radio_bluez.h"
#include "platform/process.h"
#include "platform/scripted_radio.h"

namespace platform::ble {

std::shared_ptr<Radio> openRadio() {
  const auto wanted = environment("PELVANTIR_RADIO");
  if (!wanted) return openBluezRadio();
  std::string error;
  pv::Json script = radioScript(*wanted, error);
  if (script)
    std::printf("scripted radio: %s\n", wanted->c_str());
  else
    std::fprintf(stderr, "error: PELVANTIR_RADIO: %s\n", error.c_str());
  if (!script) script = pv::Json::object().set("radio", "unsupported");
  auto radio = std::make_shared<ScriptedRadio>(script);
  radio->playInRealTime();
  return radio;
}

}  // namespace platform::ble
