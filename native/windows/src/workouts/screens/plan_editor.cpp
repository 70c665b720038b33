/*
 * Draws the sheet in which a plan is put together and keeps the unsaved plan in a PlanDraft held
 * in the interface's state. openPlanEditor fills that draft, then drawPlanEditor runs every frame:
 * it takes a finished import, lets the left half edit the plan in place and the right half append
 * workouts, and sends the plan as JSON on "Save". Importing and saving are requests whose answers
 * are looked for in later frames. Whether something is unsaved follows from comparing the plan's
 * JSON with the text stored on opening.
 */
#include <algorithm>
#include <array>

#include "platform/system.h"
#include "pv/base/text.h"
#include "pv/training/program.h"
#include "pv/training/workout_text.h"
#include "rider/rider_view.h"
#include "ui/kit/draft.h"
#include "ui/kit/figures.h"
#include "ui/kit/lists.h"
#include "ui/kit/texts.h"
#include "ui/ui_numbers.h"
#include "workouts/screens/train_screens.h"
#include "workouts/workout_chart.h"

// Where a rider makes a training plan: workouts on days that count from its start.
namespace pvw {
namespace {

// Replaced as a whole on each opening, so no notice, scroll position or waiting request is carried
// over from the plan edited before.
struct PlanDraft {
  pv::Program plan;
  // Empty when a draft left behind earlier is opened again: no JSON text equals it, so such a plan
  // counts as unsaved from the start.
  std::string opened;  // its document
  bool isNew = true;
  std::string importNotice;
  FormRequest import, saving;
  ScrollState days, choice;
};

constexpr int lastPossibleDay = 366;
constexpr std::size_t mostEntries = 120;
// Must match the number of buttons drawEntry draws for one card, because drawRight moves the
// keyboard focus by this many ids for an added workout.
constexpr int entryButtons = 5;
// Each pitch includes the gap below: a day's card is 62 high in 68, a choice 60 in 66.
constexpr float dayPitch = 68, choicePitch = 66, headingHeight = 34;  // units of scale

// Does nothing, without a message, when the row is null, can't be read or the plan is full. A
// caller that needs to know compares the number of entries before and after.
void addWorkout(Ui::Impl& impl, PlanDraft& draft, const WorkoutRow* row) {
  std::vector<pv::ProgramEntry>& entries = draft.plan.entries;
  const std::optional<pv::Workout> workout = row ? readWorkout(*row) : std::nullopt;
  if (!workout || entries.size() >= mostEntries) return;
  entries.push_back({draft.plan.nextFreeDay(), *workout});
  // Aims past the start of the new card so that it comes into view: with three entries at scale 1
  // the target is 204, while the third card begins at 136.
  draft.days.target = static_cast<float>(entries.size()) * dayPitch * impl.scale;
}

// An import asked for here is done some frames later.
void takeImport(Ui::Impl& impl, PlanDraft& draft, const Workouts& workouts) {
  // A copy, because the request it came from is reset below while its text and id are still
  // needed.
  const Outcome outcome = draft.import.answer(impl);
  if (outcome.state == Outcome::None || outcome.state == Outcome::Waiting) return;
  // The answer is used up here, so that the next frame doesn't add the same workout again.
  draft.import = {};
  draft.importNotice = outcome.state == Outcome::Refused ? outcome.text : "";
  // Without a matching row on the shelf, only the notice changes and the plan stays as it is.
  const WorkoutRow* imported = findWorkout(workouts, outcome.made);
  if (!imported) return;
  addWorkout(impl, draft, imported);
  for (const std::string& note : imported->notes)
    draft.importNotice += (draft.importNotice.empty() ? "" : " ") + note;
}

// --- left: the plan ---

std::string planHeading(const pv::Program& plan) {
  if (plan.entries.empty()) return "WORKOUTS";
  // Weeks are rounded up from the last day: day 7 gives 13 / 7 = 1, day 8 gives 14 / 7 = 2. Weeks
  // without a workout in between are counted too.
  return pv::formatString("WORKOUTS  ·  %zu over ", plan.entries.size()) +
         plural((plan.lastDay() + 6) / 7, "week") +
         pv::formatString("  ·  %.1f h", plan.totalSeconds() / 3600);
}

// Answers what to add to the day; remove becomes true for "×".
int drawEntry(Ui::Impl& impl, const pv::ProgramEntry& entry, const UiRect& card, bool& remove) {
  const float s = impl.scale;
  impl.fillRoundRect(card, 12 * s, listRowColour);
  struct Step {
    const char* label;
    int days;  // 0: take it out
  };
  constexpr std::array<Step, entryButtons> steps = {{{"−7", -7}, {"−", -1}, {"+", 1}, {"+7", 7}, {"×", 0}}};
  // Five buttons of 44 at a pitch of 50, with 4 more before "×", end at 200 + 4 + 44 = 248, which
  // leaves 16 to the card's edge. The texts get the room to the left of this.
  const float first = card.x + card.w - 264 * s;
  float x = first;
  int moved = 0;
  for (const Step& step : steps) {
    if (!step.days) x += 4 * s;
    if (impl.button(step.label, {x, card.y + (card.h - 40 * s) / 2, 44 * s, 40 * s}, ButtonStyle::Quiet,
                    {.once = !step.days})) {
      moved = step.days;
      remove |= !step.days;
    }
    x += 50 * s;
  }
  const float room = first - card.x - 42 * s;
  impl.label(entry.workout.title, card.x + 18 * s, card.y + 8 * s,
             {.size = 18 * s, .weight = 600, .maxWidth = room}, ink);
  const std::string when =
      pv::formatString("Day %d · week %d · ", entry.day, (entry.day + 6) / 7) + entry.workout.durationText();
  impl.label(when, card.x + 18 * s, card.y + 34 * s, {.size = 14.5f * s, .maxWidth = room},
             faded(secondaryText, 0.95f));
  return moved;
}

// Edits the entries in place while drawing them; only a removal waits until the list is done.
void drawDays(Ui::Impl& impl, PlanDraft& draft, const UiRect& view) {
  const float s = impl.scale;
  std::vector<pv::ProgramEntry>& entries = draft.plan.entries;
  if (entries.empty()) {
    impl.paragraph(
        "No workouts yet. Add them from the right: each goes on the day after the last; change its day with "
        "− and +.",
        view.x, view.y + 8 * s, view.w, 16 * s, faded(ink, 0.6f));
    return;
  }
  // The size stands for "none", as it is no valid index.
  std::size_t removed = entries.size();
  {
    // The inner braces end the scroll view, which was set up for the old number of cards, before
    // an entry is erased.
    ScrollView list(impl, draft.days, static_cast<float>(entries.size()) * dayPitch * s, view);
    float y = list.top();
    for (std::size_t i = 0; i < entries.size(); ++i) {
      bool remove = false;
      const int moved = drawEntry(impl, entries[i], {view.x, y, view.w - 14 * s, 62 * s}, remove);
      // Steps that lead too far stop at the ends: day 3 with "−7" becomes 1, day 364 with "+7"
      // becomes 366. Two workouts may share a day.
      entries[i].day = std::clamp(entries[i].day + moved, 1, lastPossibleDay);
      // Erasing here would shift the entries still to be drawn, so only the index is noted.
      if (remove) removed = i;
      y += dayPitch * s;
    }
  }
  if (removed < entries.size()) entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(removed));
}

// The text fields write straight into the plan, so there is nothing to gather from them before
// saving.
void drawLeft(Ui::Impl& impl, PlanDraft& draft, float x, float top, float width, float bottom) {
  const float s = impl.scale;
  impl.label(draft.isNew ? "New plan" : "Edit plan", x, top, {.size = 30 * s, .weight = 600}, ink);
  impl.textField("PROGRAM NAME", &draft.plan.title, {x, top + 74 * s, width, 48 * s}, upTo(pv::longestTitle));
  impl.textField("WHAT WILL RIDERS ACCOMPLISH?", &draft.plan.about, {x, top + 154 * s, width, 48 * s},
                 upTo(pv::longestAbout));
  const float y = top + 226 * s;
  impl.sectionLabel(planHeading(draft.plan), x, y + 14 * s, faded(ink, 0.62f));
  impl.label("Days count from the day a rider starts the plan.", x, y + 22 * s,
             {.size = 14 * s, .maxWidth = width}, faded(ink, 0.55f));
  drawDays(impl, draft, {x, y + 50 * s, width, bottom - 18 * s - y - 50 * s});
}

// --- right: workouts to add ---

bool drawChoice(Ui::Impl& impl, const WorkoutRow& workout, const UiRect& card) {
  // The chart gives way on narrow cards: at scale 1 a card of 400 gets a chart of 120 and 400 −
  // 120 − 48 = 232 for the texts.
  const float s = impl.scale, chart = std::min(150 * s, 0.3f * card.w), room = card.w - chart - 48 * s;
  const bool clicked = impl.listRow(card, 12 * s);
  impl.label(workout.title, card.x + 16 * s, card.y + 8 * s,
             {.size = 16.5f * s, .weight = 600, .maxWidth = room}, ink);
  const std::string line = "+  " + workout.durationText + "  ·  " + wholeText(workout.intensity * 100) + " %";
  impl.label(line, card.x + 16 * s, card.y + 33 * s, {.size = 14 * s, .maxWidth = room}, faded(ink, 0.62f));
  workoutChart(impl, {card.x + card.w - 14 * s - chart, card.y + 12 * s, chart, 36 * s}, workout.bars);
  return clicked;
}

// Answers the row clicked in this frame, or null. It points into rows, so use it before that list
// changes.
const WorkoutRow* drawChoices(Ui::Impl& impl, PlanDraft& draft, const std::vector<WorkoutRow>& rows,
                              const UiRect& view) {
  const float s = impl.scale;
  // Source 0 is the rider's own, 1 the library. Rows of another source would be neither counted
  // nor drawn.
  const auto ofSource = [&](int source) {
    return static_cast<float>(std::ranges::count(rows, source, &WorkoutRow::source));
  };
  const float own = ofSource(0);
  // Has to agree with what the loop below lays out: 3 own and 10 library workouts take 13 × 66 + 2
  // × 34 = 926 units. Without own workouts their heading goes too.
  const float height = ((own + ofSource(1)) * choicePitch + (own > 0 ? 2 : 1) * headingHeight) * s;
  const WorkoutRow* clicked = nullptr;
  ScrollView list(impl, draft.choice, height, view);
  float y = list.top();
  for (const int source : {0, 1}) {
    if (source == 0 && own == 0) continue;
    impl.sectionLabel(source == 0 ? "YOUR WORKOUTS" : "LIBRARY · FROM PELVANTIR", view.x + 4 * s, y + 20 * s,
                      faded(ink, 0.62f));
    y += headingHeight * s;
    for (const WorkoutRow& row : rows) {
      if (row.source != source) continue;
      const UiRect card{view.x + 4 * s, y, view.w - 18 * s, 60 * s};
      y += choicePitch * s;
      // A row out of view isn't drawn, but still reported, so that it keeps its place in the order
      // of the focus.
      if (!list.shows(card))
        impl.skipFocus(card);
      else if (drawChoice(impl, row, card))
        clicked = &row;
    }
  }
  return clicked;
}

void drawRight(Ui& ui, Ui::Impl& impl, PlanDraft& draft, const Workouts& workouts, float x, float top,
               float width, float bottom) {
  const float s = impl.scale;
  const bool full = draft.plan.entries.size() >= mostEntries;
  impl.sectionLabel("ADD A WORKOUT", x, top - 6 * s, faded(ink, 0.62f));
  if (impl.button("Import a workout file…", {x, top, width, 48 * s}, ButtonStyle::Secondary,
                  {.enabled = !full})) {
    draft.importNotice.clear();
    draft.import.ask(ui, workoutAction("pg-import", ""));
  }
  float y = top + 58 * s;
  // Each notice pushes y down, and the list below gets shorter by as much.
  const auto notice = [&](const std::string& text) {
    if (!text.empty()) y += 8 * s + impl.paragraph(text, x, y, width, 14.5f * s, accent);
  };
  notice(draft.importNotice);
  if (full) notice(pv::formatString("A plan holds %zu workouts at most.", mostEntries));
  const WorkoutRow* added = drawChoices(impl, draft, workouts.shelf.workoutRows,
                                        {x - 4 * s, y, width + 18 * s, bottom - 18 * s - y});
  if (!added) return;
  draft.importNotice.clear();
  // Compared after adding, because addWorkout may refuse; then more is 0 and the focus stays where
  // it is.
  const auto before = static_cast<int>(draft.plan.entries.size());
  addWorkout(impl, draft, added);
  // The new entry's buttons come before the row that was clicked, which keeps the focus.
  const int more = (static_cast<int>(draft.plan.entries.size()) - before) * entryButtons;
  // One added workout moves both by 5. nextId has to go along, so that the footer drawn later in
  // this frame gets the ids it will have in the next, when the new card is there.
  impl.focusId += more;
  impl.nextId += more;
}

}  // namespace

