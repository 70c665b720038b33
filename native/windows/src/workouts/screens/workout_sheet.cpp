/*
 * Draws the sheet of one workout and the question asked before deleting it, and holds the helpers
 * that open the sheet or post actions for it. Between frames the workout is known only by the id
 * in TrainUi; both sheets look its row up anew in each frame and close when it is gone.
 * drawWorkout fills the panel from the top down, its helpers answering where the next part may
 * begin. Clicks that open or close a sheet or leave the page are gathered as values and carried
 * out once everything is drawn.
 */
#include <algorithm>

#include "platform/system.h"
#include "pv/training/workout_text.h"
#include "rider/rider_view.h"
#include "rider/share_to_groups.h"
#include "ui/kit/figures.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_numbers.h"
#include "workouts/screens/train_screens.h"
#include "workouts/workout_chart.h"

// One workout: what it is like, step by step, and what can be done with it.
namespace pvw {

// The answer points into the shelf's own rows, so it holds only while these stay unchanged: keep
// the id from one frame to the next, not the pointer. An unknown id gives nullptr.
const WorkoutRow* findWorkout(const Workouts& workouts, std::string_view id) {
  const auto found = std::ranges::find(workouts.shelf.workoutRows, id, &WorkoutRow::id);
  return found == workouts.shelf.workoutRows.end() ? nullptr : &*found;
}

std::optional<pv::Workout> readWorkout(const WorkoutRow& row) {
  return pv::workoutFromJson(pv::Json::parse(row.document), platform::randomBytes);
}

void leaveTraining(Ui& ui, Ui::Impl& impl) {
  // Assigning a whole new ScrollState drops the old position together with setting jump.
  impl.state<TrainUi>().list = {.jump = true};
  ui.goHome();
}

void showTrainItem(Ui& ui, Sheet sheet, std::string_view id) {
  TrainUi& state = ui.impl->state<TrainUi>();
  state.selectedId = id;
  state.justChosen = true;
  state.about = {};
  ui.openSheet(sheet);
}

void showImportedWorkout(Ui& ui, const std::string& id) {
  ui.impl->state<TrainUi>().toShow = id;
}

float drawAbout(Ui::Impl& impl, const std::string& text, ScrollState& scrolled, const UiRect& room) {
  const float s = impl.scale;
  // The text is wrapped and measured first. One that is lower than the room takes only its own
  // height, so what follows moves up; a longer one is held to room.h and scrolled.
  const TextEntry& about = impl.text(text, {.size = 16 * s, .maxWidth = room.w, .wrap = true});
  const float whole = about.height + 4 * s;  // with the tails of the last line's letters
  const float height = std::min(whole, room.h);
  const ScrollView view(impl, scrolled, whole, {room.x, room.y, room.w + 14 * s, height});
  impl.drawText(about, room.x, view.top(), faded(ink, 0.85f));
  return room.y + height;
}

void openWorkout(Ui& ui, std::string_view id) {
  showTrainItem(ui, Sheet::Workout, id);
}

// The command goes into text, the id into text2 and the extra into text3; whoever handles
// Action::Workout must read them in that order. The id and the extra are copied, so the views need
// not outlive the call.
UiAction workoutAction(const char* command, std::string_view id, std::string_view extra, std::int32_t index) {
  return {.kind = Action::Workout,
          .text = command,
          .text2 = std::string(id),
          .text3 = std::string(extra),
          .index = index};
}
void postWorkout(Ui& ui, const char* command, std::string_view id, std::string_view extra) {
  ui.post(workoutAction(command, id, extra));
}

// With a workout's sheet on top, only the id is exchanged and the same sheet goes on with the
// other workout. With any other sheet on top nothing happens, so the rider is not interrupted.
void showWorkout(Ui& ui, const std::string& id) {
  if (ui.page != Page::Train || id.empty()) return;
  if (ui.topSheet() == Sheet::Workout)
    ui.impl->state<TrainUi>().selectedId = id;
  else if (ui.sheets.empty())
    openWorkout(ui, id);
}

namespace {

const WorkoutRow* selectedWorkout(Ui::Impl& impl, const UiFrame& frame) {
  return findWorkout(*frame.workouts, impl.state<TrainUi>().selectedId);
}

enum class Top { None, Edit, Keep, Share };

// From the right edge leftwards. Answers where the title must end.
float drawTopButtons(Ui::Impl& impl, const WorkoutRow& workout, bool share, const UiRect& area,
                     Top& clicked) {
  const float s = impl.scale;
  const bool own = workout.source == 0;
  float right = area.x + area.w;
  // Each button takes its width and a gap of 10 off the right edge, so the order of the calls is
  // the order on screen from right to left. With 928 units of width, an own workout with both
  // buttons leaves 928 - 220 - 220 - 10 = 478 for the title.
  const auto button = [&](const char* label, float width) {
    right -= width * s;
    const bool pressed = impl.button(label, {right, area.y + 2 * s, width * s, 38 * s}, ButtonStyle::Quiet);
    right -= 10 * s;
    return pressed;
  };
  // Source 0 marks the rider's own workout, which is edited itself; others can only be changed as
  // a copy.
  if (own ? button("Edit in the creator", 210) : button("Change a copy in the creator", 290))
    clicked = Top::Edit;
  if (own && share && button("Share with a group", 210)) clicked = Top::Share;
  if (own) return right - 10 * s;
  if (workout.kept)
    right -= 16 * s + impl.label("In your workouts", right - 6 * s, area.y + 10 * s, {.size = 15 * s},
                                 faded(ink, 0.7f), Align::Right);
  else if (button("Keep in my workouts", 220))
    clicked = Top::Keep;
  return right - 10 * s;
}

float drawWords(Ui::Impl& impl, const WorkoutRow& workout, float x, float y, float width) {
  // The room for the text and the 12 below it make up the 78 and 200 that wantedHeight reckons
  // with. Change them together.
  const float s = impl.scale, room = (workout.source == 0 ? 66 : 188) * s;
  if (!workout.author.empty()) {
    impl.label("by " + workout.author, x, y, {.size = 17 * s, .maxWidth = width}, secondaryText);
    y += 28 * s;
  }
  if (workout.about.empty()) return y;
  return drawAbout(impl, workout.about, impl.state<TrainUi>().about, {x, y, width, room}) + 12 * s;
}

void drawFigures(Ui::Impl& impl, const WorkoutRow& workout, double ftp, float x, float y) {
  const float s = impl.scale;
  const std::pair<std::string, const char*> figures[] = {
      {workout.durationText, "DURATION"},
      {wholeText(workout.intensity * 100) + " %", "INTENSITY"},
      {pv::targetText(ftp, workout.peakTarget), "TOP TARGET"}};
  for (const auto& [value, caption] : figures) {
    impl.baselineLabel(value, x, y + 30 * s, {.size = 28 * s, .weight = 600}, ink);
    impl.sectionLabel(caption, x, y + 54 * s, faded(ink, 0.62f));
    x += 220 * s;
  }
}

void drawSteps(Ui::Impl& impl, const WorkoutRow& workout, float x, float y, float width, float bottom) {
  const float s = impl.scale;
  std::size_t shown = 0;
  for (const WorkoutRowLine& line : workout.lines) {
    const bool last = shown + 1 == workout.lines.size();
    // A line that is not the last needs room for two rows. With 120 units, four lines all fit, as
    // the fourth needs only its own 30; of ten lines three are drawn, and the fourth place tells
    // of the other 7.
    if (y + (last ? 30 : 60) * s > bottom) break;  // the last place is for the number of the others
    impl.fillRoundRect({x, y + 6 * s, 4 * s, 16 * s}, 2 * s,
                       line.free ? faded(ink, 0.3f) : effortColour(line.level));
    impl.label(line.left, x + 16 * s, y, {.size = 16 * s, .maxWidth = 0.68f * width - 16 * s}, ink);
    impl.label(line.right, x + width, y, {.size = 15 * s, .maxWidth = 0.3f * width}, faded(ink, 0.7f),
               Align::Right);
    y += 30 * s;
    ++shown;
  }
  moreLine(impl, static_cast<std::int64_t>(workout.lines.size() - shown), x, y, 15);
}

enum class Bottom { None, Ride, Delete, Close };

Bottom drawButtons(Ui& ui, Ui::Impl& impl, const WorkoutRow& workout, bool chosen, const UiRect& panel) {
  const float s = impl.scale, x = panel.x + 36 * s, y = panel.y + panel.h - 84 * s;
  Bottom clicked = Bottom::None;
  if (impl.button(chosen ? "Chosen: choose a road" : "Ride this workout", {x, y, 240 * s, 54 * s},
                  ButtonStyle::Primary))
    clicked = Bottom::Ride;
  if (workout.source == 0) {
    float left = x + 252 * s;
    int format = 0;
    // The index sent with the export is the place in this list: 0 for ZWO, 1 for MRC, 2 for ERG.
    // Reordering the labels changes which format is asked for.
    for (const char* label : {"Export ZWO", "Export MRC", "Export ERG"}) {
      if (impl.button(label, {left, y + 6 * s, 124 * s, 42 * s}, ButtonStyle::Quiet))
        impl.state<TrainUi>().asked.ask(ui,
                                        {.kind = Action::ExportWorkout, .text = workout.id, .index = format});
      left += 132 * s;
      ++format;
    }
    if (impl.button("Delete…", {left, y + 6 * s, 116 * s, 42 * s}, ButtonStyle::Quiet))
      clicked = Bottom::Delete;
  }
  const UiRect close{panel.x + panel.w - 166 * s, y, 130 * s, 54 * s};
  if (impl.button("Close", close, ButtonStyle::Secondary)) clicked = Bottom::Close;
  return clicked;
}

// In units of scale, before drawWorkout multiplies. Five steps, no notes and an own workout with a
// text give 150 + 530 + 78 = 758. Beyond 900 the sheet grows no more and drawSteps leaves lines
// out instead.
float wantedHeight(const WorkoutRow& workout) {
  const float about = workout.about.empty() ? 0 : workout.source == 0 ? 78 : 200;
  const auto lines = static_cast<float>(workout.lines.size()),
             notes = static_cast<float>(workout.notes.size());
  return std::clamp(30 * lines + 24 * notes + 530 + about, 600.0f, 900.0f);
}

}  // namespace

void drawWorkout(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const Workouts& workouts = *frame.workouts;
  const WorkoutRow* workout = selectedWorkout(impl, frame);
  if (!workout) return ui.popSheet();
  const float s = impl.scale;
  const UiRect panel = impl.sheet(1000 * s, wantedHeight(*workout) * s);
  const float x = panel.x + 36 * s, width = panel.w - 72 * s, top = panel.y + 28 * s;

  Top above = Top::None;
  // The buttons come before the title because their left end limits how wide it may be.
  const float titleEnd =
      drawTopButtons(impl, *workout, canShareToGroups(ui, frame), {x, top, width, 0}, above);
  impl.label(workout->title, x, top, {.size = 30 * s, .weight = 600, .maxWidth = titleEnd - x}, ink);
  float y = drawWords(impl, *workout, x, top + 44 * s, width);
  drawFigures(impl, *workout, frame.rider->ftpW, x, y);
  workoutChart(impl, {x, y + 74 * s, width, 96 * s}, workout->bars);
  // The chart ends at 74 + 96 = 170 below the figures' top, which leaves a gap of 12.
  y += 182 * s;
  // The 200 W is written out here, while the figures above are reckoned with ftpW in either case,
  // so the two have to agree when the FTP is not known.
  const std::string targets = frame.rider->ftpKnown
                                  ? "Targets are for your FTP of " + wholeText(frame.rider->ftpW) + " W. "
                                  : "Targets assume an FTP of 200 W. ";
  impl.paragraph(targets + "Your trainer follows the road; you hold the target.", x, y, width, 15 * s,
                 faded(ink, 0.65f));
  y += 30 * s;
  for (const std::string& note : workout->notes) {
    impl.label(note, x, y, {.size = 15 * s, .maxWidth = width}, faded(accent, 0.9f));
    y += 24 * s;
  }
  impl.sectionLabel("STEPS", x, y + 16 * s, faded(ink, 0.62f));
  // The steps must end 150 above the panel's lower edge: the outcome line stands at 122 and the
  // buttons begin at 84.
  drawSteps(impl, *workout, x, y + 28 * s, width, panel.y + panel.h - 150 * s);
  outcomeLine(impl, impl.state<TrainUi>().asked.answer(impl), x, panel.y + panel.h - 122 * s, width, 15);

  const bool chosen = workout->id == workouts.shelf.selectedWorkoutId;
  const Bottom below = drawButtons(ui, impl, *workout, chosen, panel);
  if (workouts.sampleMode) sampleMark(impl, panel.x + 36 * s, panel.y + panel.h - 24 * s);
  // From here on the sheet may change, so nothing more is drawn. The buttons at the top are looked
  // at before those at the bottom.
  if (above == Top::Edit)
    return openWorkoutEditor(ui, frame, workout, workout->source == 0 ? EditAs::Itself : EditAs::Copy);
  if (above == Top::Share) return openShareToGroups(ui, "workout", workout->id, workout->title);
  // Keeping does not return, since the sheet stays open. The answer is drawn further up, so it can
  // appear in the next frame at the earliest, on the same line as that of an export.
  if (above == Top::Keep) impl.state<TrainUi>().asked.ask(ui, workoutAction("wk-keep", workout->id));
  if (below == Bottom::Delete) return ui.openSheet(Sheet::DeleteWorkout);
  if (below == Bottom::Close) return ui.popSheet();
  if (below != Bottom::Ride) return;
  // A workout already chosen is posted again in the same way; the button then serves as the way to
  // the start page.
  ui.post({.kind = Action::SelectWorkout, .text = workout->id});
  leaveTraining(ui, impl);
}

void drawDeleteWorkout(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const WorkoutRow* workout = selectedWorkout(impl, frame);
  if (!workout) return ui.popSheet();
  const Dialog dialog = dialogFrame(impl, "Delete " + workout->title + "?", 600, 256);
  impl.paragraph(
      "It is removed from this PC. If you shared it, it is withdrawn from those groups too. A copy of the "
      "file you imported is not touched.",
      dialog.content.x, dialog.content.y, dialog.content.w, 18 * impl.scale, faded(ink, 0.8f));
  // The answer is the place in the list, 0 for deleting and 1 for cancelling, and negative while
  // nothing is clicked. The focus begins on Cancel, so that a hasty key press does not delete.
  const int clicked =
      footer(impl, dialog.panel, {{"Delete workout"}, {"Cancel", ButtonStyle::Primary}}, {.firstFocus = 1});
  if (clicked < 0) return;
  if (clicked == 0) ui.post({.kind = Action::DeleteWorkout, .text = workout->id});
  ui.popSheet();
  // This question was opened on top of the workout's sheet, so two have to go after deleting.
  // Cancelling takes away only the question and shows the workout again.
  if (clicked == 0) ui.popSheet();  // the workout's own
}

}  // namespace pvw
