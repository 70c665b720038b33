#pragma once
#include <deque>
#include <memory>
#include <string>

#include "platform/window.h"
#include "toolbox/errors.h"
#include "toolbox/options.h"

namespace pvw {

// The program's one window and the input that waits for it.
class MainWindow {
 public:
  // Made hidden, with a client area of exactly the size in the options.
  [[nodiscard]] bool create(const Options& options, Errors& errors);
  void use(std::unique_ptr<platform::Window> window) { window_ = std::move(window); }  // of a test

  explicit operator bool() const { return window_ != nullptr; }
  platform::Window* operator->() const { return window_.get(); }
  const platform::Window& operator*() const { return *window_; }

  void toggleFullscreen();

  // "Pelvantir", or "Pelvantir — loading Old Hill…" with what is done to which world.
  void showTitle();
  void showLoading(const std::string& world);
  void showRide(const std::string& world, double fps);
  void showEditing(const std::string& world);

  // What the rider did during long work, for the next turn of the loop.
  std::deque<platform::WindowEvent> waitingInput;

 private:
  void setTitle(const std::string& title);

  std::unique_ptr<platform::Window> window_;
};

}  // namespace pvw
