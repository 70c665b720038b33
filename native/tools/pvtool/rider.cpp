// The rider's files as the program reads them: what is in them, whether the rig fits, and pictures from near.
#include "pv/rider/model.h"

#include <cstdio>
#include <exception>
#include <optional>

#include "platform/clock.h"
#include "pv/apparel/kit_design.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "shared/command.h"
#include "world_view.h"

namespace {

// Radians in one degree; --from 90 becomes 90 * 0.01745 = 1.571 for the orbit's yaw.
constexpr float degree = 0.0174532925f;

// The result tells whether the rider loads and its rig map fits. A missing coarser model or a hair
// that does not load only prints a line and leaves the result alone. riderCommand draws nothing
// after false.
bool printFiles(const std::string& folder) {
  const std::unique_ptr<pv::RiderModel> model = pv::loadRiderModel(pv::joinPath(folder, "cyclist.glb"));
  if (!model) {
    std::fprintf(stderr, "no rider in %s\n", folder.c_str());
    return false;
  }
  // These are added before the counts are printed, because the triangle line below reads
  // lodTriangles.
  for (const char* lod : {"cyclist-lod1.glb", "cyclist-lod2.glb", "cyclist-lod3.glb"}) {
    if (!model->addLod(pv::joinPath(folder, lod))) std::printf("missing    %s\n", lod);
  }
  for (const pv::RiderModel::Mesh& mesh : model->meshes) {
    std::printf("%-14s %6zu vertices %6zu triangles\n", mesh.material.name.c_str(), mesh.vertices.size(),
                mesh.indices.size() / 3);
  }
  // This line stays open: the counts follow on it, each hair begins with its own line break, and
  // the break before "rig" closes the last one.
  std::printf("triangles  %d", model->triangles);
  for (const std::int32_t count : model->lodTriangles) std::printf("  %d", count);
  for (const pv::FolderEntry& hair : pv::listFolder(pv::joinPath(folder, "hair"))) {
    const bool fits = model->makeHeadAttachment(pv::joinPath(folder, "hair", hair.name)) != nullptr;
    std::printf("\nhair       %s%s", hair.name.c_str(), fits ? "" : " does not load");
  }
  const bool fits = pv::loadRigMap(*model, pv::joinPath(folder, "rider-rig.json"));
  std::printf("\nrig        %s\n", fits ? model->rigReport.c_str() : model->rigError.c_str());
  return fits;
}

// "jersey=#aa2020,hairStyle=1": the fields of RiderLook.
pv::RenderLook readLook(const std::string& text) {
  // Names that the text leaves out keep the defaults of RiderLook.
  pv::RiderLook look;
  // Each row holds a reference into look, so a write to field.value changes look itself, although
  // the table is const.
  const struct {
    const char* name;
    std::int32_t& value;
    bool colour;
  } fields[] = {{"jersey", look.jersey, true},        {"bibs", look.bibs, true},
                {"helmet", look.helmet, true},        {"bike", look.bike, true},
                {"shoes", look.shoes, true},          {"hair", look.hair, true},
                {"hairStyle", look.hairStyle, false}, {"skin", look.skin, true},
                {"face", look.face, false},           {"glasses", look.glasses, false}};
  for (const std::string& part : pv::splitText(text, ',')) {
    const std::vector<std::string> pair = pv::splitText(part, '=');
    for (const auto& field : fields) {
      // A part without exactly one name and one value, or with an unknown name, is passed over in
      // silence. If a name comes twice, the later value wins.
      if (pair.size() != 2 || pair[0] != field.name) continue;
      // A number that cannot be read counts as 0, so "hairStyle=x" gives style 0.
      field.value = field.colour ? pv::look::parseHexColour(pair[1])
                                 : pv::toInt32(pv::parseNumber(pair[1]).value_or(0));
    }
  }
  return pv::look::toRenderLook(look);
}

// A built-in design, a tour's jersey ("gc", "kom") or a file with a design's text.
std::optional<pv::apparel::KitDesign> readKit(const std::string& name) {
  // The order decides what a name means: presets first, then the three jerseys, then files. A file
  // that is itself called "gc" needs a path such as "./gc".
  if (const pv::apparel::KitDesign* preset = pv::apparel::findKitPreset(name)) return *preset;
  if (name == "gc" || name == "points" || name == "kom") return pv::apparel::tourJersey(name, nullptr);
  pv::Bytes text;
  if (!pv::readFile(name, text)) return std::nullopt;
  return pv::apparel::parseKitDesign({reinterpret_cast<const char*>(text.data()), text.size()});
}

// A picture every half second from behind, through whatever bends come.
int rideAlong(WorldView& view, pv::Ride& ride, double kmh, const std::string& out) {
  // Five steps of 0.1 s lie between two pictures, so twelve pictures cover 6 s of riding.
  constexpr int pictures = 12, steps = 5;
  // riderCommand holds the rider for its still pictures; that is undone here before the speed is
  // pinned.
  ride.holdRider = false;
  ride.speedPinned = true;
  ride.pinnedSpeedKmh = static_cast<float>(kmh);
  for (int i = 0; i < pictures; ++i) {
    view.draw(ride, 0.1, steps);
    // "out/rider.png" becomes "out/rider-00.png" to "out/rider-11.png". The first picture that
    // cannot be written ends the ride.
    if (!view.save(out.substr(0, out.rfind('.')) + pv::formatString("-%02d.png", i))) return 1;
  }
  return 0;
}

}  // namespace

