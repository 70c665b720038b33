/*
 * Draws the editor in which a workout is a list of blocks, turned into steps whenever it is
 * measured, compared or saved. openWorkoutEditor fills a WorkoutDraft, and drawWorkoutEditor then
 * runs every frame, looking first for the answer to a save. The left half edits the texts and the
 * selected block in place. The right half only notes clicks while it draws the list, changes the
 * list afterwards and remembers the click so that the focus can follow in the next frame. The
 * selection and the text in the note field belong together and are changed through select.
 */
#include <algorithm>
#include <cmath>

#include "platform/system.h"
#include "pv/base/text.h"
#include "pv/training/workout_blocks.h"
#include "pv/training/workout_text.h"
#include "rider/rider_view.h"
#include "ui/kit/draft.h"
#include "ui/kit/lists.h"
#include "ui/kit/texts.h"
#include "ui/ui_numbers.h"
#include "workouts/screens/train_screens.h"
#include "workouts/screens/workout_steppers.h"
#include "workouts/workout_chart.h"

// Where a rider builds a workout out of blocks. Nothing is kept before "Save".
namespace pvw {
namespace {

using Blocks = std::vector<pv::WorkoutBlock>;

// What a click in the list wants; acted on after the list.
struct ListClick {
  enum { None, Select, Up, Down, Remove } does = None;
  int index = -1;
};

struct WorkoutDraft {
  pv::Workout opened;  // what the editor doesn't show stays as it is here
  bool isNew = true;
  std::string name, about;
  Blocks blocks;
  // −1 when no block is selected.
  int selected = -1;

  // A buffer of its own, as a block may have no note at all. It must be loaded anew with each
  // selection, or drawBlock would write the previous block's note into the new one.
  std::string note;  // of the selected block, in its field
  ScrollState list;
  std::optional<pv::BlockKind> added;  // in the last frame
  ListClick clicked;                   // as well
  FormRequest saving;

