// A rider types something and presses Enter, in front of the whole program.
#include "history/history.h"
#include "home/screens/account_forms.h"
#include "links/link_view.h"
#include "platform/keys.h"
#include "program/captures/sample_rider.h"
#include "program_driver.h"
#include "pv/base/file.h"
#include "rooms/screens/riding.h"
#include "social/sample_social.h"
#include "social/screens/report.h"
#include "social/screens/schedule_ride.h"
#include "social/screens/social_screens.h"
#include "ui/ui_numbers.h"

namespace {

using pvw::Action, pvw::Sheet, pvw::Ui;
using support::ProgramDriver;

// Signed in, with groups and a profile, and without a server.
struct Member {
  // The lambda in the constructor hands out pointers to these three and captures the Member
  // itself, so the object must stay in place while the program draws. A copied or moved Member
  // would leave the frames pointing at the old one.
  pvw::LinkView link;
  pvw::History history;
  pvw::RoomView room;

  explicit Member(ProgramDriver& program) : history(program.app->rider) {
    pvw::signInSample(program.app->rider);
    pvw::fillSampleSocial(program.app->socialScreens, "events");
    // One assignment sets all three flags, so the history counts as ready, the codes as looked up
    // and the room as signed in without a server having answered.
    history.ready = link.codesLookedUp = room.signedIn = true;
    program.app->views.sample = [this](pvw::UiFrame& frame) {
      frame.history = &history;
      frame.link = &link;
      frame.room = &room;
    };
    program.turns(3);
  }
};

// What Enter has asked for, before the program does it.
std::vector<pvw::UiAction> pressEnter(ProgramDriver& program) {
  // The key goes straight to the window and exactly one turn follows, so the list read below holds
  // what this one press asked for.
  program.window->happen({.kind = ProgramDriver::Kind::KeyDown, .key = platform::keyEnter});
  program.turn();
  // The exchange leaves an empty list behind. The next call therefore reports its own actions
  // alone, and a test may press Enter several times on one form.
  return std::exchange(program.app->ui.actions, {});
}

// The sheet is a template argument, not a parameter, so that each instance has the signature
// void(Ui&) and fits the table's function pointer.
template <Sheet sheet>
void plain(Ui& ui) {
  ui.openSheet(sheet);
}
// Like the two helpers below, it fixes the further arguments of the opening call, which a plain
// function pointer in the table could not carry.
void joinRide(Ui& ui) {
  pvw::openJoinDialog(ui, Sheet::JoinRide);
}
void scheduleRide(Ui& ui) {
  pvw::openScheduleRide(ui, pvw::RideAudience::Chosen);
}
void report(Ui& ui) {
  pvw::openSampleReport(ui, {"post", "p-1", "Announcement by Tavi", "Tavi"}, pvw::ReportStage::ReportForm, 1);
}
void accountPage(Ui& ui) {
  pvw::openAccountPage(ui);
}

// Most of these pressed whatever was drawn next: "Cancel", "Paste", or "Open to everyone" of a private group.
TEST(typing, enterPressesTheButtonThatTheTextIsFor) {
  const struct {
    const char* name;
    // A plain function pointer: a row can name a free function or a template instance, but a
    // lambda with captures would not convert.
    void (*open)(Ui& ui);
    int tabs;  // to the field
    const char* typed;
    Action asked;  // None: the text holds as it is, or something is still to be chosen
  } rows[] = {
      {"the code of a friend's ride", joinRide, 0, "samp-le23", Action::Room},
      {"half a code", joinRide, 0, "samp", Action::None},
      {"an invitation", pvw::openJoinByInvitation, 0, "https://groups.example/i/0123456789",
       Action::AcceptInvitation},
      {"half an invitation", pvw::openJoinByInvitation, 0, "https://", Action::None},
      {"feedback", pvw::openGroupFeedback, 0, "Slower on Sundays", Action::GroupFeedback},
      {"a report's note", report, 7, "Twice today", Action::Report},
      {"what a group is for", pvw::openNewGroup, 1, "For us alone", Action::None},
      {"a ride's title", scheduleRide, 2, "Sunday loop", Action::None},
      {"a ride code", plain<Sheet::RideCode>, 0, "K7Q X3M", Action::RideCode},
      {"a problem", plain<Sheet::ReportProblem>, 0, "The hills feel flat", Action::ReportProblem},
      {"a livestream's server", plain<Sheet::Livestream>, 1, "rtmp://live.example/app", Action::Stream},
      {"the password of an account's end", plain<Sheet::DeleteAccount>, 0, "secret", Action::DeleteAccount},
      {"a new tour's title", plain<Sheet::NewTour>, 0, "Three hills", Action::None},
      {"a new tour's description", plain<Sheet::NewTour>, 1, "In June", Action::None},
  };
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    Ui& ui = program.app->ui;
    // A row that expects None leaves its sheet open. Without closing it and drawing once, the next
    // form would be opened on top of the old one.
    ui.closeSheets();
    program.turn();
    row.open(ui);
    program.turns(3);
    // Noted before any key is pressed, since the check below compares against it: where Enter asks
    // for nothing, the same sheet must still be on top.
    const Sheet sheet = ui.topSheet();
    for (int i = 0; i < row.tabs; ++i) program.key(platform::keyTab);
    // Without a field being edited the typed text would go nowhere and the rows that expect None
    // would pass for the wrong reason. A failure here ends the whole test, not just this row; the
    // trace names the row.
    ASSERT_TRUE(ui.editTarget()) << program.canvas->texts();
    program.type(row.typed);
    const std::vector<pvw::UiAction> asked = pressEnter(program);
    // An empty list counts as None. "samp" gives no action and so matches its row, while
    // "samp-le23" must give Room as the first action. Further actions in the list are not looked
    // at.
    EXPECT_EQ(asked.empty() ? Action::None : asked.front().kind, row.asked);
    if (row.asked == Action::None) {
      EXPECT_EQ(ui.topSheet(), sheet);
    }
  }
  program.app->ui.closeSheets();
  program.turn();
}

