#include <SDL.h>

#include "platform/clipboard.h"

namespace platform {

std::string clipboardText() {
  if (!SDL_WasInit(SDL_INIT_VIDEO)) return "";
  char* text = SDL_GetClipboardText();
  std::string result = text ? text : "";
  SDL_free(text);
  return result;
}

void setClipboardText(const std::string& text) {
  if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetClipboardText(text.c_str());
}

}  // namespace platform
