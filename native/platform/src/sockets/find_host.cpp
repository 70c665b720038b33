#include "sockets/find_host.h"

#include <ctime>

#include "platform/clock_by_hand.h"

namespace platform {
namespace {

// What the system's resolver works on: it may go on after nobody waits any more.
struct Question {
  std::string host, port;
  addrinfo hints = {};
  gaicb request = {};
};

}  // namespace

FoundHost findHost(const std::string& host, int port, double deadlineSeconds, const std::stop_token& stop) {
  auto question = std::make_unique<Question>();
  question->host = host;
  question->port = std::to_string(port);
  question->hints.ai_socktype = SOCK_STREAM;
  question->request.ar_name = question->host.c_str();
  question->request.ar_service = question->port.c_str();
  question->request.ar_request = &question->hints;
  gaicb* requests[] = {&question->request};
  if (getaddrinfo_a(GAI_NOWAIT, requests, 1, nullptr) != 0) return {};
  while (gai_error(requests[0]) == EAI_INPROGRESS) {
    if (stop.stop_requested() || realSeconds() >= deadlineSeconds) {
      // A question that can't be taken back keeps its memory; there is one for each attempt at most.
      if (gai_cancel(requests[0]) == EAI_NOTCANCELED) question.release();
      return {};
    }
    const timespec patience = {.tv_sec = 0, .tv_nsec = 50'000'000};
    gai_suspend(requests, 1, &patience);
  }
  const int fault = gai_error(requests[0]);
  return {.addresses = Addresses(fault == 0 ? requests[0]->ar_result : nullptr),
          .unknown = fault == EAI_NONAME};
}

}  // namespace platform
