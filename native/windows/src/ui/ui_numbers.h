#pragma once
#include <cstdint>

// The numbers of pages, sheets and actions. They stand in settings, captures and log lines: never renumber.
// The three count for themselves: page 3, sheet 3 and action 3 have nothing to do with each other.
namespace pvw {

// What fills the window.
enum class Page : std::int32_t {
  Home = 0,
  Route = 1,  // of a world
  Loading = 2,
  Ride = 3,
  Road = 4,  // one of the rider's own
  YourRoads = 5,
  Groups = 6,
  Group = 7,
  Studio = 8,
  Land = 9,
  TrainingLog = 10,
  Train = 11,
  Account = 12,
  Events = 13,
  Journey = 14,    // a collection of worlds ridden in order
  HomeAgain = 15,  // becomes Home
  Editor = 16,
};

// What lies over a page. Sheets stack; only the top one is drawn and takes input.
enum class Sheet : std::int32_t {
  None = 0,
  Pause = 1,
  Shortcuts = 2,
  RideComplete = 3,
  EndRide = 4,
  DiscardRide = 5,
  Sensors = 6,
  SignIn = 7,
  RenameRoad = 8,
  DeleteRoad = 9,
  NewGroup = 11,
  JoinByInvitation = 12,
  GroupTools = 13,
  LeaveGroup = 14,
  GroupFeedback = 15,
  ScheduleRide = 16,
  Workout = 17,
  Settings = 18,
  CreateAccount = 19,
  ResetPassword = 20,
  RemoveRide = 21,
  SignOut = 22,
  DeleteWorkout = 23,
  RideDetail = 24,
  NewLand = 25,
  WorldEditor = 26,
  DeleteLand = 27,
  PacePlan = 28,
  RideScreenSettings = 29,
  KitStudio = 30,
  PowerLost = 31,
  PowerByGradient = 32,
  WorkoutEditor = 33,
  PlanDetail = 34,
  Share = 35,
  SharedItem = 36,
  BuildWorld = 37,
  Creations = 38,
  JoinRide = 39,
  Riding = 40,
  PlanEditor = 41,
  ImportHistory = 42,
  Developer = 43,
  AddObject = 44,
  SaveChanges = 45,
  SettingsHub = 46,
  YourNumbers = 47,
  ReportProblem = 48,
  FirstRide = 49,
  NewWorld = 50,
  RaceDetail = 51,
  SimulatedRider = 52,
  ScheduleRace = 53,
  Welcome = 54,
  RideCode = 55,
  DeleteAccount = 56,
  Report = 57,
  BlockedRiders = 58,
  Guidelines = 59,
  TourDetail = 60,
  NewTour = 61,
  AddTourStage = 62,
  Storage = 63,
  StorageRemove = 64,
  Livestream = 65,
  UnsavedRides = 66,
};

// What a screen asks the application to do. The kinds in the second half carry a command word in their text.
enum class Action : std::int32_t {
  None = 0,
  OpenWorld = 1,  // id: the world
  Ride = 2,       // id: the world, value: where to start, text: "group" or nothing
  Back = 3,
  Pause = 4,
  Resume = 5,
  Finish = 6,
  SaveRide = 7,
  DiscardRide = 8,
  EndRide = 9,
  KeepRiding = 10,
  PowerUp = 11,
  PowerDown = 12,
  SetPower = 13,  // value: watts
  SimulatedPower = 14,
  NextCamera = 15,
  Camera = 16,     // index
  HudHidden = 17,  // index: 1 hidden, 0 shown
  FullScreen = 18,
  Units = 19,
  Quit = 20,
  FindSensors = 21,
  SearchAgain = 22,
  ConnectSensor = 23,  // id: the device's; so for ForgetSensor and UseSensor
  ForgetSensor = 24,
  SignInWanted = 25,
  SignIn = 26,
  SignOut = 27,
  OpenGpx = 28,
  RoadOpened = 29,  // id: the road
  RideRoad = 30,    // id: the road, value: where to start
  RenameRoad = 31,  // id, text
  DeleteRoad = 32,  // id
  YourRoads = 33,
  TabShown = 34,  // index: the tab
  SocialBack = 35,
  OpenGroup = 36,  // text: its id
  JoinGroup = 37,
  LeaveGroup = 38,
  CreateGroup = 39,
  AcceptInvitation = 40,
  GroupPost = 41,
  GroupFeedback = 42,
  ScheduleRide = 43,
  StageEnd = 44,   // index: 1 on to the next stage, 2 loop this one
  JoinEvent = 45,  // text: the world's id, text2: the room's code
  Tour = 46,
  Race = 47,
  Invitation = 48,
  DeleteGroup = 49,
  GroupRole = 50,
  RemoveMember = 51,
  OpenWorldById = 52,
  RideWorldById = 53,
  FoundersCard = 54,
  WebStudio = 55,
  Pace = 56,     // pace plan and the rider's numbers
  Studio = 57,   // land and forest tools
  Workout = 58,  // workouts and plans
  RefreshAccount = 59,
  ExportRide = 60,
  ShowRide = 61,
  DeleteRide = 62,
  ClearWorkoutMessage = 63,
  ImportWorkout = 64,
  SelectWorkout = 65,
  UnselectWorkout = 66,
  ExportWorkout = 67,
  DeleteWorkout = 68,
  ClearAccountMessage = 69,
  SaveProfile = 70,
  CreateAccount = 71,
  ResetPassword = 72,
  UnitsSetting = 73,
  CameraSetting = 74,
  DiagnosticsSetting = 75,
  RideWithOthers = 76,
  RestartAndUpdate = 77,
  RiderLook = 78,
  HudItem = 79,  // index: the bit of the ride screen's block
  Commentary = 80,
  Kit = 81,
  PowerSmoothing = 82,  // index: 1 average of three seconds, 0 instant
  TrainerDifficulty = 83,
  UseSensor = 84,
  ConnectTrainingLog = 85,
  DisconnectTrainingLog = 86,
  Share = 87,
  Choice = 88,
  Editor = 89,
  Room = 90,
  ReportProblem = 91,
  Welcome = 92,
  RideCode = 93,
  DeleteAccount = 94,
  PasteRideCode = 95,
  Report = 96,
  Moderation = 97,
  Storage = 98,
  Stream = 99,
  RideCommand = 100,  // "headlight", "ride-light", "light", "clock"
};

}  // namespace pvw
