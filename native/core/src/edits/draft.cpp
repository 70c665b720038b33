#include <algorithm>

#include "pv/edits/edit_doc.h"

namespace pv::edits {
namespace {

constexpr std::size_t longestBody = 1'200'000;

std::string fileName(std::string_view worldKey, const char* ending) {
  std::string name = "draft-" + std::string(worldKey);
  std::replace_if(
      name.begin(), name.end(), [](char c) { return c == '/' || c == ':' || c == '\\'; }, '~');
  return name + ending;
}

}  // namespace

std::string draftFileName(std::string_view worldKey) {
  return fileName(worldKey, ".json");
}

std::string draftBaseFileName(std::string_view worldKey) {
  return fileName(worldKey, ".base");
}

std::string saveBody(const EditDoc& document, int baseRevision) {
  std::string text = document.text(EditDoc::History::With);
  if (text.size() > longestBody) text = document.text(EditDoc::History::Without);
  return "{\"base\":" + std::to_string(baseRevision) + ",\"doc\":" + text + "}";
}

DocSource chooseDocSource(const DocChoice& choice) {
  const bool upToDate = choice.practice || choice.draftBase == choice.serverRevision;
  if (choice.draftValid && upToDate) return DocSource::Draft;
  return !choice.practice && choice.serverValid ? DocSource::Server : DocSource::New;
}

std::string saveErrorText(int status, std::string_view code, const std::string& message,
                          const std::string& place) {
  if (status == 0 || code == "offline")
    return "Not saved: no connection. Your changes are kept on " + place + ".";
  return "Not saved: " + (message.empty() ? "the server answered " + std::to_string(status) + "." : message);
}

}  // namespace pv::edits
