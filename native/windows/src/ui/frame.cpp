#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

void drawPage(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const PageRecord* record = impl.registry.find(ui.page);
  if (!record) return;
  if (record->shownWhen && !record->shownWhen(frame)) {
    if (record->otherwise == Otherwise::Leave) ui.goHome();
    return;
  }
  record->draw(ui, impl, frame);
}

void drawSheet(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const SheetRecord* record = impl.registry.find(ui.topSheet());
  if (!record) return ui.popSheet();
  if (!record->shownWhen || record->shownWhen(frame)) return record->draw(ui, impl, frame);
  if (record->otherwise == Otherwise::Leave) ui.closeSheets();
}

void beginFrame(Ui::Impl& impl, double dt) {
  ++impl.frameNumber;
  impl.time += dt;
  impl.idleTime += dt;
  impl.sincePress += dt;
  // A slow picture counts for a tenth of a second, however long it took. One of them may lie within a double click.
  if (impl.sincePress > 0.19 && platform::nowSeconds() - impl.touchedAt > 0.5) impl.sincePress = 1;
  // Else the page glides on under the click.
  if (impl.pointerPressed && !impl.scrollJump) impl.scrollTarget = impl.scroll;
  impl.scroll += (impl.scrollTarget - impl.scroll) * std::min(static_cast<float>(14 * dt), 1.0f);
  if (impl.pointerPressed) impl.held.clear();
  impl.nextId = impl.nextClickable = 0;
  impl.foot = 0;
  impl.editDrawn = nullptr;
  impl.fieldIdsDrawn.clear();
  // A slider that is gone cannot let go of the pointer itself.
  if (!std::exchange(impl.sliderHeldDrawn, false)) impl.sliderHeld = -1;
}

void findTabs(Ui::Impl& impl, const UiFrame& frame) {
  impl.tabs.clear();
  for (const PageRecord& page : impl.registry.pages)
    if (page.tabPlace > 0 && (!page.shownWhen || page.shownWhen(frame))) impl.tabs.push_back(&page);
  std::ranges::sort(impl.tabs, {}, &PageRecord::tabPlace);
}

void endInput(Ui::Impl& impl) {
  impl.pointerPressed = impl.pointerReleased = impl.pointerMoved = impl.activate = impl.enter = false;
  impl.wheelNotches = 0;
}

}  // namespace

void Ui::frame(UiFrame& frame, double dt, Background background) {
  if (impl->width <= 0) return;
  const double start = platform::nowSeconds();
  beginFrame(*impl, dt);
  findTabs(*impl, frame);
  for (const DrawScreen step : impl->registry.steps) step(*this, *impl, frame);

  const Sheet top = topSheet();
  const Page shown = page;
  impl->canvas->begin(background == Background::Clear ? std::optional(platform::frameColour) : std::nullopt);
  impl->notices.takeClick(*impl);
  impl->interactive = sheets.empty();
  drawPage(*this, *impl, frame);
  // A sheet that the page has just opened waits: the same click would press what lies under the pointer there.
  if (top != Sheet::None && topSheet() == top) {
    impl->interactive = true;
    impl->nextId = 0;
    drawSheet(*this, *impl, frame);
  }
  impl->interactive = false;
  if (impl->pointerPressed) impl->heldAmong = impl->nextClickable;
  if (impl->heldAmong != impl->nextClickable) impl->held.clear();
  for (std::string& refusal : impl->outcomes.takeUnheard()) tell(std::move(refusal));
  impl->notices.draw(*this, *impl, dt);
  const std::string failure = impl->canvas->end();
  if (error.empty()) error = failure;

  // What a widget opened while drawing shows in the next frame and starts there with a focus of its own.
  const bool sameScreen = topSheet() == top && page == shown;
  if (sameScreen) {
    impl->lastIdCount = impl->nextId;
    if (impl->lastIdCount > 0) impl->focusId = std::min(impl->focusId, impl->lastIdCount - 1);
    std::swap(impl->fieldIds, impl->fieldIdsDrawn);
  } else {
    impl->fieldIds.clear();
  }
  impl->editTarget = sameScreen ? impl->editDrawn : nullptr;
  endInput(*impl);
  impl->texts.trim(impl->frameNumber);
  drawMs = (platform::nowSeconds() - start) * 1000;
}

}  // namespace pvw