TEST(typing, aFormIsGoneThroughWithEnter) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  program.app->ui.openSheet(Sheet::SignIn);
  program.turns(3);
  program.type("ada@example.org");
  // Enter in the address field asks for nothing and moves on to the password. No Tab is pressed
  // before "secret" is typed, so the joined text below would be wrong if the focus had stayed.
  EXPECT_TRUE(pressEnter(program).empty());
  program.type("secret");
  const std::vector<pvw::UiAction> asked = pressEnter(program);
  // An assertion that ends the test, because front() on an empty vector is undefined behaviour.
  ASSERT_EQ(asked.size(), 1u);
  // The address travels in text and the password in text2; joining them checks both and their
  // order in one comparison.
  EXPECT_EQ(asked.front().text + " " + asked.front().text2, "ada@example.org secret");
  program.type("!");  // the answer may be a refusal: the field still has the keyboard
  EXPECT_EQ(*program.app->ui.editTarget(), "secret!");
  program.app->ui.closeSheets();

  accountPage(program.app->ui);
  program.turns(3);
  ASSERT_TRUE(program.shows("FTP (W)")) << program.canvas->texts();
  // The label is found by its text and the click lands 20 to the right of its place and 45 below,
  // in the field beneath it. The check above comes first because placeOf gives an optional that is
  // dereferenced here.
  program.click(program.canvas->placeOf("FTP (W)")->x + 20, program.canvas->placeOf("FTP (W)")->y + 45);
  program.type("250");
  const std::vector<pvw::UiAction> saved = pressEnter(program);
  ASSERT_EQ(saved.size(), 1u);
  EXPECT_EQ(saved.front().kind, Action::SaveProfile);
}

