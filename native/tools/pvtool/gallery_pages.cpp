/*
 * Supplies the gallery's screens: a page function that draws the section named in Gallery, and
 * sheets for the question and the dialog. galleryScreens() registers them, showSection() stores
 * the section and opens the sheet it needs, and the G key goes on to the next one. For a still
 * picture the drawing functions call pose() ahead of their widgets to choose the look of each; in
 * a live window pose() does nothing. What has to last from frame to frame, such as texts, scroll
 * position and route caches, is kept in impl.state<T>().
 */
#include "gallery_pages.h"
#include "program/captures/sample_rider.h"

#include <array>
#include <cmath>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

#include "pv/base/format.h"
#include "ui/header.h"
#include "ui/kit/choices.h"
#include "ui/kit/figures.h"
#include "ui/kit/forms.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace {

using namespace pvw;

// Longer than the places it is put in, and with accents, to show what widgets do with text that
// does not fit.
constexpr const char* longName = "Col de la Croix de Fer depuis Saint-Jean-de-Maurienne par la Combe d’Olle";

// Sets pointer and focus as they are when the rider does this to the next widget.
enum class Look { Rest, Hovered, Focused, Pressed, Disabled };
// Has to be called directly before the widget, since the focus goes to nextId, the id that the
// next widget takes. What it sets stays until the next call, so a widget that should be at rest
// needs a call of its own.
void pose(Ui::Impl& impl, Look look, const UiRect& rect) {
  // In a live window the rider's own pointer and focus must stay untouched.
  if (!impl.state<Gallery>().still) return;
  const bool over = look == Look::Hovered || look == Look::Pressed;
  impl.pointerInside = over;
  // Looks without a hovering pointer may pass an empty rect: the point is then (0, 0), but
  // pointerInside is false.
  impl.pointerX = rect.x + rect.w / 2;
  impl.pointerY = rect.y + rect.h / 2;
  impl.pointerMoved = over;
  impl.pointerDown = look == Look::Pressed;
  impl.focusId = look == Look::Focused ? impl.nextId : -1;
  impl.focusVisible = look == Look::Focused;
}

void drawButtons(Ui&, Ui::Impl& impl) {
  // Six columns share the width that remains beside the row labels. At scale 1 a width of 1560
  // would allow 228 each and is held to 205, while a width of 1200 gives 168.
  const float s = impl.scale, top = 140 * s, left = 64 * s,
              pitch = std::min(205 * s, (impl.width - 190 * s) / 6);
  const std::array<const char*, 6> looks = {"rest", "hovered", "focused", "pressed", "disabled", "long"};
  const std::array<std::pair<const char*, ButtonStyle>, 5> styles = {{{"Primary", ButtonStyle::Primary},
                                                                      {"Secondary", ButtonStyle::Secondary},
                                                                      {"Quiet", ButtonStyle::Quiet},
                                                                      {"Row", ButtonStyle::Row},
                                                                      {"Card", ButtonStyle::Card}}};
  for (std::size_t column = 0; column < looks.size(); ++column) {
    const float x = left + 110 * s + static_cast<float>(column) * pitch;
    impl.sectionLabel(looks[column], x, top - 14 * s, faded(ink, 0.55f));
    for (std::size_t row = 0; row < styles.size(); ++row) {
      const UiRect rect{x, top + static_cast<float>(row) * 78 * s, pitch - 22 * s, 54 * s};
      // The first five headings stand in the order of Look, so the column number is the look; a
      // change to either list has to be made in both. The sixth column is at rest and has the long
      // name.
      const auto look = column < 5 ? static_cast<Look>(column) : Look::Rest;
      pose(impl, look, rect);
      const bool isLong = column == 5;
      impl.button(isLong ? longName : "Ride", rect, styles[row].second,
                  {.detail = isLong ? "12.3 km" : "On", .enabled = look != Look::Disabled});
    }
  }
  for (std::size_t row = 0; row < styles.size(); ++row)
    impl.label(styles[row].first, left, top + static_cast<float>(row) * 78 * s + 15 * s, {.size = 16 * s},
               ink);

  // The 5 is the number of styles above; another style needs it raised, or the choices would be
  // drawn over the last row.
  const float below = top + 5 * 78 * s + 30 * s, half = (impl.width - 2 * left - 24 * s) / 2;
  static constexpr std::string_view cameras[] = {"3rd person", "Far", "1st person"};
  const ChoiceLook choiceLooks[] = {ChoiceLook::Ring, ChoiceLook::Pill, ChoiceLook::Primary};
  for (int i = 0; i < 3; ++i) {
    const UiRect area{left, below + static_cast<float>(i) * 62 * s, half, 46 * s};
    pose(impl, Look::Rest, area);
    // The row number is also the chosen entry, so each look shows a different one.
    choices(impl, area, cameras, i, {.look = choiceLooks[i]});
  }
  static constexpr std::string_view tags[] = {
      "All", "Flat", "Hilly", "Mountain", "Pavé", "山岳", "With a very long label", "Lakes"};
  pose(impl, Look::Rest, {});
  chips(impl, left + half + 24 * s, below, half, tags, 2);
  pose(impl, Look::Rest, {});
  stepper(impl, {left + half + 24 * s, below + 124 * s, half, 46 * s}, "Rider", "72.5 kg", "with clothes");
}

