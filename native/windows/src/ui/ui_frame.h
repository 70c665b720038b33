#pragma once
#include <optional>

#include "sensors/sensor_view.h"

// Everything that screens may read, as the application sees it in this frame. Each record lives in a header
// of its owner; a null pointer hides what needs it. Keep none of them beyond the frame.
namespace pvw {

struct CatalogView;  // home/home_view.h, with RouteView and HomeView
struct RouteView;
struct RideScreenView;  // screens/ride_screen_settings.h
struct LoadingView;  // home/loading_view.h
struct RideHud;  // ride_hud.h, with RideSummary, SkyView and CaptureView
struct RideSummary;
class Rider;
struct RoadsView;
class KitShelf;
class TrainingHub;
class Workouts;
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
struct LiveView;  // live/live_view.h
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
  const Rider* rider = nullptr;  // who rides
  const RoadsView* roads = nullptr;
  TrainingHub* hub = nullptr;     // there once it is loaded, with the next two
  Workouts* workouts = nullptr;
  const KitShelf* kits = nullptr;
  SocialState* community = nullptr;
  const TileStudioView* tiles = nullptr;
  PacePlanState* pace = nullptr;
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
