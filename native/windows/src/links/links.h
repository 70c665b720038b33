#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "links/link_view.h"
#include "links/pending_link.h"

namespace pvw {

struct App;
struct UiAction;

// Where links from outside lead the rider, and what becomes of the account's own sheets. Main thread; jobs
// leave what is to happen in outcomes.
struct Links {
  LinkView view;
  int doneCountdown = 0;  // frames until view.done is taken back
  std::optional<PendingLink> pending;
  bool notNow = false;  // the rider goes on to the pending link's world without an account

  struct Outcomes {
    std::mutex mutex;
    std::vector<std::function<void(App&)>> waiting;
    void add(std::function<void(App&)> outcome);  // from any thread
  };
  const std::shared_ptr<Outcomes> outcomes = std::make_shared<Outcomes>();

  void succeed();  // the sheet on top closes
  void fail(const std::string& message);
};

void startLinks(App& app);  // takes up the link that was waiting when the program ended
void pumpLinks(App& app);   // once a frame

// --- welcome.cpp: for who comes by a link and has no account ---

void fillWelcomeLines(App& app);
void showWelcome(App& app);
void takeWelcomeChoice(App& app, const UiAction& action);
// Tells the account once which partner brought its rider.
void sendReferralOnce(App& app);

// --- delete_account.cpp ---

void deleteAccount(App& app, const UiAction& action);  // text: the password

}  // namespace pvw