// Prints the report on the files first and goes on to pictures only with --world. Returns 64 for
// wrong arguments, 1 when something cannot be loaded, drawn or written, and 0 otherwise.
int riderCommand(tools::Arguments& arguments) {
  const auto world = arguments.option("--world");
  const std::string out = arguments.option("--out").value_or("out/rider.png");
  const std::string look = arguments.option("--look").value_or("");
  const auto kit = arguments.option("--kit");
  // Each entry gives one picture: "0,90,180" makes three.
  const std::vector<std::string> views = pv::splitText(arguments.option("--from").value_or("90"), ',');
  pv::Ride ride;
  ride.holdRider = true;
  ride.distanceM = arguments.number("--at", 60);
  ride.orbitPitch = static_cast<float>(arguments.number("--pitch", 5)) * degree;
  ride.orbitDistance = static_cast<float>(arguments.number("--dist", 3.7));
  ride.orbitHeight = static_cast<float>(arguments.number("--height", 0.98));
  const double crank = arguments.number("--crank", 0);
  const double rideKmh = arguments.number("--ride", 0);
  const std::vector<std::string> posture = pv::splitText(arguments.option("--posture").value_or(""), ',');
  const int others = static_cast<int>(arguments.number("--others", 0));
  const auto ahead = static_cast<float>(arguments.number("--ahead", 3));
  const int size = static_cast<int>(arguments.number("--size", 900));
  // The folder is taken after the options, and nothing may be left over then; a second folder, for
  // instance, brings the usage text.
  const auto folder = arguments.next();
  if (!folder || !arguments.rest().empty()) {
    std::fprintf(
        stderr,
        "usage: pvtool rider ASSETS [--world FOLDER --from DEGREES,… --pitch DEGREES --dist M --height M "
        "--crank DEGREES --look NAME=VALUE,… --kit PRESET|FILE --posture BEND,DROPS,STANDING --others N "
        "--ahead M --ride KMH --size PIXELS "
        "--out "
        "FILE.png]\n");
    return 64;
  }
  if (!printFiles(*folder)) return 1;
  if (!world) return 0;
  try {
    WorldView view;
    // The one size serves as width and height, so pictures are square.
    if (!view.open(*world, size, size, pv::joinPath(*folder, "cyclist.glb"), WorldView::Scenery::none))
      return 1;
    view.renderer().setRiderLook(readLook(look));
    if (kit) {
      const std::optional<pv::apparel::KitDesign> design = readKit(*kit);
      if (!design) {
        std::fprintf(stderr, "no kit design: %s\n", kit->c_str());
        return 1;
      }
      // The time covers both calls, since finishKit belongs to the painting. The renderer gets a
      // pointer to design, which lives until the end of this block, past finishKit.
      const double start = platform::nowSeconds();
      view.renderer().setKitDesign(&*design);
      view.renderer().finishKit();
      std::printf("kit        painted in %.0f ms\n", 1000 * (platform::nowSeconds() - start));
    }
    // A posture counts only with all three numbers, as in "0.5,1,0"; otherwise it is left unset. A
    // part that cannot be read is 0.
    if (posture.size() == 3) {
      const auto part = [&](std::size_t i) {
        return static_cast<float>(pv::parseNumber(posture[i]).value_or(0));
      };
      view.renderer().rider.heldPosture = pv::Posture{part(0), part(1), part(2)};
    }
    if (others > 0) view.addOthers(others, ahead);
    view.draw(ride, 0, 1);
    // A ride takes the place of the still pictures, so --crank and --from have no effect with it.
    if (rideKmh > 0) return rideAlong(view, ride, rideKmh, out);
    // One second more than a turn brings the crank up to its speed and round to the angle.
    ride.heldCadenceRpm = static_cast<float>(60 + crank / 6);
    // For --crank 90 the cadence is 60 + 90 / 6 = 75 rpm. That is 450 degrees in a second, one
    // turn and the 90 asked for.
    view.draw(ride, 1, 1);
    // With the cadence back at 0 and no time passing in the draws below, the views show the same
    // pose from different sides.
    ride.heldCadenceRpm = 0;
    for (const std::string& from : views) {
      ride.orbitYaw = static_cast<float>(pv::parseNumber(from).value_or(0)) * degree;
      view.draw(ride, 0, 2);
      // A single view keeps the name as given. With several, the angle goes in as it was typed:
      // "out/rider.png" and "0,90" give "out/rider-0.png" and "out/rider-90.png".
      if (!view.save(views.size() == 1 ? out : out.substr(0, out.rfind('.')) + "-" + from + ".png")) return 1;
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
  return 0;
}