// Shared by the forms page and the dialog through impl.state, so a name typed in one of them
// appears in the other.
struct FormState {
  std::string name = "Zoë Ångström 🚲", empty, secret = "secret word", filled = longName;
  double level = 0.35;
};

void drawForms(Ui& ui, Ui::Impl& impl) {
  FormState& form = impl.state<FormState>();
  const float s = impl.scale, left = 64 * s, half = (impl.width - 2 * left - 40 * s) / 2,
              right = left + half + 40 * s;
  FieldColumn column(impl, left, 120 * s, half);
  // Only the first field is drawn with focus; the helper below sets the pose back to rest before
  // each further one.
  pose(impl, Look::Focused, {});
  column.field("YOUR NAME", form.name);
  const auto field = [&](const char* caption, std::string& value, const TextFieldOptions& options = {}) {
    pose(impl, Look::Rest, {});
    column.field(caption, value, options);
  };
  field("E-MAIL ADDRESS", form.empty);
  field("PASSWORD", form.secret, {.masked = true});
  field("A LONG TEXT", form.filled);
  pose(impl, Look::Rest, {});
  float y = column.bottom() + 20 * s;
  // messageLine returns the height it took, which depends on how the text wraps, so the next
  // message starts below it.
  y += messageLine(
      impl, "We have sent you a link. Open it on this PC within an hour, and you are signed in here too.",
      MessageKind::Answer, left, y, half);
  messageLine(impl, "That password is wrong.", MessageKind::Error, left, y + 8 * s, half);

  y = 146 * s;
  if (busyButton(impl, "Save", "Saving…", Busy::No, {right, y, 200 * s, 54 * s}))
    ui.post(Action::SaveProfile);
  // Shown busy for its look alone; a click on it is not asked for.
  busyButton(impl, "Save", "Saving…", Busy::Yes, {right + 230 * s, y, 200 * s, 54 * s});
  busyLine(impl, "Looking for trainers…", right, y + 84 * s);
  impl.sectionLabel("SIMULATED POWER", right, y + 150 * s, accent);
  // The slider changes form.level while it is dragged, and the action is posted once, on release.
  // The start value 0.35 stands for 600 × 0.35 = 210 W; the label and the progress bar below read
  // the same level.
  if (impl.slider(controlId("gallery power"), &form.level, 0, 1, {right, y + 180 * s, half, 8 * s}) ==
      SliderResult::Released)
    ui.post(Action::SetPower, -1, std::round(600 * form.level));
  impl.label(pv::formatNumber("%.0f W", 600 * form.level), right + half, y + 138 * s, {.size = 16 * s}, ink,
             Align::Right);
  progressBar(impl, {right, y + 224 * s, half, 8 * s}, form.level);
  impl.paragraph(
      "A paragraph wraps between words, keeps its accents – à, č, ø, ß – and goes on in any script: "
      "Привет, Ελλάδα, 自転車, مرحبا.",
      right, y + 256 * s, half, 17 * s, faded(ink, 0.8f));
}

