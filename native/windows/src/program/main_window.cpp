/*
 * Creates the window and words its title for what the program is doing. The title methods go
 * through setTitle, which does nothing without a window; toggleFullscreen has no such test and
 * needs one.
 */
#include "program/main_window.h"

#include "embedded/icon.h"
#include "pv/base/image.h"
#include "pv/base/text.h"

namespace pvw {
namespace {
constexpr const char* programTitle = "Pelvantir";
}

bool MainWindow::create(const Options& options, Errors& errors) {
  std::string error;
  window_ = platform::Window::create(
      {.title = programTitle, .width = options.width, .height = options.height}, error);
  // The platform's message goes into errors, and the icon is not attempted.
  if (!window_) return errors.fail(error);
  pv::RgbaImage icon;
  const auto bytes = embedded::icon()[0].bytes;
  // An icon that can't be decoded is passed over: the window keeps what it had and creation still
  // succeeds.
  if (pv::decodeImage(bytes.data(), bytes.size(), icon)) window_->setIcon(icon);
  return true;
}

void MainWindow::toggleFullscreen() {
  window_->setFullScreen(!window_->fullScreen());
}

void MainWindow::setTitle(const std::string& title) {
  if (window_) window_->setTitle(title);  // a capture has none
}

void MainWindow::showTitle() {
  setTitle(programTitle);
}

void MainWindow::showLoading(const std::string& world) {
  setTitle(pv::formatString("%s — loading %s…", programTitle, world.c_str()));
}

void MainWindow::showRide(const std::string& world, double fps) {
  setTitle(pv::formatString("%s — %s — %.0f fps", programTitle, world.c_str(), fps));
}

void MainWindow::showEditing(const std::string& world) {
  setTitle(pv::formatString("%s — editing %s", programTitle, world.c_str()));
}

}  // namespace pvw
