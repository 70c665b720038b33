#pragma once
#include <functional>
#include <string_view>

namespace pvw {

class Ui;
struct UiFrame;

// Leads the rider back to what he was asked to sign in for, or does it.
using AfterSignIn = std::function<void(Ui& ui)>;

// The only way to the sign-in sheet for what needs an account. Goes on at once when the rider is signed in, otherwise
// when he has done so; where nobody can sign in, says so. Who asks from a sheet closes it first, and opens it anew.
void requireSignIn(Ui& ui, const UiFrame& frame, AfterSignIn then);

void goOnAfterSignIn(Ui& ui, const UiFrame& frame);  // once a frame
bool waitsForSignIn(const Ui& ui);                   // something does

// For a text that invites to sign in: what stands there where nobody can.
std::string_view signInText(const UiFrame& frame, std::string_view invitation,
                            std::string_view otherwise = {});

}  // namespace pvw
