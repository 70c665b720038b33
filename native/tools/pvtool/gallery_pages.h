#pragma once
#include "ui/registry.h"

// Pages that show the interface's widgets, for people who look and for people who click.

enum class GallerySection { Buttons, Forms, Lists, Question, Dialog, Routes };
inline constexpr int gallerySections = 6;

// What the gallery remembers: impl.state<Gallery>().
struct Gallery {
  GallerySection section = GallerySection::Buttons;
  bool still = false;  // for a picture: each widget stands in a state of its own
};

const pvw::Registry& galleryScreens();
void showSection(pvw::Ui& ui, GallerySection section);
