#pragma once
#include <map>
#include <optional>
#include <string>

#include "links/link_view.h"
#include "links/pending_link.h"

namespace pvw {

struct App;
struct UiAction;

// Where links from outside lead the rider. Main thread.
struct Links {
  LinkView view;
  std::optional<PendingLink> pending;
  bool notNow = false;       // the rider goes on to the pending link's world without an account
  bool toldOffline = false;  // that its world can't be asked for yet

  // Worlds that are in no catalogue are asked for once; again, after this moment, when nobody answered. Seconds.
  std::map<std::string, double> lookedUp;
  struct {
    std::string world, climb;  // none without a world
    double until = 0;          // its road is there by then, or the rider starts as usual
  } climbWish;
};

void startLinks(App& app);             // takes up the link that was waiting when the program ended
void pumpLinks(App& app, double now);  // once a frame

// --- ride_links.cpp: how links and ride codes arrive ---

void openLink(App& app, const std::string& text);  // from the command line, the desktop or a second start
void submitRideCode(App& app, const UiAction& action);  // text: what the rider typed or pasted

// --- linked_worlds.cpp: from the link to the road ---

void lookUpLinkedWorld(App& app, const std::string& id);
// Takes the rider to the pending link's world once nothing else is in the way.
void followPendingLink(App& app, double now);
void startAtLinkedClimb(App& app, double now);

// --- welcome.cpp: for who comes by a link and has no account ---

bool welcomes(const App& app);  // else a link leads straight to its world
void showWelcome(App& app);     // opened, or with what is known of the world by now
void takeWelcomeChoice(App& app, const UiAction& action);
// Tells the account once which partner brought its rider.
void sendReferralOnce(App& app);

// --- delete_account.cpp ---

void deleteAccount(App& app, const UiAction& action);  // text: the password

}  // namespace pvw