  // Compares the steps the blocks stand for, so a change that was taken back doesn't count. This
  // relies on an opened workout giving the same steps again after its way through blocks.
  bool changed() const {
    return name != opened.title || about != opened.about || pv::stepsFromBlocks(blocks) != opened.steps;
  }
  // Starts from the opened workout, so that its id, author and whatever else has no field here are
  // kept. The hash is made last because it depends on the new steps.
  pv::Workout workout() const {
    pv::Workout edited = opened;
    edited.title = pv::trimText(name);
    edited.about = about;
    edited.steps = pv::stepsFromBlocks(blocks);
    edited.hash = pv::contentHash(edited.steps);
    return edited;
  }
};

// Shared by drawList and insert, so that scrolling to a row agrees with where it is drawn. A row
// is 54 high, the rest is gap.
constexpr float rowPitch = 60;

// --- changes of the list ---

int count(const WorkoutDraft& draft) {
  // Signed, because positions are also compared with −1.
  return static_cast<int>(draft.blocks.size());
}

// The one place that changes the selection once the editor is open. −1 clears it and empties the
// note; other values must be valid positions.
void select(Ui::Impl& impl, WorkoutDraft& draft, int index) {
  draft.selected = index;
  const bool hasNote = index >= 0 && draft.blocks[static_cast<std::size_t>(index)].text;
  draft.note = hasNote ? *draft.blocks[static_cast<std::size_t>(index)].text : "";
  impl.editTarget = nullptr;  // its caret belongs to the text that was there
}

// Position at may equal the count, which appends. The limit is checked before the block goes in,
// so a set of several steps can still pass it; whyNot then holds back the saving.
void insert(Ui::Impl& impl, WorkoutDraft& draft, int at, const pv::WorkoutBlock& block) {
  if (pv::stepsFromBlocks(draft.blocks).size() >= pv::mostWorkoutSteps) return;
  draft.blocks.insert(draft.blocks.begin() + at, block);
  // The top of the new row: position 3 at scale 1 scrolls to 180.
  draft.list.target = static_cast<float>(at) * rowPitch * impl.scale;
  select(impl, draft, at);
}

// A warm-up goes first, a cool-down last, and others before a cool-down that ends the list. Adding
// a steady block to warm-up, intervals, cool-down puts it at 2 instead of 3. The test for at > 0
// keeps back() from being called on an empty list.
void add(Ui::Impl& impl, WorkoutDraft& draft, pv::BlockKind kind) {
  int at = count(draft);
  if (kind == pv::BlockKind::WarmUp)
    at = 0;
  else if (kind != pv::BlockKind::CoolDown && at > 0 && draft.blocks.back().kind == pv::BlockKind::CoolDown)
    --at;
  insert(impl, draft, at, pv::defaultBlock(kind));
}

// The selection stays with its block: with 3 selected, removing 1 makes it 2, removing 3 clears it
// and removing 4 leaves it.
void remove(Ui::Impl& impl, WorkoutDraft& draft, int index) {
  draft.blocks.erase(draft.blocks.begin() + index);
  if (draft.selected >= index) select(impl, draft, draft.selected == index ? -1 : draft.selected - 1);
}

// Ignores positions without a next block. "Up" on the first row arrives here as −1 and so does
// nothing.
void swapWithNext(Ui::Impl& impl, WorkoutDraft& draft, int index) {
  if (index < 0 || index + 1 >= count(draft)) return;
  std::swap(draft.blocks[static_cast<std::size_t>(index)], draft.blocks[static_cast<std::size_t>(index) + 1]);
  // Whichever of the two was selected, the selection moves with it.
  if (draft.selected == index)
    select(impl, draft, index + 1);
  else if (draft.selected == index + 1)
    select(impl, draft, index);
}

// --- left: the workout, and the selected block ---

void drawChartCard(Ui::Impl& impl, const pv::Workout& workout, double ftp, const UiRect& card) {
  const float s = impl.scale;
  impl.fillRoundRect(card, 14 * s, listRowColour);
  workoutChart(impl, {card.x + 14 * s, card.y + 12 * s, card.w - 28 * s, 84 * s},
               makeWorkoutRow(workout, ftp).bars);
  const std::pair<std::string, const char*> figures[] = {
      {workout.durationText(), "TIME"},
      {wholeText(workout.intensity() * 100) + " %", "INTENSITY"},
      {wholeText(pv::workoutLoad(workout)), "STRESS"},
      {wholeText(workout.kilojoules(ftp)) + " kJ", "WORK"}};
  // The middles of four equal columns: a card of 560 puts them at 70, 210, 350 and 490.
  float middle = card.x + card.w / 8;
  for (const auto& [value, caption] : figures) {
    impl.label(value, middle, card.y + 100 * s, {.size = 18 * s, .weight = 600}, ink, Align::Centre);
    impl.label(caption, middle, card.y + 126 * s, {.size = 11.5f * s, .weight = 600}, faded(ink, 0.55f),
               Align::Centre);
    middle += card.w / 4;
  }
}

// The field holds the first note of the block. A set may have more.
std::string noteCaption(const pv::WorkoutBlock& block) {
  // Needs at least one step, since the count begins after the first.
  const pv::WorkoutSteps steps = pv::blockSteps(block);
  const auto later = std::count_if(steps.begin() + 1, steps.end(),
                                   [](const pv::WorkoutStep& step) { return step.text.has_value(); });
  if (later == 0) return "A NOTE SHOWN WHEN IT STARTS (OPTIONAL)";
  return "A NOTE SHOWN WHEN IT STARTS  ·  " + plural(later, "LATER ONE STAYS", "LATER ONES STAY");
}

// Changes the selected block in place, so the draft is up to date after each frame without a
// button to confirm.
void drawBlock(Ui::Impl& impl, WorkoutDraft& draft, double ftp, float x, float y, float width) {
  const float s = impl.scale;
  if (draft.selected < 0) {
    impl.paragraph(draft.blocks.empty()
                       ? "Add a block on the right to begin."
                       : "Click a block on the right to change its time, power, repeats, cadence and note.",
                   x, y + 8 * s, width, 17 * s, faded(ink, 0.6f));
    return;
  }
  pv::WorkoutBlock& block = draft.blocks[static_cast<std::size_t>(draft.selected)];
  impl.sectionLabel(pv::toUpper(pv::blockKindName(block.kind)), x, y + 14 * s, accent);
  // Only noted here and acted on at the end, so that the copy includes what the steppers and the
  // note field change in this frame.
  const bool duplicate = impl.button("Duplicate this block",
                                     {x + width - 210 * s, y - 4 * s, 210 * s, 32 * s}, ButtonStyle::Quiet);
  const float below = blockSteppers(impl, block, ftp, x, y + 34 * s, width);
  impl.textField(noteCaption(block), &draft.note, {x, below + 26 * s, width, 44 * s}, upTo(pv::longestCue));
  // An emptied field removes the note instead of storing an empty one; a block without a note
  // equals an empty field, so merely selecting it changes nothing.
  if (draft.note != block.text.value_or(""))
    block.text = draft.note.empty() ? std::nullopt : std::optional(draft.note);
  // The copy goes right behind its original and becomes the selected one. The insertion may move
  // the blocks in memory, so the reference block must not be used after it.
  if (duplicate) insert(impl, draft, draft.selected + 1, pv::WorkoutBlock(block));
}

void drawLeft(Ui::Impl& impl, WorkoutDraft& draft, const RiderView& rider, float x, float top, float width) {
  const float s = impl.scale;
  impl.label(draft.isNew ? "New workout" : "Edit workout", x, top, {.size = 30 * s, .weight = 600}, ink);
  // Drawn before the fields, so the card shows an edit made on this side from the next frame on.
  drawChartCard(impl, draft.workout(), rider.ftpW, {x, top + 52 * s, width, 150 * s});
  float y = top + 236 * s;
  impl.textField("NAME THIS WORKOUT", &draft.name, {x, y, width, 48 * s}, upTo(pv::longestTitle));
  y += 80 * s;
  impl.textField("WHAT IS IT FOR? (OPTIONAL: RIDERS SEE IT BEFORE THEY START)", &draft.about,
                 {x, y, width, 48 * s}, upTo(pv::longestAbout));
  y += 58 * s;
  const std::string watts = rider.ftpKnown ? "Watts are for your FTP of " + wholeText(rider.ftpW) +
                                                 " W. The workout is saved as percentages, so it fits anyone."
                                           : "Watts assume an FTP of 200 W. Set yours in your profile.";
  impl.paragraph(watts, x, y, width, 14 * s, faded(ink, 0.55f));
  drawBlock(impl, draft, rider.ftpW, x, y + 34 * s, width);
}

// --- right: the list of blocks ---

Colour stripeColour(const pv::WorkoutBlock& block) {
  // Free riding gets a neutral colour instead of one for an effort.
  if (block.kind == pv::BlockKind::FreeRide) return faded(ink, 0.3f);
  const bool sloped = block.kind != pv::BlockKind::Steady && block.kind != pv::BlockKind::Intervals;
  // Blocks that rise or fall get the colour of their middle: from 0.5 to 0.7 it is that of 0.6.
  // For intervals the power of the hard part counts.
  return effortColour(sloped ? (block.startPower + block.endPower) / 2 : block.startPower);
}

std::string blockLine(const pv::WorkoutBlock& block, double ftp) {
  const bool intervals = block.kind == pv::BlockKind::Intervals;
  // Five repeats of 240 seconds on and 120 off make 360 × 5 = 1800 seconds; the pause after the
  // last repeat is included.
  const double total = intervals ? (block.seconds + block.offSeconds) * block.repeats : block.seconds;
  return pv::blockSummary(block, ftp) + "  ·  " + pv::shortDurationText(std::round(total));
}

// Leaves the blocks as they are, since the loop still draws from them, and answers what was
// clicked.
ListClick drawList(Ui::Impl& impl, WorkoutDraft& draft, double ftp, const UiRect& view) {
  const float s = impl.scale;
  ListClick click;
  ScrollView list(impl, draft.list, static_cast<float>(draft.blocks.size()) * rowPitch * s, view);
  // Leaves 3 × 42 for the buttons "↑", "↓" and "×" and 10 for the gaps around them.
  const float width = view.w - (3 * 42 + 10) * s;
  for (int i = 0; i < count(draft); ++i) {
    const pv::WorkoutBlock& block = draft.blocks[static_cast<std::size_t>(i)];
    const UiRect row{view.x + 2 * s, list.top() + (static_cast<float>(i) * rowPitch + 2) * s, width, 54 * s};
    // What a click selects or removes has its own buttons before the list.
    const auto keepFocus = [&](auto does) {
      // nextId is the id of the control that follows, so this has to be called directly before
      // drawing it. The index is from the last frame and already says where the block went.
      if (draft.clicked.does == does && draft.clicked.index == i) impl.focusId = impl.nextId;
    };
    keepFocus(ListClick::Select);
    if (impl.listRow(row, 12 * s)) click = {ListClick::Select, i};
    impl.fillRoundRect({row.x + 8 * s, row.y + 10 * s, 5 * s, row.h - 20 * s}, 2.5f * s, stripeColour(block));
    impl.label(pv::blockKindName(block.kind), row.x + 24 * s, row.y + 5 * s,
               {.size = 17 * s, .weight = 600, .maxWidth = width - 36 * s}, ink);
    impl.label(blockLine(block, ftp), row.x + 24 * s, row.y + 28 * s,
               {.size = 14 * s, .maxWidth = width - 36 * s}, faded(ink, 0.62f));
    if (i == draft.selected) impl.strokeInside(row, 12 * s, accent, 2 * s);
    float x = row.x + row.w + 4 * s;
    for (const auto& [label, does] :
         {std::pair{"↑", ListClick::Up}, {"↓", ListClick::Down}, {"×", ListClick::Remove}}) {
      keepFocus(does);
      if (impl.button(label, {x, row.y + 8 * s, 38 * s, 38 * s}, ButtonStyle::Quiet)) click = {does, i};
      x += 42 * s;
    }
  }
  if (draft.blocks.empty())
    impl.label("Add a block below to begin.", view.x, view.y + 10 * s, {.size = 17 * s}, faded(ink, 0.6f));
  return click;
}

// The index is a position in the list as it was drawn, so nothing may change the list between
// drawList and this.
void act(Ui::Impl& impl, WorkoutDraft& draft, const ListClick& click) {
  if (click.does == ListClick::None) return;
  // A click on the selected block clears the selection.
  if (click.does == ListClick::Select) select(impl, draft, click.index == draft.selected ? -1 : click.index);
  if (click.does == ListClick::Up) swapWithNext(impl, draft, click.index - 1);
  if (click.does == ListClick::Down) swapWithNext(impl, draft, click.index);
  if (click.does == ListClick::Remove) remove(impl, draft, click.index);
  // A second press would move, remove or leave what the first one didn't mean. The focus goes along with its block.
  if (impl.pointerReleased || click.does == ListClick::Remove) impl.forgetPress();
}

void drawRight(Ui::Impl& impl, WorkoutDraft& draft, double ftp, float x, float top, float width,
               float bottom) {
  const float s = impl.scale;
  impl.sectionLabel("BLOCKS", x, top + 14 * s, faded(ink, 0.62f));
  const ListClick click =
      drawList(impl, draft, ftp, {x, top + 30 * s, width, bottom - 168 * s - top - 30 * s});
  float y = bottom - 158 * s;
  impl.sectionLabel("ADD", x, y + 14 * s, faded(ink, 0.62f));
  y += 30 * s;
  // Three columns with two gaps of 8: a width of 400 gives buttons of 128.
  const float each = (width - 16 * s) / 3;
  std::optional<pv::BlockKind> added;
  for (int i = 0; i < 6; ++i) {
    // Relies on the kinds being numbered from 0 to 5 without gaps; i % 3 and i / 3 give the column
    // and row, so kind 4 is in the middle of the second row.
    const auto kind = static_cast<pv::BlockKind>(i);
    const UiRect button{x + static_cast<float>(i % 3) * (each + 8 * s),
                        y + static_cast<float>(i / 3) * 52 * s, each, 44 * s};
    if (draft.added == kind) impl.focusId = impl.nextId;  // the new block's buttons have come before it
    if (impl.button("+  " + pv::blockKindName(kind), button, ButtonStyle::Secondary)) added = kind;
  }
  // Before the adding, which would shift the positions the click refers to.
  act(impl, draft, click);
  const int moved = (click.does == ListClick::Down) - (click.does == ListClick::Up);
  // The row to focus in the next frame. "Up" on the first row stays at 0, and removing the last of
  // three rows leads to 1, the new last one. With no rows left it becomes −1, which matches none;
  // that is why the upper limit is applied last.
  draft.clicked = {click.does, std::min(std::max(click.index + moved, 0), count(draft) - 1)};
  if (added) add(impl, draft, *added);
  draft.added = added;
}

// --- the way out ---

const char* whyNot(const pv::Workout& workout) {
  if (workout.title.empty()) return "Name the workout to save it.";
  if (workout.steps.empty()) return "Add a block to save it.";
  const bool fits =
      workout.totalSeconds() <= pv::longestWorkoutS && workout.steps.size() <= pv::mostWorkoutSteps;
  return fits ? nullptr : "A workout is 12 hours at most.";
}

// The editor stays until the workout is on disk.
void save(Ui& ui, WorkoutDraft& draft, const pv::Workout& workout, bool ride) {
  // ride travels as the index of the action, as 0 or 1 in place of the usual −1.
  draft.saving.ask(ui, workoutAction("wk-save", workout.toJson().dump(), draft.isNew ? "new" : "", ride));
}

void drawFooter(Ui& ui, Ui::Impl& impl, WorkoutDraft& draft, float x, float y, float right) {
  const float s = impl.scale, h = 54 * s;
  // While the question is shown it stands in for the whole footer, so nothing can be saved.
  if (discardQuestion(ui, "Discard this workout?", x, y)) return;
  if (impl.button("Cancel", {x, y, 150 * s, h}, ButtonStyle::Secondary)) return ui.leaveSheet();
  // Built after both halves were drawn, so the hint and the saved document include this frame's
  // edits.
  const pv::Workout workout = draft.workout();
  const char* hint = whyNot(workout);
  const Outcome& outcome = draft.saving.answer(impl);
  const UiRect last{right - 170 * s, y, 170 * s, h};
  // Between "Cancel" and "Save and ride it", which starts 242 before the last button; 12 more are
  // the gap.
  const float room = last.x - 254 * s - x - 170 * s;
  if (hint)
    impl.label(hint, x + 170 * s, y + 16 * s, {.size = 16 * s, .maxWidth = room}, faded(ink, 0.6f));
  else
    outcomeLine(impl, outcome, x + 170 * s, y + 6 * s, room);
  // Shared by both ways of saving, so that neither can be used while an answer to the other is
  // awaited.
  const ButtonOptions able{.enabled = !hint && outcome.state != Outcome::Waiting};
  if (impl.button("Save and ride it", {last.x - 242 * s, y, 230 * s, h}, ButtonStyle::Secondary, able))
    return save(ui, draft, workout, true);
  if (impl.button("Save", last, ButtonStyle::Primary, able)) save(ui, draft, workout, false);
}

}  // namespace

// Starts from the row, else from a draft left behind, else from three default blocks. A row that
// can't be read is treated like none.
void openWorkoutEditor(Ui& ui, const UiFrame& frame, const WorkoutRow* row, EditAs as) {
  WorkoutDraft draft;
  if (std::optional<pv::Workout> workout = row ? readWorkout(*row) : std::nullopt) {
    draft.opened = std::move(*workout);
    draft.isNew = as == EditAs::Copy;
    // Without its id the copy is saved as a workout of its own. The title is cut after " (mine)"
    // is added, so a very long one loses part of that ending.
    if (draft.isNew) {
      draft.opened.id.clear();
      draft.opened.title = pv::truncateCodePoints(draft.opened.title + " (mine)", pv::longestTitle);
      draft.opened.author = frame.rider->name;
    }
    draft.blocks = pv::blocksFromSteps(draft.opened.steps);
  } else if (auto left = pv::workoutFromJson(frame.workouts->drafts["workout"], platform::randomBytes)) {
    draft.isNew = left->id.empty();
    draft.blocks = pv::blocksFromSteps(left->steps);
    // Must come after the blocks are made from these steps. With no steps in opened, any block
    // makes changed() true, so leaving asks about the draft again.
    left->steps.clear();  // nothing of it is saved
    draft.opened = std::move(*left);
    // Sent without a document, as the editor has taken the draft over.
    postWorkout(ui, "draft", "workout");
  } else {
    using enum pv::BlockKind;
    draft.blocks = {pv::defaultBlock(WarmUp), pv::defaultBlock(Intervals), pv::defaultBlock(CoolDown)};
    draft.selected = 1;
    // Gets the same steps as the blocks, so closing an untouched new workout loses nothing and
    // counts as unchanged.
    draft.opened = pv::makeWorkout("", "", "", frame.rider->name, pv::stepsFromBlocks(draft.blocks));
  }
  draft.name = draft.opened.title;
  draft.about = draft.opened.about;
  ui.impl->state<WorkoutDraft>() = std::move(draft);
  ui.openSheet(Sheet::WorkoutEditor);
}

void drawWorkoutEditor(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  WorkoutDraft& draft = impl.state<WorkoutDraft>();
  // Kept as a copy, because the id in it is needed after the sheet is closed.
  if (const Outcome saved = draft.saving.answer(impl); saved.state == Outcome::Done) {
    // The editor has to go first, so that showWorkout finds the sheet below it rather than the
    // editor.
    ui.popSheet();
    return showWorkout(ui, saved.made);
  }
  const float s = impl.scale;
  const UiRect panel = impl.sheet(1280 * s, 880 * s);
  const float x = panel.x + 32 * s, inner = panel.w - 64 * s, left = 0.48f * (inner - 32 * s);
  const float top = panel.y + 26 * s, bottom = panel.y + panel.h - 82 * s;
  drawLeft(impl, draft, *frame.rider, x, top, left);
  const float rightX = x + left + 32 * s;
  drawRight(impl, draft, frame.rider->ftpW, rightX, top + 52 * s, inner - left - 32 * s, bottom);
  // Comes last because it judges and saves the draft as the two halves have left it.
  drawFooter(ui, impl, draft, x, bottom, x + inner);
}

void leaveWorkoutEditor(Ui& ui, Ui::Impl& impl) {
  leaveDraft(ui, workoutIsUnsaved(impl));
}

bool workoutIsUnsaved(Ui::Impl& impl) {
  return impl.state<WorkoutDraft>().changed();
}

// Keeps the id, even an empty one: that is how openWorkoutEditor later knows whether the draft was
// a new workout.
void keepWorkoutDraft(Ui& ui, Ui::Impl& impl) {
  postWorkout(ui, "draft", "workout", impl.state<WorkoutDraft>().workout().toJson().dump());
}

}  // namespace pvw
