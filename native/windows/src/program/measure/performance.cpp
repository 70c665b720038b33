/*
 * Presents the time of the graphics passes and the display's state, as a line of text for reading
 * and as JSON for reports. Both take the passes in the order given and derive the world's share
 * with worldMs. The JSON can be built from the last frame or from averages, since the caller hands
 * in the passes.
 */
#include "program/measure/performance.h"

#include <cmath>
#include <string_view>

#include "program/app.h"
#include "pv/base/text.h"

namespace pvw {
namespace {

struct Label {
  std::string_view pass, label;
};
// Short names for the text line only; the JSON keeps the full names of the passes.
constexpr Label labels[] = {
    {"shadow", "sh"},   {"riderShadow", "rsh"}, {"rider", "rid"},   {"cardsDepth", "czd"}, {"road", "road"},
    {"terrain", "ter"}, {"photoscans", "scan"}, {"cards", "card"},  {"remote", "mp"},      {"sky", "sky"},
    {"drapes", "drp"},  {"water", "wat"},       {"resolve", "res"}, {"upscale", "up"},     {"ui", "ui"},
};

// A pass without a row keeps its own name, so a new one still shows up in the line.
std::string labelOf(const std::string& pass) {
  for (const Label& row : labels)
    if (row.pass == pass) return std::string(row.label);
  return pass;
}

// With 100 steps, 1.234 becomes 1.23.
double rounded(double value, double steps) {
  return std::round(value * steps) / steps;
}

// What the render scale can change: everything before the picture is stretched over the window.
double worldMs(const std::vector<PassTime>& passes) {
  // Relies on the passes being in drawing order. With shadow 1.0, road 2.0, upscale 0.5 and ui 0.3
  // the sum is 3.0; without an "upscale" pass everything is added, the interface included.
  double sum = 0;
  for (const PassTime& pass : passes) {
    if (pass.name == "upscale") break;
    sum += pass.ms;
  }
  return sum;
}

}  // namespace

std::string performanceLine(const App& app) {
  const Graphics& graphics = app.graphics;
  const std::vector<PassTime>& passes = graphics.passes.lastFrame();
  // Begins with a line break, so it can be appended below other text. The world's time stands
  // beside the target of the render scale for comparison.
  std::string line =
      pv::formatString("\n%.0f Hz%s  ·  scale %s (GPU world %.1f / target %.1f ms)  · ",
                       graphics.display.refreshHz, app.run.vsync ? " vsync" : "",
                       graphics.scale.modeText().c_str(), worldMs(passes), graphics.scale.targetMs);
  for (const PassTime& pass : passes)
    line += pv::formatString(" %s %.1f", labelOf(pass.name).c_str(), pass.ms);
  return line;
}

pv::Json gpuPassesJson(const std::vector<PassTime>& passes) {
  pv::Json json = pv::Json::object();
  for (const PassTime& pass : passes) json.set(pass.name, rounded(pass.ms, 100));
  return json;
}

// Works without a renderer or a window: the fields stay in the report with 0, false or an empty
// text, so readers find the same keys in either case.
pv::Json renderStatsJson(const App& app, const std::vector<PassTime>& passes) {
  const Graphics& graphics = app.graphics;
  const Renderer* renderer = app.renderer.get();
  pv::Json json = pv::Json::object();
  json.set("gpuPasses", gpuPassesJson(passes)).set("gpuWorldMs", rounded(worldMs(passes), 100));
  json.set("refreshHz", graphics.display.refreshHz).set("dwmHz", 0);  // no second rate is known here
  json.set("refreshSource", graphics.display.source).set("vsync", app.run.vsync);
  json.set("presentMode", presentModeText(graphics.device.surface));
  json.set("fullscreen", app.window && app.window->fullScreen());
  json.set("msaa", renderer ? renderer->targets.msaaSamples : 0);
  json.set("renderSize", renderer
                             ? pv::formatString("%ux%u", renderer->targets.width, renderer->targets.height)
                             : std::string());
  json.set("autoScale", graphics.scale.modeText()).set("scaleSteps", graphics.scale.changes);
  json.set("targetMs", rounded(graphics.scale.targetMs, 10));
  json.set("passOrder", app.options.legacyPasses ? "legacy" : "occluders-first");
  json.set("riderAnim", renderer ? app.options.riderAnim : "");
  // The model is tested as well, since a renderer may exist while its rider has none.
  json.set("riderRig", renderer && renderer->rider.gpu.model ? renderer->rider.gpu.model->rigError : "");
  return json;
}

// Needs a window, as it asks it for the refresh rate without a test. The new rate is stored in
// app.graphics first because renderStatsJson reads it from there.
void refreshDisplayStats(App& app, pv::Json& report) {
  app.graphics.display = displayRefresh(app.window->refreshRate());
  const pv::Json stats = renderStatsJson(app, app.graphics.passes.lastFrame());
  // Only these values are replaced; anything else in the report stays as it was. Each name must be
  // one that renderStatsJson sets.
  for (const char* name : {"gpuPasses", "gpuWorldMs", "refreshHz", "dwmHz", "vsync", "presentMode", "msaa",
                           "renderSize", "autoScale", "targetMs"})
    report.set(name, stats[name]);
}

}  // namespace pvw
