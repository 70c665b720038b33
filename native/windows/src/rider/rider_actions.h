#pragma once

namespace pvw {

class Rider;
struct UiAction;

// The rows of the settings screens and the looks of the kit studio. False when the action is about something else.
bool changeRiderSetting(Rider& rider, const UiAction& action);

}  // namespace pvw
