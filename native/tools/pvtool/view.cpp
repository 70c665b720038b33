// Pictures of a world as the program draws it, from places along its road. Needs no window.
#include <cstdio>
#include <exception>

#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/stage/scene.h"
#include "shared/command.h"
#include "world_view.h"

namespace {

struct View {
  std::vector<double> places;  // metres along the road
  std::string out;
  int width = 1280, height = 720;
  float up = 2.2f;     // eye over the road
  float right = 0;     // of the road's middle
  float turn = 0;      // from the way of travel, degrees
  float down = 0.06f;  // of the line of sight, a metre ahead
  int frames = 2;
};

// Opens the world once for all places and stops at the first picture that cannot be saved; those
// written before it stay.
bool draw(const std::string& folder, const View& view) {
  WorldView world;
  if (!world.open(folder, view.width, view.height, "", WorldView::Scenery::all)) return false;
  const pv::RouteLine& road = world.stage().roadLine;
  for (const double place : view.places) {
    const auto d = static_cast<float>(place);
    const pv::float3 at = road.pointAt(d);
    // A chord over 4 m of road, since a single point has no direction.
    const pv::float3 ahead = pv::levelDirection(road.pointAt(d - 2), road.pointAt(d + 2));
    const float turn = view.turn * 0.0174532925f;
    // Turns the way of travel about the vertical. At 90 degrees it becomes {-ahead.z, 0, ahead.x},
    // the same side to which a positive view.right moves the eye.
    const pv::float3 way = {ahead.x * std::cos(turn) - ahead.z * std::sin(turn), 0,
                            ahead.x * std::sin(turn) + ahead.z * std::cos(turn)};
    pvw::PinnedCamera camera;
    camera.eye = at + pv::float3{-ahead.z, 0, ahead.x} * view.right + pv::float3{0, view.up, 0};
    // The target lies 10 m off, so the slope is multiplied by 10: the default 0.06 puts it 0.6 m
    // below the eye's level.
    camera.target = camera.eye + way * 10 - pv::float3{0, 10 * view.down, 0};
    world.switches.pinned = camera;
    pv::Ride ride;
    ride.distanceM = place;
    ride.paused = true;
    world.draw(ride, 0.016, view.frames);
    // A single place keeps the name as given. With several, the last four characters make way for
    // the metres: out/view.png at 60 becomes out/view-60.png. viewCommand has made sure that those
    // four are ".png".
    const std::string file = view.places.size() == 1 ? view.out
                                                     : view.out.substr(0, view.out.size() - 4) +
                                                           pv::formatString("-%.0f.png", place);
    if (!world.save(file)) return false;
  }
  return true;
}

}  // namespace

int viewCommand(tools::Arguments& arguments) {
  View view;
  view.out = arguments.option("--out").value_or("out/view.png");
  for (const std::string& text : pv::splitText(arguments.option("--at").value_or("60"), ',')) {
    view.places.push_back(pv::parseNumber(text).value_or(0));
  }
  // Without exactly two parts the default size stays.
  const std::vector<std::string> size = pv::splitText(arguments.option("--size").value_or("1280x720"), 'x');
  if (size.size() == 2) {
    view.width = pv::toInt32(pv::parseNumber(size[0]).value_or(0));
    view.height = pv::toInt32(pv::parseNumber(size[1]).value_or(0));
  }
  view.up = static_cast<float>(arguments.number("--up", view.up));
  view.right = static_cast<float>(arguments.number("--right", view.right));
  view.turn = static_cast<float>(arguments.number("--turn", view.turn));
  view.down = static_cast<float>(arguments.number("--down", view.down));
  // Only now, after the options have taken their values out of the list: next() would otherwise
  // take the 3 of "--up 3" for the folder.
  const auto folder = arguments.next();
  // Words still in the list were not understood, so they end in the usage text just as a missing
  // folder does.
  if (!folder || !arguments.rest().empty() || !view.out.ends_with(".png")) {
    std::fprintf(stderr,
                 "usage: pvtool view WORLDFOLDER [--at M,M…] [--out FILE.png] [--size WxH] [--up M] "
                 "[--right M] [--turn DEGREES] [--down SLOPE]\n");
    return 64;
  }
  try {
    return draw(*folder, view) ? 0 : 1;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
