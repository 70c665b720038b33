#pragma once
#include <optional>

#include "rider/rider_view.h"
#include "sensors/sensor_view.h"

// Everything that screens may read, as the application sees it in this frame. Each record lives in a header
// of its owner; a null pointer hides what needs it. Keep none of them beyond the frame.
namespace pvw {

struct CatalogView;  // home/home_view.h, with RouteView and HomeView
struct RouteView;
struct RideScreenView;  // screens/ride_screen_settings.h
struct LoadingView;     // ride_hud.h, with the next three
struct RideHud;
struct RideSummary;
struct RoadsView;
class TrainingHub;
struct SocialState;
struct TileStudioView;
class PacePlanState;
struct CollectionsView;
struct CreationsView;
struct HomeView;
struct DeveloperView;
struct EditorView;  // studio/editor_view.h
struct LinkView;
struct StorageView;
struct LiveView;  // ride_hud.h, with the next two
struct SkyView;
struct CaptureView;
struct RoomView;

struct UiFrame {
  const CatalogView* catalog = nullptr;  // the worlds, and what the front page says about them
  const RouteView* route = nullptr;      // the world whose page is open
  const LoadingView* climb = nullptr;    // the loading page of every world
  const RideHud* ride = nullptr;
  const RideSummary* rideSummary = nullptr;
  const RideScreenView* rideScreen = nullptr;  // which of the ride's figures are shown
  std::optional<SensorsView> sensors;
  std::optional<RiderView> rider;  // who rides
  const RoadsView* roads = nullptr;
  const TrainingHub* hub = nullptr;  // there once it is loaded
  const SocialState* community = nullptr;
  const TileStudioView* tiles = nullptr;
  const PacePlanState* pace = nullptr;
  const CollectionsView* collections = nullptr;
  const CreationsView* worldEditing = nullptr;
  const HomeView* home = nullptr;
  const DeveloperView* developer = nullptr;
  const EditorView* editor = nullptr;
  const LinkView* link = nullptr;
  const StorageView* storage = nullptr;
  const LiveView* live = nullptr;
  const SkyView* sky = nullptr;
  const RoomView* room = nullptr;
  const CaptureView* capture = nullptr;
  bool imperial = false;
  bool fullscreen = false;
};

}  // namespace pvw