// "This invitation is not valid any more."
TEST(typing, ofAPastedMessageTheInvitationCounts) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  pvw::openJoinByInvitation(program.app->ui);
  program.turns(3);
  // There are words on both sides of the link, so neither the start nor the end of the text can be
  // taken as it is: the action must carry the link alone.
  program.type("Ride with us! https://groups.example/i/0123456789 See you, Ada");
  const std::vector<pvw::UiAction> asked = pressEnter(program);
  ASSERT_EQ(asked.size(), 1u);
  EXPECT_EQ(asked.front().text, "https://groups.example/i/0123456789");
  program.app->ui.closeSheets();
}

// It types faster than frames are drawn: the password stood in the open, behind the address.
TEST(typing, aPasswordManagerFillsTheForm) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  program.app->ui.openSheet(Sheet::SignIn);
  program.turns(3);
  // Puts the characters and then one key into the window without a turn in between. After both
  // calls the address, Tab, the password and Enter are all waiting before the next frame is drawn.
  const auto happen = [&](std::string_view text, int key) {
    // Each byte becomes one UTF-16 unit, which holds for ASCII text only; a character of several
    // UTF-8 bytes would arrive as several wrong ones.
    for (const char unit : text)
      program.window->happen({.kind = ProgramDriver::Kind::Character, .unit = static_cast<char16_t>(unit)});
    program.window->happen({.kind = ProgramDriver::Kind::KeyDown, .key = key});
  };
  happen("ada@example.org", platform::keyTab);
  happen("secret", platform::keyEnter);
  std::vector<pvw::UiAction> asked;
  // The waiting input may take more than one frame, so up to five turns are allowed. The loop
  // stops at the first turn that asks for something, and the test fails below if none did.
  for (int i = 0; i < 5 && asked.empty(); ++i) {
    program.turn();
    asked = std::exchange(program.app->ui.actions, {});
  }
  ASSERT_EQ(asked.size(), 1u);
  EXPECT_EQ(asked.front().text + " " + asked.front().text2, "ada@example.org secret");
}

TEST(typing, whatFollowsAClickGoesIntoTheFieldThatWasClicked) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  program.app->ui.openSheet(Sheet::SignIn);
  program.turns(3);
  const auto place = program.canvas->placeOf("PASSWORD");
  ASSERT_TRUE(place) << program.canvas->texts();
  // Press, release and both letters are queued with no turn between them, so the click has not yet
  // moved the focus in a drawn frame when the letters arrive.
  for (const auto kind : {ProgramDriver::Kind::ButtonDown, ProgramDriver::Kind::ButtonUp})
    program.window->happen({.kind = kind, .x = place->x + 20, .y = place->y + 45});
  for (const char16_t unit : {u'a', u'b'})  // while one frame takes long
    program.window->happen({.kind = ProgramDriver::Kind::Character, .unit = unit});
  program.turns(2);
  // The bar separates address from password: "|ab" means that the letters reached the clicked
  // field, while "ab|" would mean that they went to the address.
  const auto& forms = program.app->ui.impl->state<pvw::AccountForms>();
  EXPECT_EQ(forms.email + "|" + forms.password, "|ab");
}

// With slow pictures the focus went on after the key was let go.
TEST(typing, aHeldTabStopsWithItsKey) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  program.app->ui.openSheet(Sheet::SignIn);
  program.turns(3);
  // One real press and three repetitions arrive before a single frame is drawn, as when a slow
  // picture lets them pile up.
  for (const bool repeat : {false, true, true, true})
    program.window->happen({.kind = ProgramDriver::Kind::KeyDown, .key = platform::keyTab, .repeat = repeat});
  program.turn();
  // The focus after the first turn is the reference. Four more turns without input must not move
  // it, so no repetition may be left over for later frames.
  const int focus = program.app->ui.impl->focusId;
  program.turns(4);
  EXPECT_EQ(program.app->ui.impl->focusId, focus);
}

