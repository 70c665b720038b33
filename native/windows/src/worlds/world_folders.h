#pragma once
#include <string>

namespace pvw {

struct Options;

std::string cacheRoot(const Options& options);    // what was downloaded or can be made again
std::string contentFolder();                      // worlds and pictures that came with the program
std::string looksFolder(const Options& options);  // what ships about worlds: catalogues and looks

}  // namespace pvw
