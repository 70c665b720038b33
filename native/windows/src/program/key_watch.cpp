/*
 * Remembers a typing key together with the length of the focused field, then compares when the key
 * is settled. watchKey feeds in keys and characters; a key is settled by the next key or by
 * reportDroppedKeys, which also moves the records to the key test and the log. A key passes when
 * its character came and the field changed.
 */
#include "program/key_watch.h"

#include <utility>

#include "platform/keyboard.h"
#include "platform/keys.h"
#include "platform/window.h"
#include "program/app.h"
#include "ui/text_edit.h"
#include "ui/ui_impl.h"

namespace pvw {
namespace {

// The upper bits of a key message as the backend knows them. Of the keys that type, only the keypad's "/"
// counts as an extended one.
int flagsOf(const platform::WindowEvent& key) {
  constexpr int extended = 1, withAlt = 32, wasDown = 64;
  return (key.key == platform::keyPadDivide ? extended : 0) | (key.alt ? withAlt : 0) |
         (key.repeat ? wasDown : 0);
}

bool typesAlone(int key) {
  if (key >= platform::keyPad0 && key <= platform::keyPadDivide) return true;
  const platform::TypedCharacter typed = platform::characterOf(key, false);
  // Enter or Tab lie below the space, and a dead key waits for a second one, so neither is
  // expected to type.
  return typed.character >= ' ' && !typed.dead;
}

KeyWatch::Field focusedField(const Ui& ui) {
  KeyWatch::Field field;
  field.text = ui.editTarget(&field.secret);
  // Returns before the copy below, so a secret's text is not duplicated.
  if (!field.text || field.secret) return field;
  const TextFieldOptions& limits = ui.impl->editOptions;
  std::string longer = *field.text;
  // Tries one more character at the end of a copy; if the length stays the same, the limits refuse
  // it.
  TextEdit edit{longer, longer.size(), longer.size()};
  edit.insert("x", static_cast<std::size_t>(limits.limit), static_cast<std::size_t>(limits.characters));
  field.full = longer.size() == field.text->size();
  return field;
}

}  // namespace

void KeyWatch::keyDown(const platform::WindowEvent& key, const Field& field, bool printable) {
  // Must come first, because the lines below overwrite what is remembered of the previous key.
  settle(field.text);
  if (!field.text || field.secret || key.control || key.alt || !printable) return;
  pending_ = true;
  characterSeen_ = false;
  key_ = key.key;
  scanCode_ = key.scanCode;
  flags_ = flagsOf(key);
  field_ = field;
  lengthBefore_ = field.text->size();
}

void KeyWatch::settle(const std::string* field) {
  constexpr int mostDescribed = 5;
  if (!std::exchange(pending_, false)) return;
  // Pointers are compared before anything is read, and field_.text is not dereferenced, as that
  // field may be gone. With 4 characters before, 5 now means typed; 4 is a drop unless the field
  // was full.
  if (characterSeen_ && (field != field_.text || !field || field->size() != lengthBefore_ || field_.full))
    return;
  // Counting goes on after the descriptions stop: seven drops give a count of 7 and five records.
  ++dropped_;
  if (described_ == mostDescribed) return;
  ++described_;
  pv::Json record = pv::Json::object().set("vk", key_).set("scan", scanCode_).set("flags", flags_);
  records_.push_back(record.set("reason", characterSeen_ ? "not-inserted" : "no-char"));
}

std::vector<pv::Json> KeyWatch::takeRecords() {
  return std::exchange(records_, {});
}

void watchKey(App& app, const platform::WindowEvent& event) {
  if (!app.run.uiOn) return;
  if (event.kind == platform::WindowEvent::Kind::Character) return app.keyWatch.character();
  app.keyWatch.keyDown(event, focusedField(app.ui), typesAlone(event.key));
}

void reportDroppedKeys(App& app) {
  if (!app.run.uiOn) return;
  app.keyWatch.settle(app.ui.editTarget());
  for (const pv::Json& record : app.keyWatch.takeRecords()) {
    if (!app.options.keyTestPath.empty()) app.keyTest.noteDropped(record);
    app.log.event("key-dropped", record);
  }
}

}  // namespace pvw
