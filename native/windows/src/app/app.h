#pragma once
#include "app/developer_settings.h"
#include "app/errors.h"
#include "app/frame_view.h"
#include "app/graphics.h"
#include "app/jobs.h"
#include "app/main_window.h"
#include "app/options.h"
#include "app/readout.h"
#include "app/run_state.h"
#include "app/services.h"
#include "app/session_log.h"
#include "app/world_load.h"
#include "collections/journeys.h"
#include "diagnostics/client_log.h"
#include "gpx/road_heights.h"
#include "gpx/your_roads.h"
#include "home/front_page.h"
#include "input/key_test.h"
#include "input/key_watch.h"
#include "links/links.h"
#include "live/livestream.h"
#include "mp/multiplayer.h"
#include "mp/rooms_ui.h"
#include "platform/instance.h"
#include "platform/keep_awake.h"
#include "pv/ride/ride.h"
#include "pv/stage/scene.h"
#include "races/race_ride.h"
#include "renderer/renderer.h"
#include "ride/company.h"
#include "ride/ridden_road.h"
#include "ride/ride_session.h"
#include "ride/sky_controls.h"
#include "rider/rider.h"
#include "shell/updates.h"
#include "riders/rider_preview.h"
#include "ride/stage_stream.h"
#include "social/social_hub.h"
#include "studio/editing.h"
#include "studio/ride_edits.h"
#include "studio/tile_studio_session.h"
#include "training/pace_plan_state.h"
#include "ui/ui.h"
#include "worlds/ride_store.h"
#include "worlds/storage.h"
#include "worlds/worlds.h"

namespace pvw {

// The running program: its modules, in the order in which they are made; destroyed in the reverse one. It
// holds no logic. A module is one member here, of a type in a header of its own, and takes what it needs as
// arguments: only files in app/ and those that connect a module's callbacks include this header.
//
// Constructors touch no file, device, network or thread. A module with a thread has a line in leave.cpp.
struct App {
  Options options;
  ClientLog log;
  SessionLog sessionLog;
  Rider rider;
  Errors errors;
  DeveloperView developer;
  RunState run;
  platform::Instance instance;  // a later start finds this one by it
  platform::KeepAwake awake;
  MainWindow window;
  Graphics graphics;
  SkyControls sky;
  std::unique_ptr<Renderer> renderer;
  RiderPreview riderPreview;
  std::shared_ptr<pv::SceneData> stage;  // being ridden
  pv::Ride rideState;
  Company company;
  RiddenRoad road;
  RideSession rideSession;
  RaceRide raceRide;
  YourRoads roads;
  StageStream stages;
  RoadHeights roadHeights;
  Ui ui;
  KeyWatch keyWatch;
  KeyTest keyTest;
  FrameViews views;
  Readout readout;
  Stores stores;  // outlives the threads that use it
  Worlds worlds;
  Journeys journeys;
  Storage storage;
  FrontPage front;
  WorldLoad worldLoad;
  Services services{rider};
  PacePlanState pace{rider};
  Links links;
  Livestream live;
  Updates updates;
  SocialHub socialScreens;
  TileStudioSession studio;
  Multiplayer multiplayer;
  RoomsUi rooms;
  StudioEdits edits;
  Editing editing;
  JobQueue worker{JobQueue::AtStop::finish};  // account work
  JobQueue loader{JobQueue::AtStop::drop};    // downloads for the pages
  JobQueue stageWork{JobQueue::AtStop::drop};  // the next stage, and the end of the last one
};

}  // namespace pvw