// Starts from the given row, else from a draft left behind, else from an empty plan with the rider
// as its author. A document that can't be read also leads to the empty plan.
void openPlanEditor(Ui& ui, const UiFrame& frame, const PlanRow* row) {
  PlanDraft draft;
  // The plan's own document: its workouts are copies, and the rider's may have changed since.
  const pv::Json& left = frame.workouts->drafts["plan"];
  auto plan = pv::Program::fromJson(row ? frame.workouts->documentOf(row->id) : left, platform::randomBytes);
  // A left draft of a plan that was saved before still has its id, and so isn't new.
  draft.isNew = !plan || (!row && pv::jsonStringOr(left["id"], "").empty());
  if (plan)
    draft.plan = std::move(*plan);
  else
    draft.plan.author = frame.rider->name;
  if (row || !plan) draft.opened = draft.plan.toJson().dump();  // else nothing of it is saved
  // Sent without a document, unlike in keepPlanDraft: what was left behind now lives in the
  // editor.
  if (!row && plan) postWorkout(ui, "draft", "plan");
  ui.impl->state<PlanDraft>() = std::move(draft);
  ui.openSheet(Sheet::PlanEditor);
}

void leavePlanEditor(Ui& ui, Ui::Impl& impl) {
  leaveDraft(ui, planIsUnsaved(impl));
}

