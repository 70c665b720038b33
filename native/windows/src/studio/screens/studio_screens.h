#pragma once
#include <string_view>

#include "social/screens/social_page.h"
#include "studio/studio_ui.h"

// The Studio: what riders build. Each function draws one page or sheet of the family in studio_screens.cpp.
namespace pvw {

void drawStudioHome(PageColumn& column, const SocialState& community);
void drawLandPage(Ui& ui, Ui::Impl& impl, UiFrame& frame);

void drawNewWorld(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawNewLand(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawDeleteLand(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawBuildWorld(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawCreations(Ui& ui, Ui::Impl& impl, UiFrame& frame);

// --- the ways to these sheets ---

void openNewLand(Ui& ui);
void openDeleteLand(Ui& ui, TileUi::Doomed doomed);
void openBuildWorld(Ui& ui, std::string_view roadId, std::string_view roadName);
void openCreations(Ui& ui);

}  // namespace pvw
