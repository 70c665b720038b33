#pragma once
#include "social/screens/social_page.h"

// Races on the pages of the communities, each dialog in the file of its name.
namespace pvw {

void drawEventsPage(PageColumn& column, const SocialState& state);
void drawRacesSection(PageColumn& column, const SocialState& state);  // of the events page

void drawRaceDetail(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawSimulatedRider(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawScheduleRace(Ui& ui, Ui::Impl& impl, UiFrame& frame);

// --- how far a race is ---

// The race's road, if this PC knows it, and how long it is.
std::string raceRoadText(const SocialState& state, const pv::social::Race& race, bool imperial);
// The way to the rider's numbers, where a category is missing: a row with this text. True: return at once.
[[nodiscard]] bool numbersRow(Ui& ui, Ui::Impl& impl, std::string_view text, const UiRect& row);
void postRace(Ui& ui, std::string_view verb, const std::string& race, std::int32_t index = -1);

}  // namespace pvw
