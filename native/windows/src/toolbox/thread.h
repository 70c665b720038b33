#pragma once
#include <memory>
#include <utility>

namespace pvw {

// A thread whose end can be waited for with a time limit. Its owner has asked it to stop before it waits.
class Thread {
 public:
  Thread();
  ~Thread();  // waits, however long it takes

  // False when the system gives no thread. Not while another one runs.
  template <typename F>
  [[nodiscard]] bool start(F body) {
    return run(std::make_unique<BodyOf<F>>(std::move(body)));
  }

  bool started() const;               // and not joined
  bool joinUntil(double nowSeconds);  // whether it had ended by then, on the clock of platform/clock.h
  void join();

 private:
  struct Body {
    virtual ~Body() = default;
    virtual void run() = 0;
  };
  template <typename F>
  struct BodyOf : Body {
    explicit BodyOf(F function) : f(std::move(function)) {}
    void run() override { f(); }
    F f;
  };
  struct State;

  bool run(std::unique_ptr<Body> body);

  std::unique_ptr<State> state_;
};

}  // namespace pvw
