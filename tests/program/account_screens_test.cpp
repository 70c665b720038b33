/*
 * Tests the account sheets and the account page with no server behind them, by typing, clicking
 * and reading back what the canvas shows. A button posts an action; the test picks it out with
 * action() and answers its request through refuse, done or answer, in the program's place. Such an
 * answer reaches the screen with the following draw, so a draw stands between it and the checks.
 * Screen owns the rider, the link and the history that the drawn frame points to.
 */
#include "history/history.h"
#include "links/link_view.h"
#include "program/captures/sample_rider.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"

namespace {

using pvw::Action;
using pvw::Page;
using pvw::Sheet;

// A rider in front of the program, with or without an account.
struct Screen : support::UiDriver {
  // The driver is given pointers to members of this very object, so a Screen must stay where it
  // was built. A rider opened with a plain AccountClient has an account service and nobody signed
  // in.
  Screen() {
    rider.open({.account = std::make_unique<pvw::AccountClient>()});
    whose = &rider;
    frame.link = &link;
    frame.history = &history;
    history.ready = true;
    draw();
  }
  void open(Sheet sheet) {
    ui.openSheet(sheet);
    draw();
  }
  // Goes through everything takeActions hands over and returns the first of this kind; the others
  // are not kept for a later call. If there is none, the caller gets a default UiAction.
  pvw::UiAction action(Action kind) {
    for (const pvw::UiAction& posted : ui.takeActions())
      if (posted.kind == kind) return posted;
    return {};
  }
  bool shows(std::string_view text) { return canvas.placeOf(text).has_value(); }