void drawLists(Ui& ui, Ui::Impl& impl) {
  const float s = impl.scale, left = 64 * s, half = (impl.width - 2 * left - 40 * s) / 2,
              right = left + half + 40 * s;
  // Rows are placed one below the other by RowList itself, so their order here is their order on
  // the page.
  RowList rows(impl, left, 120 * s, half);
  const auto row = [&](Look look, const char* label, const char* detail) {
    pose(impl, look, {});
    // A click posts the row's label as the text of the action; the disabled row is drawn with
    // enabled set to false.
    if (rows.row(label, detail, look != Look::Disabled)) ui.post({.kind = Action::Choice, .text = label});
  };
  row(Look::Rest, "Units", "Kilometres");
  row(Look::Focused, "Trainer difficulty", "50 %");
  row(Look::Disabled, "Ride with others", "Offline");
  row(Look::Rest, longName, "12.3 km  ·  1,234 m");
  pose(impl, Look::Rest, {});

  const UiRect view{right, 120 * s, half, 264 * s};
  {
    constexpr int count = 12;
    // The content is 12 × 76 = 912 units high in a view of 264, so there is something to scroll.
    // The block ends the ScrollView before moreLine draws below it.
    const ScrollView list(impl, impl.state<ScrollState>(), count * 76 * s, view);
    for (int i = 0; i < count; ++i) {
      // list.top() moves with the scrolling, so rows are placed from it and not from the view: row
      // 3 starts 232 units below it.
      const UiRect rect{right + 4 * s, list.top() + (4 + 76 * static_cast<float>(i)) * s, half - 20 * s,
                        66 * s};
      const std::string title = i == 1 ? longName : "Ride " + std::to_string(i + 1);
      // Numbers made up from the row: the second ride has 24690 metres and 3661 seconds, which is
      // 1:01:01.
      if (twoLineRow(impl, rect, title,
                     joinDots({pv::distanceText(12345.0 * (i + 1), false, 1), pv::heightText(1234, false)}),
                     pv::clockText(3600 + 61 * i)))
        ui.post(Action::ShowRide, i);
    }
  }
  moreLine(impl, 1234, right, view.y + view.h + 8 * s);

  float y = 430 * s;
  // Four figures with three gaps of 12 units fill the half exactly.
  const float w = (half - 36 * s) / 4;
  const std::array<std::pair<const char*, const char*>, 4> figures = {{{"42.19 km", "DISTANCE"},
                                                                       {"1:07:59", "MOVING TIME"},
                                                                       {"243 W", "AVERAGE POWER"},
                                                                       {"1,234 m", "CLIMBING"}}};
  for (std::size_t i = 0; i < figures.size(); ++i)
    figure(impl, figures[i].first, figures[i].second,
           {left + static_cast<float>(i) * (w + 12 * s), y, w, 92 * s}, {.size = 24});
  // pill returns where it ends, so each next one starts 10 units further, however long its text
  // is.
  float x = pill(impl, "TRAINER", right, y, {.colour = secondaryText, .fillAlpha = 0.24f});
  x = pill(impl, "SIM · NOT SAVED", x + 10 * s, y, {.fillAlpha = 0.24f});
  x = pill(impl, "YOU", x + 10 * s, y, {.fillAlpha = 1, .textColour = inkOnAccent});
  x = pill(impl, "SENSOR LOST", x + 10 * s, y, {.colour = warning, .fillAlpha = 0.24f});
  impl.badge("BY INVITATION", x + 10 * s, y, accent);
  sampleMark(impl, right, y + 44 * s);
  impl.spinner(right + half - 30 * s, y + 50 * s, 16 * s, accent);
}

// --- routes ---

struct Road {
  const char* name;
  double length = 0;
  std::vector<Point> points;
  std::vector<float> profile;
};

