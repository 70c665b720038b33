#pragma once
#include <string>

// Tiles of laid stone, written into a folder.
void makeMasonry(const std::string& folder);
void makeDressedStone(const std::string& folder);
void makeTimber(const std::string& folder);
void makeSetts(const std::string& folder);