// Each repetition cost a picture: with slow ones the password came seconds later.
TEST(typing, whatFollowsAHeldEnterIsTypedAtOnce) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  program.app->ui.openSheet(Sheet::SignIn);
  program.turns(3);
  // Only the first event is a real press; the other 29 are repetitions. The press leads from the
  // address to the password, and the repetitions must neither move the focus further nor hold up
  // the letters that follow.
  for (int i = 0; i < 30; ++i)
    program.window->happen(
        {.kind = ProgramDriver::Kind::KeyDown, .key = platform::keyEnter, .repeat = i > 0});
  program.type("ab");
  EXPECT_EQ(program.app->ui.impl->state<pvw::AccountForms>().password, "ab");
}

// A button that the pointer touched had the keyboard: what was typed after a refusal went nowhere.
TEST(typing, aRefusalLeavesTheKeyboardInTheField) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  joinRide(program.app->ui);
  program.turns(3);
  program.type("samp-le23");
  program.click("Join");
  EXPECT_TRUE(program.sees("Pelvantir is offline (--offline): riding together needs the network."))
      << program.canvas->texts();
  const platform::Rect cancel = *program.canvas->placeOf("Cancel");
  // The pointer only moves onto "Cancel" and does not click. That must not take the keyboard from
  // the code field.
  program.window->happen({.kind = ProgramDriver::Kind::PointerMove, .x = cancel.x, .y = cancel.y});
  program.turn();
  // Backspace turns "samp-le23" into "samp-le2" and the 4 makes it "samp-le24". Both keys have to
  // reach the field for the last check to hold.
  program.key(platform::keyBackspace);
  program.type("4");
  ASSERT_TRUE(program.app->ui.editTarget());
  EXPECT_EQ(*program.app->ui.editTarget(), "samp-le24");
}

// Where there is no button the typing ends, and Backspace must not throw the form away.
TEST(typing, enterEndsTheTyping) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  pvw::openNewGroup(program.app->ui);
  program.turns(3);
  program.type("Hill club");
  // The first Enter goes from the name to the description; the second, after the last field,
  // leaves no field being edited.
  program.key(platform::keyEnter);
  program.type("For us alone");
  program.key(platform::keyEnter);
  EXPECT_FALSE(program.app->ui.editTarget());
  // The switch is still off, so the second Enter did not press the control that comes after the
  // description.
  EXPECT_TRUE(program.beside("Open to everyone", "Off")) << program.canvas->texts();
  // With no field being edited, Backspace has no text to shorten, and it must not close the sheet
  // either.
  program.key(platform::keyBackspace);
  EXPECT_EQ(program.app->ui.topSheet(), Sheet::NewGroup);
  // Enter once more takes up the description again with its text kept: the "!" is added at the end
  // and gives "For us alone!".
  program.key(platform::keyEnter);
  program.type("!");
  EXPECT_TRUE(program.shows("For us alone!")) << program.canvas->texts();
}

// "Copy the code" gives a sentence, and the first 40 bytes of it are no code.
TEST(typing, aPastedMessageGivesItsCode) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  joinRide(program.app->ui);
  program.turns(3);
  // The clipboard is a static member and keeps its text from one test to the next, so each test
  // that pastes sets it first. "Alto-Peak" also has four letters on each side of a hyphen, as the
  // code has, so the shape alone does not tell which one is meant.
  ProgramDriver::clipboard =
      "Ride with me on Pelvantir: Alto-Peak. In the app: Groups → Join with a code → SAMP-LE23";
  // The third argument holds Ctrl, which makes this the paste key.
  program.key('V', false, true);
  const std::vector<pvw::UiAction> asked = pressEnter(program);
  ASSERT_EQ(asked.size(), 1u) << program.canvas->texts();
  EXPECT_EQ(asked.front().text2, "SAMP-LE23");
}