// Samples the curve at t from 0 to 1, both ends included, which needs at least two points. The
// length is taken as given and not measured from the points.
Road makeRoad(const char* name, double length, int points, Point (*at)(float)) {
  Road road{name, length, {}, {}};
  for (int i = 0; i < points; ++i) {
    const float t = static_cast<float>(i) / static_cast<float>(points - 1);
    road.points.push_back(at(t));
    // Two waves on a steady climb, with heights that grow with the length. For 4000 metres the
    // factor is 48, so the road goes from about 306 at the start to about 362 at the end.
    const float hills = std::sin(9 * t) * 0.5f + std::sin(31 * t + 1) * 0.16f + t;
    road.profile.push_back(300 + static_cast<float>(length) * 0.012f * hills);
  }
  return road;
}

const std::array<Road, 3>& roads() {
  constexpr float turn = 2 * std::numbers::pi_v<float>;
  // Built on the first call and kept, since drawRoutes passes pointers to these points in each
  // frame and they must stay in place.
  static const std::array<Road, 3> all = {
      makeRoad("L-shaped, 4 km", 4000, 90,
               [](float t) {
                 // The corner is at t = 0.6: 2400 along x, then 1600 along y, together the 4000 of
                 // the length.
                 return t < 0.6f ? Point{4000 * t, 0} : Point{2400, 4000 * (t - 0.6f)};
               }),
      makeRoad("Looped, 12 km", 12000, 400,
               [](float t) {
                 // Both waves make whole turns, so the last point falls on the first, and the road
                 // crosses itself on the way.
                 return Point{1900 * std::sin(turn * t), 1500 * std::sin(2 * turn * t + 0.4f)};
               }),
      makeRoad("100 km", 100000, 4000, [](float t) {
        // Small quick waves on wide slow ones give far more points than a small map has pixels.
        return Point{60000 * t + 900 * std::sin(160 * t), 14000 * std::sin(5 * t) + 700 * std::cos(210 * t)};
      })};
  return all;
}

// One cache for each road and kind of drawing, so that roads do not push each other out. Both mini
// maps of a road share one, as they get the same points.
struct RouteCaches {
  std::array<ProfileCache, 3> profiles;
  std::array<RouteShapeCache, 3> maps, outlines, sweeps;
};

void drawRoutes(Ui::Impl& impl) {
  RouteCaches& caches = impl.state<RouteCaches>();
  const float s = impl.scale, left = 64 * s, size = std::min(205 * s, (impl.width - 2 * left) / 6);
  for (std::size_t i = 0; i < roads().size(); ++i) {
    const Road& road = roads()[i];
    const float y = 120 * s + static_cast<float>(i) * 250 * s, progress = 0.37f;
    impl.label(road.name, left, y, {.size = 17 * s, .weight = 600}, ink);
    const UiRect first{left, y + 34 * s, size, size};
    // Column 0 is the same place as first; the chart takes what is left of the width from column 4
    // on.
    const auto next = [&](int column) {
      return UiRect{left + static_cast<float>(column) * (size + 14 * s), first.y, size, size};
    };
    impl.miniMap(caches.maps[i], &road.points, progress, next(0));
    impl.miniMap(caches.maps[i], &road.points, progress, next(1), Ui::Impl::MapShows::Whole);
    impl.routeOutline(caches.outlines[i], &road.points, next(2), progress);
    impl.routeOutline(caches.sweeps[i], &road.points, next(3), -1, Ui::Impl::Sweep::Yes);
    const float x = next(4).x;
    // The first road passes -1 in place of a progress, so the chart is seen without one as well.
    profileChart(impl, caches.profiles[i], road.profile, road.length,
                 {x, first.y + 20 * s, impl.width - left - x, size - 60 * s}, i == 0 ? -1 : progress);
  }
}

// --- the pages ---

void drawSection(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  // Kept between frames, so the sample rider is signed in once and not at each drawing.
  static Rider rider;
  if (!rider.signedIn()) signInSample(rider, {.name = "Øystein Bjørk"});
  showRider(rider, frame);
  // Clears what the last widget of the previous frame left, or the header would be drawn with that
  // pointer and focus.
  pose(impl, Look::Rest, {});
  topBar(ui, impl, frame);
  accountChip(ui, impl, frame);
  // The rider was put into the caller's frame for the header; it is taken out again once the
  // header is drawn.
  frame.rider = nullptr;
  switch (impl.state<Gallery>().section) {
    case GallerySection::Buttons:
    // The question and the dialog are sheets, so the page behind them shows the buttons.
    case GallerySection::Question:
    case GallerySection::Dialog:
      return drawButtons(ui, impl);
    case GallerySection::Forms:
      return drawForms(ui, impl);
    case GallerySection::Lists:
      return drawLists(ui, impl);
    case GallerySection::Routes:
      return drawRoutes(impl);
  }
}

