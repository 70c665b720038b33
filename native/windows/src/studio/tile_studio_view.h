#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace pvw {

// A tile as lists show it.
struct TileListEntry {
  std::string id = {}, name = {};
  std::string landLabel = {};
  bool hasWorld = false;  // was built at least once
  bool building = false;
  double roadLength = 0;   // metres
  std::string world = {};  // of the last build
  double distanceM = 0, ascentM = 0;
  std::string summary = {};  // "road drawn, trees on auto"
};

enum class LandTool : std::int32_t { shape, road, trees, build };
enum class RoadMode : std::int32_t { draw, move, erase };
enum class TreeMode : std::int32_t { paint, erase };

// What riders may set the brushes to.
struct ToolRange {
  double least = 0, most = 0;
  double held(double value) const { return value > most ? most : value >= least ? value : least; }
};
inline constexpr ToolRange brushSizes = {50, 2500}, brushStrengths = {0.1, 1}, treeSizes = {50, 1000},
                           treeDensities = {0.2, 1};

// The land studio as its pages read it, every frame. The session and the land editor write it; pages ask for
// changes by actions. One that is made by default stands in until there is a session.
struct TileStudioView {
  bool ready = false;
  bool signedIn = false;
  std::vector<TileListEntry> tiles;  // newest first
  int recentPicture = -1;            // interface images; -1: none
  int previewPicture = -1;
  bool creating = false;

  // --- the open tile ---
  bool opening = false;   // also while openError is shown
  bool tileOpen = false;  // ready to edit
  std::string openError;
  std::string tileName, landLabel;
  LandTool tool = LandTool::shape;

  std::int32_t brush = 0;  // pv::tile::Brush
  double size = 600;       // metres, a multiple of 10
  double strength = 0.35;
  bool canUndo = false, canRedo = false;
  std::string notice;  // after an undo or a redo
  float lowest = 0, highest = 0;
  bool topView = false;

  RoadMode roadMode = RoadMode::draw;
  bool loop = false;
  bool roadReady = false;
  std::string roadNote, roadMessage;
  double roadLength = 0, roadClimb = 0, roadSteepest = 0;  // metres, metres, rise over run
  std::vector<float> profileDistance, profileHeight;       // metres, every 10 m of the road

  bool autoTrees = true;
  TreeMode treeMode = TreeMode::paint;
  std::string treeKind = "broadleaf";  // or "conifer", "mixed", "shrubs"
  double density = 0.8;
  double treeSize = 300;   // metres
  double forestShare = 0;  // of the land
  bool treesReady = false;

  // --- the world that is built from it ---
  bool statusSeen = false;
  bool buildSending = false;
  std::string buildStatus, buildStep;
  int buildAhead = 0;
  int credits = -1;  // -1: unknown
  std::string light = "afternoon";
  std::string buildError, buildMessage, builtWorld;
  std::string message;  // of the list
};

// As before any tile was opened; what belongs to the list stays.
void forgetTile(TileStudioView& state);

}  // namespace pvw