// The field took the message's first line: "There is no ride code … here".
TEST(typing, theLinkMayStandAnywhereInAPastedMessage) {
  const support::TemporaryHome home;
  ProgramDriver program;
  const Member member(program);
  program.app->ui.openSheet(Sheet::RideCode);
  program.turns(3);
  ProgramDriver::clipboard = "Look at this climb!\nhttps://pelvantir.example/go?code=K7QX3M";
  program.key('V', false, true);
  const std::vector<pvw::UiAction> asked = pressEnter(program);
  ASSERT_EQ(asked.size(), 1u) << program.canvas->texts();
  // Only the end is compared: the text may still carry the words before the link, as long as the
  // whole link on the second line has come along.
  EXPECT_TRUE(asked.front().text.ends_with("https://pelvantir.example/go?code=K7QX3M")) << asked.front().text;
}

// Nothing happened at all.
TEST(typing, withoutAServerEachButtonSaysWhyItCant) {
  const support::TemporaryHome home;
  for (const char* button :
       {"Create a group", "I have an invitation", "Join with a code", "Schedule a ride", "Race"}) {
    ProgramDriver program;  // each anew: notices wait for one another
    // No Member is made here, so nobody is signed in; the sample fills the groups page alone, to
    // have its buttons drawn.
    pvw::fillSampleSocial(program.app->socialScreens, "events");
    program.app->ui.showPage(pvw::Page::Groups);
    program.turns(3);
    program.click(button);
    EXPECT_TRUE(program.sees(
        "This build of Pelvantir has no accounts: groups, races and rides with friends need one."))
        << button << program.canvas->texts();
  }
}

// Seven rows, in the order in which they were found: in a class nobody had a trainer.
TEST(typing, theLastOfManySensorsCanBeChosen) {
  const support::TemporaryHome home;
  std::string devices;
  // Makes eight heart straps with ids ending in 101 to 108. Each piece ends in a comma, so the
  // list is valid JSON only because the trainer is added after them.
  for (char number = '1'; number <= '8'; ++number)
    devices += std::string(R"({"id":"C0DE0000010)") + number + R"(","name":"Strap )" + number +
               R"(","services":["heart"],"bpm":120},)";
  ASSERT_TRUE(
      pv::writeFile(home.file("room.json"),
                    R"({"devices":[)" + devices +
                        R"({"id":"C0DE00000201","name":"Last trainer","services":["ftms"],"watts":200}]})"));
  // Set before the program is made, so that the variable is there whenever the sensor service
  // reads it.
  setenv("PELVANTIR_RADIO", home.file("room.json").c_str(), 1);
  ProgramDriver program;
  program.app->ui.openSheet(Sheet::Sensors);
  program.click("Search again");
  // The result is kept rather than asserted at once, so that the variable is unset before a
  // failure can leave the test and pass the file on to later ones. Nine devices are eight straps
  // and the trainer.
  const bool found = program.until([&] { return program.app->services.sensors.devices().size() == 9; });
  unsetenv("PELVANTIR_RADIO");  // not before: the service reads it on its own thread
  ASSERT_TRUE(found);
  program.turns(2);
  // Shows that the trainer really starts outside the seven visible rows; otherwise the scrolling
  // below would prove nothing.
  EXPECT_FALSE(program.shows("Last trainer  ·  trainer")) << "a window holds seven rows";
  // Goes down until the row appears, at most 12 times, which is more than the nine devices need.
  // The limit keeps a list that does not scroll from looping for ever.
  for (int i = 0; i < 12 && !program.shows("Last trainer  ·  trainer"); ++i) {
    program.key(platform::keyDown);
    program.turns(15);  // the list follows
  }
  program.click("Last trainer  ·  trainer");
  EXPECT_TRUE(program.beside("Last trainer  ·  trainer", "Power + resistance")) << program.canvas->texts();
}

}  // namespace