// Yes closes all sheets, No just this one. Opened over the workout editor, No therefore leads back
// to the editor with its texts kept. Until there is an answer the sheet stays open.
void drawQuestion(Ui& ui, Ui::Impl& impl, UiFrame&) {
  pose(impl, Look::Focused, {});
  const Answer answer = confirm(impl, {.title = "Discard this workout?",
                                       .body = "“Sweet spot, 3 × 12 minutes” has changes that are not saved.",
                                       .action = "Discard"});
  if (answer == Answer::Yes) ui.closeSheets();
  if (answer == Answer::No) ui.popSheet();
}

void drawDialog(Ui& ui, Ui::Impl& impl, UiFrame&) {
  FormState& form = impl.state<FormState>();
  pose(impl, Look::Focused, {});
  const Dialog dialog = dialogFrame(impl, "New workout", 720, 560);
  FieldColumn fields(impl, dialog.content.x, dialog.content.y, dialog.content.w);
  fields.field("NAME", form.name);
  fields.field("NOTES", form.empty, {.limit = 500});
  // The result is the place of the clicked button in this list, or negative for none: 0 is Cancel,
  // 1 Duplicate, 2 Save. Reordering the buttons changes what the lines below do.
  const int clicked = footer(impl, dialog.panel, {{"Cancel"}, {"Duplicate"}, {"Save", ButtonStyle::Primary}});
  // Leaving goes through leaveSheet and not popSheet, so that the leave function registered for
  // the editor can ask first.
  if (clicked == 0) return ui.leaveSheet();
  if (clicked > 0)
    ui.post({.kind = Action::Workout, .text = clicked == 1 ? "duplicate" : "wk-save", .text2 = form.name});
}

// Registered as the leave function of the workout editor. It closes nothing itself but puts the
// question on top, and drawQuestion acts on the answer.
void askBeforeLeaving(Ui& ui, Ui::Impl&) {
  ui.openSheet(Sheet::DeleteWorkout);
}

bool sectionKeys(Ui& ui, Ui::Impl& impl, const KeyPress& press) {
  // Repeats are ignored, so holding G down moves on by one section. False tells the caller that
  // the key was not used here.
  if (press.key != 'G' || press.repeat) return false;
  // The remainder leads from Routes, 5, back to Buttons, 0.
  showSection(ui, static_cast<GallerySection>((static_cast<int>(impl.state<Gallery>().section) + 1) %
                                              gallerySections));
  return true;
}

}  // namespace

const Registry& galleryScreens() {
  // The three page numbers share one draw function, so changing between these pages still shows
  // the gallery's current section. The settings sheet uses the dialog too, but has no leave
  // function.
  static const Registry all(
      {{.pages = {{.number = Page::Home, .draw = drawSection, .keys = sectionKeys},
                  {.number = Page::Studio, .draw = drawSection, .keys = sectionKeys},
                  {.number = Page::Groups, .draw = drawSection, .keys = sectionKeys}},
        .sheets = {{.number = Sheet::DeleteWorkout, .draw = drawQuestion},
                   {.number = Sheet::WorkoutEditor, .draw = drawDialog, .leave = askBeforeLeaving},
                   {.number = Sheet::SettingsHub, .draw = drawDialog}}}});
  return all;
}

void showSection(Ui& ui, GallerySection section) {
  // Stored before the page is shown, because drawSection reads it to decide what to draw. The
  // sheet is opened last, so that it lies over the page.
  ui.impl->state<Gallery>().section = section;
  ui.showPage(Page::Home);
  if (section == GallerySection::Question) ui.openSheet(Sheet::DeleteWorkout);
  if (section == GallerySection::Dialog) ui.openSheet(Sheet::WorkoutEditor);
}
