#pragma once
#include <string>
#include <string_view>

#include "ui/kit/forms.h"

// What the pages and sheets behind "Train" share. They are two pages with one title and one row of tabs:
// Page::TrainingLog with the tabs of history/screens/training_header.cpp, and Page::Train for workouts and plans.
namespace pvw {

enum class LogTab { Calendar, Fitness, Rides };

// What they remember: impl.state<TrainUi>().
struct TrainUi {
  std::string selectedId;   // of the ride, workout or plan whose sheet is open; "new" for a new plan
  bool justChosen = false;  // the sheet is made anew, also for the item that it had last
  FormRequest asked;        // of that sheet
  ScrollState about;        // of its text
  LogTab logTab = LogTab::Calendar;
  int rideTab = 0;     // of a ride's sheet: overview, power, heart rate
  std::string toShow;  // a workout that was imported: it waits until the rider is done with the sheet on top
  int fitnessRange = 2;  // of the fitness chart
  ScrollState list;      // of the tab that is open
};

void showImportedWorkout(Ui& ui, const std::string& id);
void showPlanInstead(Ui& ui, const std::string& id);  // where the sheet of another one is open

void leaveTraining(Ui& ui, Ui::Impl& impl);  // to the start page; the lists begin at their top again

// Opens a sheet for one item. The sheet looks it up in every frame, and closes when it is gone.
void showTrainItem(Ui& ui, Sheet sheet, std::string_view id);

inline constexpr float trainListTop = 164;  // units of scale: below the title and the tabs

}  // namespace pvw
