/*
 * Turns a map document into a RigMap and answers with the first reason to refuse it. readRigMap
 * checks the format and the roles, then reads the vectors and the stroke table, and lastly the
 * nodes and plain numbers. Roles come before nodes so that the indices stored in the map are known
 * to exist in the model. Vectors and the table are compulsory, while plain numbers have fallbacks.
 * A refused map may be partly filled, so its contents count only when the answer is empty.
 */
#include "rig_reader.h"

#include "pv/base/number.h"
#include "pv/rider/model.h"

namespace pv {
namespace {

// The pelvis, spine, neck and head roles are not listed: findBody in rig.cpp treats them as
// optional.
constexpr const char* requiredRoles[] = {
    "frame",  "rearWheel", "frontWheel", "crank", "pedalL",    "pedalR",   "fork",
    "thighL", "calfL",     "footL",      "toeL",  "thighR",    "calfR",    "footR",
    "toeR",   "upperArmL", "forearmL",   "handL", "upperArmR", "forearmR", "handR"};

std::int64_t integerOr(const Json& value, std::int64_t fallback) {
  return value.asInt().value_or(fallback);
}
std::string numberText(std::int64_t number) {
  return std::to_string(number);
}

// A map fits the very file that it was made for, not one that merely looks like it.
std::string checkRoles(const RiderModel& model, const Json& document) {
  const Json nodes = model.glb->json()["nodes"];
  const auto count = static_cast<std::int64_t>(model.parent.size());
  const std::int64_t made = integerOr(document["model"]["nodes"], 0);
  // A map without a node count reads as 0, so it does not fit a model that has nodes.
  if (made != count)
    return "the map is for a model of " + numberText(made) + " nodes, this one has " + numberText(count);
  // Goes through the roles that the map lists, optional ones included, so a wrong spine node
  // refuses the map although a missing one does not.
  for (const auto& [name, role] : document["roles"].members()) {
    const std::int64_t node = integerOr(role["node"], -1);
    if (node < 0 || node >= count) return "role " + name + ": no node";
    const std::string start = "role " + name + ": node " + numberText(node);
    const auto at = static_cast<std::size_t>(node);
    const std::string called = jsonStringOr(nodes.at(at)["name"], "");
    const std::string expected = jsonStringOr(role["name"], "");
    if (called != expected) return start + " is \"" + called + "\", the map says \"" + expected + "\"";
    // A parent left out reads as -9, which keeps it apart from a written -1.
    const std::int64_t under = integerOr(role["parent"], -9);
    if (under != model.parent[at])
      return start + " hangs under " + numberText(model.parent[at]) + ", the map says " + numberText(under);
  }
  // Listed roles have passed by now, so this catches the ones that are absent altogether.
  for (const char* role : requiredRoles) {
    if (roleNode(document, role) < 0) return std::string("role ") + role + " is missing from the map";
  }
  return "";
}

// Each row names a place in the document and the field it fills. The first missing vector ends the
// reading, with the earlier rows already written to the map.
bool readVectors(const Json& mechanics, RigMap& map) {
  const struct {
    const char *part, *side, *name;
    float3* to;
  } rows[] = {{"rearWheel", nullptr, "hub", &map.rearHub},
              {"frontWheel", nullptr, "hub", &map.frontHub},
              {"rearWheel", nullptr, "axisLocal", &map.rearWheelAxis},
              {"frontWheel", nullptr, "axisLocal", &map.frontWheelAxis},
              {"crank", nullptr, "axisLocal", &map.crankAxis},
              {"steering", nullptr, "axisLocal", &map.steeringAxis},
              {"pedalL", nullptr, "axisLocal", &map.pedalAxes[0]},
              {"pedalR", nullptr, "axisLocal", &map.pedalAxes[1]},
              {"feet", "L", "cleatLocal", &map.legs[0].cleatLocal},
              {"feet", "R", "cleatLocal", &map.legs[1].cleatLocal},
              {"hands", "L", "anchorInFork", &map.arms[0].anchorInFork},
              {"hands", "R", "anchorInFork", &map.arms[1].anchorInFork}};
  for (const auto& row : rows) {
    // Rows with a side go one level deeper: feet, L, cleatLocal against crank, axisLocal.
    const Json part = row.side ? mechanics[row.part][row.side] : mechanics[row.part];
    const auto vector = rigVector(part[row.name]);
    if (!vector) return false;
    *row.to = *vector;
  }
  for (std::size_t i = 0; i < 2; ++i) {
    const Json hand = mechanics["hands"][i == 0 ? "L" : "R"];
    // Drops and tops are optional and fall back to the hand's anchor, so this must come after the
    // rows above have read anchorInFork.
    map.arms[i].dropsInFork = rigVector(hand["dropsInFork"]).value_or(map.arms[i].anchorInFork);
    map.arms[i].topsInFork = rigVector(hand["topsInFork"]).value_or(map.arms[i].anchorInFork);
  }
  return true;
}

std::string readCrankTable(const Json& table, std::vector<CrankKey>& keys) {
  for (const Json& row : table.items()) {
    // A row that does not hold exactly two values is skipped; the table is then judged by the rows
    // that remain.
    if (row.size() == 2) keys.push_back({row.at(0).numberOr(0), row.at(1).numberOr(0)});
  }
  constexpr float full = 6.2831855f;
  // The count is tested first, so an empty table never reaches back(). The last angle may miss a
  // full turn by 0.001 rad: 6.2825 passes, 6.28 does not. The first must be exactly 0.
  if (keys.size() < 4 || !(std::fabs(keys.back().angle - full) <= 0.001f) || keys[0].angle != 0)
    return "the map's stroke table is not one revolution";
  for (std::size_t i = 1; i < keys.size(); ++i) {
    // Time must rise at each key, so no two keys share a moment, but the angle may stand still
    // between keys.
    if (!(keys[i].time > keys[i - 1].time && keys[i].angle >= keys[i - 1].angle))
      return "the map's stroke table is not monotonic";
  }
  return "";
}

// Index 0 is the left side and 1 the right, which rig.cpp relies on when it unpacks the legs as
// left and right. checkRoles has already made sure that these roles exist.
void readNodes(const Json& document, RigMap& map) {
  const auto node = [&](const std::string& role) { return roleNode(document, role.c_str()); };
  map.frame = node("frame");
  map.rearWheel = node("rearWheel");
  map.frontWheel = node("frontWheel");
  map.crank = node("crank");
  map.fork = node("fork");
  for (std::size_t i = 0; i < 2; ++i) {
    const std::string side = i == 0 ? "L" : "R";
    RigLeg& leg = map.legs[i];
    leg.thigh = node("thigh" + side);
    leg.calf = node("calf" + side);
    leg.foot = node("foot" + side);
    leg.toe = node("toe" + side);
    leg.pedal = node("pedal" + side);
    RigArm& arm = map.arms[i];
    arm.upperArm = node("upperArm" + side);
    arm.forearm = node("forearm" + side);
    arm.hand = node("hand" + side);
  }
}

}  // namespace

std::optional<float3> rigVector(const Json& value) {
  if (value.size() != 3) return std::nullopt;
  return float3{value.at(0).numberOr(0), value.at(1).numberOr(0), value.at(2).numberOr(0)};
}

std::int32_t roleNode(const Json& map, const char* role) {
  return toInt32(map["roles"][role]["node"].asNumber().value_or(-1));
}

std::string readRigMap(const RiderModel& model, const Json& document, RigMap& map) {
  // The format must match to the letter, so a map with another number at the end is refused before
  // its contents are looked at.
  if (jsonStringOr(document["format"], "") != "pelvantir-rider-rig/1")
    return "unknown format " + jsonStringOr(document["format"], "-");
  std::string problem = checkRoles(model, document);
  if (!problem.empty()) return problem;
  const Json mechanics = document["mechanics"], clip = document["clip"];
  if (!readVectors(mechanics, map)) return "the map's mechanics are incomplete";
  problem = readCrankTable(clip["crankTable"], map.crankTable);
  if (!problem.empty()) return problem;

  readNodes(document, map);
  const Json rear = mechanics["rearWheel"], front = mechanics["frontWheel"], steering = mechanics["steering"];
  // Radii and wheelbase fall back to 0 on purpose of no default size: bindRigMap refuses such a
  // bicycle.
  map.rearRadius = rear["radius"].numberOr(0);
  map.frontRadius = front["radius"].numberOr(0);
  // The mean of both tyres, each with its own fallback: 0.0145 at the rear and none given at the
  // front makes 0.014.
  map.tyreHalfWidth =
      (rear["tyreHalfWidth"].numberOr(0.0135f) + front["tyreHalfWidth"].numberOr(0.0135f)) / 2;
  map.wheelbase = mechanics["wheelbase"].numberOr(0);
  // Degrees become radians here; the fallback of 70 gives about 1.222.
  map.headAngle = steering["headAngleDeg"].numberOr(70) * 3.14159274f / 180;
  map.phase0 = mechanics["crank"]["phase0"].numberOr(0);
  map.steerSign = steering["steerSign"].numberOr(1);
  map.strokeAngle0 = clip["stroke"]["angle0"].numberOr(0);
  return "";
}

}  // namespace pv