  pvw::Rider rider;
  pvw::LinkView link;
  // Built from rider, which therefore has to be declared above it.
  pvw::History history{rider};
};

TEST(account_screens, signingIn) {
  Screen screen;
  screen.open(Sheet::SignIn);
  screen.type("ada@example.org");
  screen.click("Sign in");
  const pvw::UiAction early = screen.action(Action::SignIn);
  screen.rider.signIn(early.text, early.text2,
                      [&](pvw::Outcome outcome) { screen.ui.answer(early.request, std::move(outcome)); });
  screen.draw();
  EXPECT_TRUE(screen.shows("Type your e-mail and your password."));
  // With focus 1 the typing goes to the password: it comes out as text2 below, and the canvas must
  // not show it in clear.
  screen.ui.impl->focusId = 1;
  screen.draw();
  screen.type("secret");
  EXPECT_FALSE(screen.shows("secret"));
  screen.ui.impl->focusId = 2;
  screen.draw();
  screen.key(platform::keyEnter);
  const pvw::UiAction sent = screen.action(Action::SignIn);
  EXPECT_EQ(sent.text + " " + sent.text2, "ada@example.org secret");

  screen.ui.refuse(sent.request, "Invalid email or password");
  screen.draw();
  EXPECT_TRUE(screen.shows("Invalid email or password"));
  screen.click("Create an account");  // takes the address along, and not the password
  EXPECT_EQ(screen.ui.topSheet(), Sheet::CreateAccount);
  EXPECT_TRUE(screen.shows("ada@example.org"));
  screen.click("Create account");
  EXPECT_EQ(screen.action(Action::CreateAccount).text2, "");

  // The next one who typed had both names joined, for everybody to read.
  pvw::signInSample(screen.rider);
  screen.ui.closeSheets();
  screen.draw();
  // Opens a signed-out rider after somebody was signed in; the address typed before that must not
  // be waiting in the form.
  screen.rider.open({.account = std::make_unique<pvw::AccountClient>()});
  screen.open(Sheet::CreateAccount);
  EXPECT_FALSE(screen.shows("ada@example.org"));
}

TEST(account_screens, aFormShowsItsOwnAnswersAndClosesWhenTheAccountIsThere) {
  Screen screen;
  screen.open(Sheet::CreateAccount);
  screen.click("Create account");
  EXPECT_TRUE(screen.shows("Creating…"));
  screen.ui.refuse(screen.action(Action::CreateAccount).request, "This address is taken.");
  screen.draw();
  EXPECT_TRUE(screen.shows("This address is taken."));

  screen.click("Cancel");
  screen.open(Sheet::CreateAccount);
  // A refusal goes with the form it was given to: Cancel drops it, and the reopened form starts
  // without it.
  EXPECT_FALSE(screen.shows("This address is taken."));
  screen.click("Create account");
  screen.ui.done(screen.action(Action::CreateAccount).request);
  screen.draw();
  EXPECT_EQ(screen.ui.topSheet(), Sheet::None);
}

TEST(account_screens, aDoubleClickSendsOneMail) {
  Screen screen;
  screen.open(Sheet::ResetPassword);
  screen.click("Send link");
  screen.ui.done(screen.action(Action::ResetPassword).request);
  screen.draw();
  // The first request is already done, so waiting for an answer cannot be what holds back the
  // second click. It has to be ignored for following the first too closely.
  screen.hasty = true;
  screen.click("Send link");
  EXPECT_EQ(screen.actions(), "") << "the answer came between the clicks";
}

TEST(account_screens, theHubShowsWhatThereIs) {
  const struct {
    const char* name;
    bool available, signedIn;
    const char* line;
  } rows[] = {
      {"no service", false, false, "This PC"},
      {"signed out", true, false, "Not signed in: rides stay on this PC"},
      {"signed in", true, true, "ada@example.org"},
  };
  support::forEachRow(rows, [](const auto& row) {
    Screen screen;
    if (row.signedIn)
      pvw::signInSample(screen.rider, {.email = "ada@example.org"});
    else if (!row.available)
      screen.rider.open({});
    screen.open(Sheet::SettingsHub);
    EXPECT_TRUE(screen.shows(row.line));
    EXPECT_EQ(screen.shows("Your rides on every device"), row.available && !row.signedIn);
    EXPECT_EQ(screen.shows("Your account"), row.signedIn);
    EXPECT_EQ(screen.shows("Asked first"), row.signedIn);
  });
}

TEST(account_screens, signingOutIsAskedFirst) {
  Screen screen;
  pvw::signInSample(screen.rider);
  screen.history.log.unsyncedCount = 1;
  screen.open(Sheet::SettingsHub);
  screen.click("Sign out");
  EXPECT_TRUE(
      screen.shows("1 ride is not synced yet. It stays on this PC and syncs when you sign in again."));
  // Enter presses the focused button, so a hasty Enter must lead back to the hub and leave the
  // rider signed in. Signing out takes two clicks: one to ask, one to confirm.
  screen.key(platform::keyEnter);
  EXPECT_EQ(screen.ui.topSheet(), Sheet::SettingsHub) << "Cancel has the focus";
  screen.draw();
  screen.click("Sign out");
  screen.click("Sign out");
  EXPECT_EQ(screen.action(Action::SignOut).kind, Action::SignOut);
  EXPECT_EQ(screen.ui.topSheet(), Sheet::None);
}

TEST(account_screens, theProfileIsEditedInEitherUnit) {
  Screen screen;
  pvw::signInSample(screen.rider, {.name = "Ada"});
  screen.rider.change([](pvw::RiderSettings& settings) { settings.riderKg = 70; });
  screen.ui.showPage(Page::Account);
  screen.draw();
  EXPECT_TRUE(screen.shows("WEIGHT (KG)"));
  screen.click("Imperial");
  screen.click("Save");
  const pvw::UiAction sent = screen.action(Action::SaveProfile);
  // The weight goes out in the unit chosen on the page: 70 kg is 154.32 lb, shown and sent as
  // 154.3. The index of 1 tells the receiver that it is imperial.
  EXPECT_EQ(sent.text + " " + sent.text2, "Ada 154.3");
  EXPECT_EQ(sent.index, 1);
}

TEST(account_screens, deletingTheAccount) {
  Screen screen;
  screen.ui.showPage(Page::Account);
  screen.open(Sheet::DeleteAccount);
  screen.type("secret");
  screen.click("Delete account");
  const pvw::UiAction sent = screen.action(Action::DeleteAccount);
  EXPECT_EQ(sent.text, "secret");
  // A refusal leaves the sheet open for another try. Once the deletion is done, both the sheet and
  // the account page under it have to go.
  screen.ui.refuse(sent.request, "That is not the password of this account.");
  screen.draw();
  EXPECT_TRUE(screen.shows("That is not the password of this account."));
  screen.click("Delete account");
  screen.ui.done(screen.action(Action::DeleteAccount).request);
  screen.draw();
  EXPECT_EQ(screen.ui.page, Page::Home);
  EXPECT_EQ(screen.ui.topSheet(), Sheet::None);
}

}  // namespace
