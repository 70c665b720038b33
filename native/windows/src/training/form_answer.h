#pragma once
#include <memory>
#include <string>
#include <utility>

#include "training/hub_shared.h"

namespace pvw {

// What a form will read when its request has ended. On the worker; it is told in any case, also when the
// request throws.
class FormAnswer {
 public:
  FormAnswer(std::shared_ptr<HubShared> shared, RequestNumber request, const char* failure)
      : shared_(std::move(shared)), request_(request), outcome_{Outcome::Refused, failure} {}
  FormAnswer(const FormAnswer&) = delete;
  ~FormAnswer() {
    const std::lock_guard lock(shared_->mutex);
    shared_->answers.emplace_back(request_, std::move(outcome_));
  }
  void fail(const std::string& reason) {
    if (!reason.empty()) outcome_.text = reason;
  }
  void succeed(const std::string& text) { outcome_ = {Outcome::Done, text}; }

 private:
  const std::shared_ptr<HubShared> shared_;
  const RequestNumber request_;
  Outcome outcome_;
};

}  // namespace pvw
