#pragma once
#include <string>

#include "picture/riders/preview_request.h"
#include "ui/ui_impl.h"

namespace pvw {

// From where the rider is looked at.
struct RiderCamera {
  float turn = 2.25f;                     // radians: 0 from behind, half a turn from the front
  float tilt = 0.1f;                      // upwards
  float distance = 3.3f, height = 1.05f;  // metres; the height is that of the point in the middle
};

// The live picture of the rider that the application draws for the interface: one for all screens.
struct RiderPicture {
  KitPreviewRequest request;  // shown is set anew in each frame that draws the rider
  platform::gpu::Texture picture;
  int number = -1;          // the canvas's
  std::uint32_t frame = 0;  // in which the picture came
  KitPreviewRequest shown;  // what it answered
  double shownAt = 0;       // on the clock of platform/clock.h
  std::string message;      // instead of one
  bool dragging = false;
  RiderCamera grabbed;  // where the camera was when the rider took it
  Point grabbedAt;
};

enum class RiderViewInput {
  Off,   // behind a sheet: the last picture stays
  Turn,  // by dragging; the wheel belongs to the page
  All,   // and to come nearer by the wheel
};
// True when the rider has changed the camera.
bool drawRiderPreview(Ui::Impl& impl, const UiRect& rect, float radius, RiderCamera& camera,
                      RiderViewInput input);

// What the screens want, and the application's answer, anew for each frame: what the texture holds is shown.
KitPreviewRequest riderPictureWanted(const Ui& ui);
void setRiderPicture(Ui& ui, const platform::gpu::Texture& picture);
// Where a picture costs more than the rest of the page: keeps the last one for a while, unless the rider is
// looked at from elsewhere. False: a new one is due.
bool keepRiderPicture(Ui& ui);
void setRiderPictureMessage(Ui& ui, std::string_view text);  // instead of a picture

void turnCamera(RiderCamera& camera, float turn, float tilt,
                float nearer);  // nearer: a factor on the distance

}  // namespace pvw
