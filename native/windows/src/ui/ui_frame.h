#pragma once
#include <string_view>

// Everything that screens may read, as the application sees it in this frame. Each record lives in a header
// of its owner; a null pointer hides what needs it. Keep none of them beyond the frame.
namespace pv {
struct WorldEntry;
}

namespace pvw {

struct CatalogView;     // worlds/catalog_view.h
struct RideScreenView;  // ride/screens/ride_screen_settings.h
struct LoadingView;     // home/loading_view.h
struct RideHud;         // ride/ride_hud.h, with RideSummary and SkyView
struct RideSummary;
struct RoadsView;
class KitShelf;
class History;
class Workouts;
struct SocialState;
struct TileStudioView;
class PacePlanState;
struct CollectionsView;
struct CreationsView;
struct HomeView;  // home/home_view.h
struct DeveloperView;
struct EditorView;  // studio/editor_view.h
struct LinkView;
struct StorageView;
struct LiveView;  // live/live_view.h
struct SkyView;
struct RoomView;
class KnownRoads;
class RideChoice;

struct RiderView;    // rider/rider_view.h
struct SensorsView;  // sensors/sensor_view.h

struct UiFrame {
  const CatalogView* catalog = nullptr;   // the worlds, and what the front page says about them
  const pv::WorldEntry* route = nullptr;  // the world whose page is open
  const KnownRoads* knownRoads = nullptr;
  const LoadingView* loading = nullptr;  // the loading page of every world
  const RideHud* ride = nullptr;
  const RideSummary* rideSummary = nullptr;
  const RideScreenView* rideScreen = nullptr;  // which of the ride's figures are shown
  const SensorsView* sensors = nullptr;
  const RiderView* rider = nullptr;  // who rides
  // Of him what the bar at the top shows, and what asks for an account goes by.
  struct {
    bool offered = false, signedIn = false;
    std::string_view name = {};
  } account;
  const RoadsView* roads = nullptr;
  const History* history = nullptr;  // there once it is loaded, with the next two
  const Workouts* workouts = nullptr;
  const KitShelf* kits = nullptr;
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
  const RideChoice* choice = nullptr;  // how the next ride is ridden
  bool imperial = false;
  bool fullscreen = false;
};

// The condition of most training and account screens.
inline bool trainingLoaded(const UiFrame& frame) {
  return frame.history != nullptr;
}

}  // namespace pvw
