#pragma once
#include <string>

#include "ui/ui.h"

namespace pvw {

// Something that another rider wrote, shared or did.
struct ReportTarget {
  std::string kind;  // "group", "post", "creation", "user", "event" or "race"
  std::string id;
  std::string title;  // over the menu
  std::string name;   // of the rider behind it
  enum class Blocking { Offered, NotOffered } blocking = Blocking::Offered;
};

// The menu behind "…": tell the moderators, or block the rider.
void openReport(Ui& ui, ReportTarget target);

enum class ReportStage { Menu, ReportForm, BlockConfirm, Result };
// For captures: at a later stage.
void openSampleReport(Ui& ui, ReportTarget target, ReportStage stage, int reason);

}  // namespace pvw
