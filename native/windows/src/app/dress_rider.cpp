#include "app/dress_rider.h"

#include "app/app.h"
#include "training/kit_shelf.h"

namespace pvw {

void dressRider(App& app) {
  const TrainingHub& hub = app.services.hub;
  if (!hub.ready || !app.options.kitDesign.empty()) return;
  const LookChoices& chosen = hub.settings.look;
  pv::RiderLook look;
  look.hair = chosen[5];
  look.hairStyle = chosen[6];
  look.skin = chosen[7];
  look.face = chosen[8];
  look.glasses = chosen[9];
  app.renderer->setRiderLook(pv::look::toRenderLook(look));
  app.renderer->setKitDesign(&hub.kits->shown());
}

}  // namespace pvw