// Compares the contents, not whether something was touched: a day moved forward and back again
// leaves nothing unsaved.
bool planIsUnsaved(Ui::Impl& impl) {
  const PlanDraft& draft = impl.state<PlanDraft>();
  return draft.plan.toJson().dump() != draft.opened;
}

// The document includes the id, by which openPlanEditor later tells a new plan from an edited one.
void keepPlanDraft(Ui& ui, Ui::Impl& impl) {
  postWorkout(ui, "draft", "plan", impl.state<PlanDraft>().plan.toJson().dump());
}

void drawPlanEditor(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const Workouts& workouts = *frame.workouts;
  PlanDraft& draft = impl.state<PlanDraft>();
  // Comes before the drawing, so that an imported workout is already in the list of this frame.
  takeImport(impl, draft, workouts);
  const Outcome& saved = draft.saving.answer(impl);
  if (saved.state == Outcome::Done) return ui.popSheet();
  const float s = impl.scale;
  const UiRect panel = impl.sheet(1280 * s, 880 * s);
  // At full size and scale 1, inner is 1216: the left half gets 0.54 × 1184 = 639, the gap 32 and
  // the right half the remaining 545.
  const float x = panel.x + 32 * s, inner = panel.w - 64 * s, left = 0.54f * (inner - 32 * s);
  const float top = panel.y + 26 * s, bottom = panel.y + panel.h - 82 * s, h = 54 * s;
  drawLeft(impl, draft, x, top, left, bottom);
  drawRight(ui, impl, draft, workouts, x + left + 32 * s, top + 74 * s, inner - left - 32 * s, bottom);

  if (workouts.sampleMode) sampleMark(impl, x, panel.y + panel.h - 24 * s);
  // The question takes the footer's place: as long as it is shown, neither "Cancel" nor "Save" is
  // drawn.
  if (discardQuestion(ui, "Discard this plan?", x, bottom)) return;
  if (impl.button("Cancel", {x, bottom, 150 * s, h}, ButtonStyle::Secondary)) return ui.leaveSheet();
  // Only chooses the hint. A title of nothing but blanks counts as no name.
  const bool named = !pv::trimText(draft.plan.title, pv::Trim::BlanksAndLineBreaks).empty();
  const bool ready = draft.plan.canSave();
  if (ready)
    outcomeLine(impl, saved, x + 170 * s, bottom + 6 * s, inner - 360 * s);
  else
    impl.label(named ? "Add a workout to save it." : "Name the plan to save it.", x + 170 * s,
               bottom + 16 * s, {.size = 16 * s}, faded(ink, 0.6f));
  // Disabled while an answer is awaited, so that one plan isn't sent twice.
  if (!impl.button("Save", {x + inner - 170 * s, bottom, 170 * s, h}, ButtonStyle::Primary,
                   {.enabled = ready && saved.state != Outcome::Waiting}))
    return;
  // The sheet stays open with the draft untouched; a later frame closes it when the answer is
  // Done, or shows the outcome beside the buttons.
  draft.saving.ask(ui, workoutAction("pg-save", draft.plan.toJson().dump(), draft.isNew ? "new" : ""));
}

}  // namespace pvw
