#include "rider/share_to_groups.h"

#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {

bool canShareToGroups(const Ui& ui, const UiFrame& frame) {
  return frame.worldEditing && frame.account.offered && ui.hasSheet(Sheet::Share);
}

void openShareToGroups(Ui& ui, const std::string& kind, const std::string& id, const std::string& title) {
  ui.post({.kind = Action::Share, .text = "share-open", .text2 = id, .text3 = kind + "\n" + title});
  ui.openSheet(Sheet::Share);
}

}  // namespace pvw
