// How the program ends while the rider makes something, and what is there at the next start.
#include "platform/folders.h"
#include "program_driver.h"
#include "standin/standin.h"
#include "ui/kit/draft.h"
#include "ui/ui_numbers.h"

namespace {

using support::ProgramDriver;

// What outlives a program: the home folder and the server. Programs started one after the other
// find the same files and the same account. Both members are ready before the constructor's body
// runs, which signs up by means of them.
struct Pc {
  Pc() {
    const auto account = pvw::makeHttpAccount({server.url(), platform::dataFolder()});
    pvw::AccountError error;
    EXPECT_TRUE(account->signUp("ada@example.org", "12345678", "Ada", error)) << error.message;
  }
  std::unique_ptr<ProgramDriver> start() {
    return std::make_unique<ProgramDriver>(
        std::vector<std::string>{"--base", server.url(), "--social", server.url()});
  }
  support::TemporaryHome home;
  support::StandIn server{""};
};

// A failed ASSERT leaves only this function, and the caller goes on.
void train(ProgramDriver& program, const char* button) {
  program.click("Train");
  program.click("Workouts and plans");
  ASSERT_TRUE(program.finds(button)) << program.canvas->texts();
  program.click(button);
}
void workout(ProgramDriver& program) {
  train(program, "Create a workout");
}
void plan(ProgramDriver& program) {
  train(program, "+  New plan");
}
void tour(ProgramDriver& program) {
  ASSERT_TRUE(program.until([&] { return program.app->socialScreens.state.tours.fetch.loaded; }));
  program.app->ui.post({.kind = pvw::Action::Tour, .text = "new"});
  program.app->ui.openSheet(pvw::Sheet::NewTour);
  program.turns(2);
}

// Asks as a window does when it is to be closed; whether the program ends is up to the program.
void close(ProgramDriver& program) {
  program.window->happen({.kind = ProgramDriver::Kind::CloseRequest});
  program.turns(2);
}
// The first request is only answered with a question. The second counts as an answer: the program
// ends and keeps the draft.
void closeTwice(ProgramDriver& program) {
  close(program);
  EXPECT_FALSE(program.app->run.quitRequested);
  close(program);
}
void closeAndDiscard(ProgramDriver& program) {
  close(program);
  program.click("Discard");
}
void update(ProgramDriver& program) {
  // Makes the restart due at once. The program still asks first, and "Keep editing" must take back
  // both the end and the new start, so that closing afterwards begins with its question again.
  program.app->updates.restartAt = 0;
  program.turns(2);
  EXPECT_TRUE(program.app->updates.startAnew);
  program.click("Keep editing");
  program.turn();
  EXPECT_FALSE(program.app->run.quitRequested || program.app->updates.startAnew);
  closeTwice(program);
}
// Unlike a request to close, this must end the program at once, with no one there to answer, and
// keep the draft.
void endSession(ProgramDriver& program) {
  program.window->happen({.kind = ProgramDriver::Kind::Terminate});
  program.turns(2);
}

// A click on the window's × threw away what its rider had made in half an hour.
TEST(ways_out, loseNothingThatIsBeingMade) {
  const struct {
    const char* name;
    void (*open)(ProgramDriver& program);
    void (*end)(ProgramDriver& program);
    // Whether the typed text is there again at the next start.
    bool kept;
  } rows[] = {
      {"a workout, the window closed, and \"Discard\"", workout, closeAndDiscard, false},
      {"a workout, the window closed twice", workout, closeTwice, true},
      {"a workout, \"Restart and update\"", workout, update, true},
      {"a workout, the end of the session", workout, endSession, true},
      {"a plan, the window closed, and \"Discard\"", plan, closeAndDiscard, false},
      {"a plan, the end of the session", plan, endSession, true},
      {"a tour, the window closed", tour, close, true},
  };
  support::forEachRow(rows, [](const auto& row) {
    Pc pc;
    {
      // The first program must be gone before the second starts in the same home, hence the block.
      const auto program = pc.start();
      row.open(*program);
      // A new workout takes the typing at once; a plan and a tour need a click into the page
      // first.
      if (row.open != workout) program->click(400, 300);
      program->type("Lunch break");
      ASSERT_TRUE(program->sees("Lunch break")) << program->canvas->texts();
      row.end(*program);
      EXPECT_TRUE(program->app->run.quitRequested) << program->canvas->texts();
    }
    const auto program = pc.start();
    row.open(*program);
    EXPECT_EQ(program->shows("Lunch break"), row.kept) << program->canvas->texts();
    // A single request. A draft that came back holds the program open with the question again.
    // After "Discard" nothing is left to ask about, and a tour closes without asking.
    close(*program);
    EXPECT_EQ(program->app->run.quitRequested, !row.kept || row.open == tour) << "it is unsaved still";
  });
}

}  // namespace
