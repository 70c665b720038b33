#pragma once
#include <string>

#include "ui/ui_impl.h"

// The pages and sheets of the rider's training log.
namespace pvw {

struct RideDetail;
struct RideLog;
struct RideRow;
struct UiFrame;

// --- the page's tabs ---
void drawCalendarTab(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawFitnessTab(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawRidesTab(Ui& ui, Ui::Impl& impl, UiFrame& frame);

// --- sheets ---
void drawRideDetail(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawRemoveRide(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawImportHistory(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void leaveImportHistory(Ui& ui, Ui::Impl& impl);

// --- the tabs of a ride's sheet; detail is null until the history has opened the ride ---
void rideOverviewTab(Ui::Impl& impl, const RideRow& ride, const RideDetail* detail, const UiRect& area,
                     bool imperial);
void ridePowerTab(Ui::Impl& impl, const RideDetail* detail, const UiRect& area);
void rideHeartRateTab(Ui::Impl& impl, const RideDetail* detail, const UiRect& area);

// --- what they share ---
const RideRow* selectedRide(Ui::Impl& impl, const UiFrame& frame);  // null when it is gone
std::string insteadOfRides(const RideLog& log, const char* whenThereAreSome);
std::string rideSubtitle(const RideRow& ride, bool imperial);
Colour formZoneColour(const std::string& zone);

inline constexpr Colour fitnessColour{0.36f, 0.72f, 0.93f, 1};
inline constexpr Colour fatigueColour{0.69f, 0.53f, 0.96f, 1};
inline constexpr Colour heartRateColour{0.96f, 0.42f, 0.52f, 1};

// A value with its name in small capitals under it; no box. Lengths are units of scale.
void headlineNumber(Ui::Impl& impl, const std::string& value, std::string_view name, float x, float y,
                    Colour colour, float size);

}  // namespace pvw
