/*
 * Prints what the platform layer reports about its folders, the machine, the locale and the time,
 * one labelled line each. It takes no arguments and returns 0.
 */
#include "platform/system.h"

#include <cstdio>

#include "platform/clock.h"
#include "platform/folders.h"
#include "shared/command.h"

int systemCommand(tools::Arguments&) {
  // Labels are padded to 14 characters so that the values stand in one column.
  const auto line = [](const char* name, const std::string& value) {
    std::printf("%-14s %s\n", name, value.c_str());
  };
  line("program", platform::exeDir());
  line("data", platform::dataRoot());
  line("rider's files", platform::dataFolder());
  line("runtime", platform::runtimeDir());
  line("temporary", platform::tempDir());
  line("system", platform::systemName());
  line("processor",
       platform::processorName() + ", " + std::to_string(platform::logicalProcessors()) + " logical");
  line("memory", std::to_string(platform::availablePhysicalMemoryMB()) + " of " +
                     std::to_string(platform::totalPhysicalMemoryMB()) + " MB available");
  line("locale", platform::localeName() + (platform::usesUsMeasures() ? ", US measures" : ", metric"));
  // The offset is worked out for the present moment, since summer time can change it.
  line("time", platform::utcNowText() + ", " + platform::timeZoneName() + ", " +
                   std::to_string(platform::utcOffsetMinutes(platform::nowMs())) + " minutes from UTC");
  return 0;
}
