#pragma once
#include "home/developer_settings.h"
#include "home/front_page.h"
#include "home/pace_sheet.h"
#include "links/links.h"
#include "live/livestream.h"
#include "picture/renderer.h"
#include "platform/dialogs.h"
#include "platform/instance.h"
#include "platform/keep_awake.h"
#include "program/events/editing.h"
#include "program/events/road_ahead.h"
#include "program/frame_view.h"
#include "program/graphics.h"
#include "program/key_watch.h"
#include "program/main_window.h"
#include "program/measure/key_test.h"
#include "program/measure/readout.h"
#include "program/rider_preview.h"
#include "program/run_state.h"
#include "program/services.h"
#include "program/session_log.h"
#include "program/updates.h"
#include "pv/ride/ride.h"
#include "pv/stage/scene.h"
#include "races/race_ride.h"
#include "ride/company.h"
#include "ride/pace_coach.h"
#include "ride/race_cast.h"
#include "ride/ridden_road.h"
#include "ride/ride_choice.h"
#include "ride/ride_session.h"
#include "ride/sky_controls.h"
#include "ride/stage_stream.h"
#include "rider/rider.h"
#include "roads/known_roads.h"
#include "roads/road_actions.h"
#include "roads/road_heights.h"
#include "roads/your_roads.h"
#include "rooms/multiplayer.h"
#include "rooms/rooms_ui.h"
#include "social/social_hub.h"
#include "studio/ride_edits.h"
#include "studio/tile_studio_session.h"
#include "studio/world_editor.h"
#include "studio/worlds_to_edit.h"
#include "toolbox/client_log.h"
#include "toolbox/errors.h"
#include "toolbox/jobs.h"
#include "toolbox/options.h"
#include "ui/clicks.h"
#include "ui/ui.h"
#include "workouts/pace_plan_state.h"
#include "worlds/journeys.h"
#include "worlds/storage.h"
#include "worlds/store/stores.h"
#include "worlds/world_load.h"
#include "worlds/worlds.h"

namespace pvw {

// The running program: its modules, in the order in which they are made; destroyed in the reverse one. It
// holds no logic. A module is one member here, of a type in a header of its own, and takes what it needs as
// arguments: only files in program/ include this header.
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
  platform::DialogOwner dialogs;  // the desktop's dialogs lie over the window, once there is one
  Graphics graphics;
  SkyControls sky{options, rider, log};
  std::unique_ptr<Renderer> renderer;
  RiderPreview riderPreview;
  std::shared_ptr<pv::SceneData> stage;  // being ridden
  pv::Ride rideState;
  Company company;
  RiddenRoad road;
  RideChoice choice;
  RideSession rideSession;
  YourRoads roads;
  RoadActions roadActions{roads, ui, dialogs, log};
  RoadHeights roadHeights{options, roads, log};
  Ui ui;
  KeyWatch keyWatch;
  KeyTest keyTest;
  FrameViews views;
  Readout readout;
  Stores stores{options, rider, log};  // outlives the threads that use it
  Worlds worlds;
  KnownRoads knownRoads{worlds, roads};
  Journeys journeys{worlds, log};
  StageStream stages{options, rideState,  stage,    road, rideSession,
                     worlds,  knownRoads, journeys, log,  stageWork};
  Storage storage{options, worlds, loader, log};
  FrontPage front;
  RoadAhead ahead;
  std::unique_ptr<Renderer>
      nextRenderer;  // of the world that is being loaded: the thread's until it has ended
  WorldLoad worldLoad;
  Services services{rider, ui, dialogs};
  PacePlanState pace{rider};
  PaceSheet paceSheet{pace, knownRoads, ui, log};
  CoachedRide coachedRide{pace, knownRoads, road, rideSession, company, log};
  Links links{rider, worlds, knownRoads, ui, log, loader, worker};
  Livestream live{ui, log};
  Updates updates;
  RaceCast cast{log};
  SocialHub socialScreens{rider, ui, worlds, knownRoads, roads, services.workouts, choice, cast, log};
  RaceRide raceRide{options, rider, worlds, company, road, rideSession, log, cast, socialScreens};
  TileStudioSession studio{rider, ui, worlds, knownRoads, storage, socialScreens, log};
  Multiplayer multiplayer{choice};
  RoomsUi rooms{choice, rider, worlds, roads, knownRoads, ui, log};
  RideEdits rideEdits{options, rider, stores, log};  // what riders built in the world that is ridden
  WorldEditor worldEditor{rider, ui, log};
  WorldsToEdit worldsToEdit{options, worlds, ui, socialScreens, worldEditor.edits};
  Editing editing;
  Clicks clicks;
  JobQueue worker{JobQueue::AtStop::finish};   // account work
  JobQueue loader{JobQueue::AtStop::drop};     // downloads for the pages
  JobQueue stageWork{JobQueue::AtStop::drop};  // the next stage, and the end of the last one
};

}  // namespace pvw
