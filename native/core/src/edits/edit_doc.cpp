#include "pv/edits/edit_doc.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "json_copy.h"
#include "pv/base/text.h"
#include "pv/tiles/tile_doc.h"

namespace pv::edits {
namespace {

constexpr double metresPerDegree = 111194.9;

bool hasOwnPlace(std::string_view name) {
  return name == "objects" || name == "history" || name == "cursor";
}

Json makeStep(const char* type, const std::string& target, const Json& before, const Json& after) {
  return Json::object().set("type", type).set("target", target).set("before", before).set("after", after);
}

std::string textOf(const Json& step, const char* key) {
  return step[key].asString().value_or("");
}

}  // namespace

std::string EditDoc::now() const {
  const std::int64_t ms = source_.nowMs();
  const std::string seconds = tile::formatIsoTime(static_cast<double>(ms / 1000));
  return formatString("%.*s.%03dZ", static_cast<int>(seconds.size()) - 1, seconds.c_str(),
                      static_cast<int>(ms % 1000));
}

EditDoc::EditDoc(const std::string& worldKey, EditSource source) : source_(source) {
  const std::string time = now();
  members_ = {{"format", format},
              {"worldId", worldKey},
              {"routeKey", {}},
              {"revision", 0},
              {"createdAt", time},
              {"updatedAt", time},
              {"owner", Json::object().set("id", "local").set("name", "local")},
              {"collaborators", Json::array()},
              {"visibility", "private"},
              {"pricing", {}},
              {"license", Json::object().set("code", "all-rights-reserved").set("attribution", "")},
              {"objects", {}},
              {"strokes", Json::array()},
              {"history", {}},
              {"cursor", {}}};
}

std::optional<EditDoc> EditDoc::fromJson(const Json& document, EditSource source) {
  if (document["format"].asString() != format) return {};
  EditDoc doc(source);
  for (const auto& [name, value] : document.members()) {
    doc.members_.emplace_back(name, hasOwnPlace(name) ? Json() : deepCopy(value));
  }
  const Json objects = document["objects"], history = document["history"];
  for (const auto& [id, value] : objects.members()) doc.objects_.emplace_back(id, deepCopy(value));
  for (const Json& step : history.items()) doc.history_.push_back(deepCopy(step));
  const std::int64_t steps = static_cast<std::int64_t>(doc.history_.size());
  doc.cursor_ = static_cast<std::size_t>(
      std::clamp<std::int64_t>(document["cursor"].asInt().value_or(steps), 0, steps));
  if (!std::isfinite(document["revision"].asNumber().value_or(NAN))) doc.setMember("revision", 0);
  if (document["strokes"].type() != Json::Array) doc.setMember("strokes", Json::array());
  for (const char* name : {"objects", "history", "cursor"}) doc.setMember(name, {});
  return doc;
}

std::optional<EditDoc> EditDoc::parse(std::string_view text, EditSource source) {
  return fromJson(Json::parse(text), source);
}

Json EditDoc::toJson(History history) const {
  Json document = Json::object();
  for (const auto& [name, value] : members_) {
    if (name == "objects") {
      Json objects = Json::object();
      for (const auto& [id, object] : objects_) objects.set(id, object);
      document.set(name, objects);
    } else if (!hasOwnPlace(name)) {
      document.set(name, value);
    } else if (history == History::With && name == "history") {
      Json steps = Json::array();
      for (const Json& step : history_) steps.push(step);
      document.set(name, steps);
    } else if (history == History::With) {
      document.set(name, cursor_);
    }
  }
  return document;
}

std::string EditDoc::text(History history) const {
  return exactJsonText(toJson(history));
}

Json* EditDoc::member(std::string_view name) {
  const auto found =
      std::find_if(members_.begin(), members_.end(), [&](const Member& m) { return m.first == name; });
  return found == members_.end() ? nullptr : &found->second;
}

void EditDoc::setMember(std::string_view name, Json value) {
  if (Json* known = member(name)) {
    *known = std::move(value);
  } else {
    members_.emplace_back(name, std::move(value));
  }
}

// --- objects ---

const Json* EditDoc::objectAt(std::string_view id) const {
  const auto found =
      std::find_if(objects_.begin(), objects_.end(), [&](const Member& m) { return m.first == id; });
  return found == objects_.end() ? nullptr : &found->second;
}

std::optional<PlacedObject> EditDoc::find(std::string_view id) const {
  const Json* value = objectAt(id);
  return value ? readPlacedObject(*value) : std::nullopt;
}

std::vector<EditPlacement> EditDoc::objects() const {
  std::vector<EditPlacement> placements;
  for (const auto& [id, value] : objects_) {
    if (const auto object = readPlacedObject(value)) placements.push_back({id, *object});
  }
  return placements;
}

std::string EditDoc::add(const PlacedObject& object, std::string id) {
  if (id.empty()) id = makeId("o", source_.random);
  put(id, writePlacedObject(object, {}));
  return id;
}

bool EditDoc::remove(const std::string& id) {
  if (!objectAt(id)) return false;
  put(id, {});
  return true;
}

bool EditDoc::update(const std::string& id, const PlacedObject& object, Step how) {
  const Json* value = objectAt(id);
  if (!value) return false;
  const Json before = *value, after = writePlacedObject(object, before);
  const Json last = cursor_ > 0 ? history_[cursor_ - 1] : Json();
  const bool continues = how == Step::Continued && textOf(last, "type") == "object.update" &&
                         textOf(last, "target") == id && last["coalesce"].asBool().value_or(false);
  if (!continues) {
    commit(makeStep("object.update", id, before, after).set("coalesce", how == Step::Continued));
    return true;
  }
  Json step = deepCopy(last);
  history_[cursor_ - 1] = step.set("after", after).set("t", source_.nowMs());
  setObject(id, after);
  finish(step);
  return true;
}

void EditDoc::endStep() {
  if (cursor_ == 0 || !history_[cursor_ - 1]["coalesce"].asBool().value_or(false)) return;
  history_[cursor_ - 1] = deepCopy(history_[cursor_ - 1]).set("coalesce", false);
}

std::string EditDoc::duplicate(const std::string& id, double eastM) {
  std::optional<PlacedObject> object = find(id);
  if (!object) return "";
  object->lon += eastM / (std::cos(object->lat * std::numbers::pi / 180) * metresPerDegree);
  Json value = writePlacedObject(*object, {});
  if (const Json meta = (*objectAt(id))["meta"]) value.set("meta", deepCopy(meta));
  const std::string copy = makeId("o", source_.random);
  put(copy, value);
  return copy;
}

// --- steps ---

void EditDoc::commit(Json step) {
  history_.resize(cursor_);  // what was undone is gone
  step.set("id", makeId("op", source_.random)).set("t", source_.nowMs());
  apply(step, Direction::Forward);
  history_.push_back(step);
  cursor_ = history_.size();
  finish(step);
}

void EditDoc::put(const std::string& id, const Json& value) {
  const Json* known = objectAt(id);
  const Json before = known ? *known : Json();
  commit(makeStep(!known ? "object.add" : value ? "object.update" : "object.remove", id, before, value));
}

bool EditDoc::undo() {
  if (!canUndo()) return false;
  const Json step = history_[--cursor_];
  apply(step, Direction::Back);
  finish(step);
  return true;
}

bool EditDoc::redo() {
  if (!canRedo()) return false;
  const Json step = history_[cursor_++];
  apply(step, Direction::Forward);
  finish(step);
  return true;
}

void EditDoc::finish(const Json& step) {
  const double revision = std::trunc(member("revision")->asNumber().value_or(0));
  setMember("revision", revision + 1);
  setMember("updatedAt", now());
  const auto target = step["target"].asString();
  if (onChange) onChange(target ? std::vector<std::string>{*target} : std::vector<std::string>{});
}

void EditDoc::apply(const Json& step, Direction direction) {
  const Json value = deepCopy(step[direction == Direction::Forward ? "after" : "before"]);
  const std::string type = textOf(step, "type"), target = textOf(step, "target");
  if (type == "object.add" || type == "object.update" || type == "object.remove") {
    setObject(target, value);
  } else if (type == "stroke.add" || type == "stroke.remove") {
    applyStroke(target, value);
  } else if (type == "meta.update") {
    for (const auto& [name, changed] : value.members()) {
      if (!hasOwnPlace(name)) setMember(name, changed);
    }
  }
}

void EditDoc::applyStroke(const std::string& id, const Json& value) {
  Json strokes = Json::array();
  bool found = false;
  const Json before = *member("strokes");
  for (const Json& stroke : before.items()) {
    const bool isIt = !found && stroke["id"].asString() == id;
    found |= isIt;
    if (!isIt) strokes.push(stroke);
    if (isIt && value.type() == Json::Object) strokes.push(value);
  }
  if (!found && value.type() == Json::Object) strokes.push(value);
  setMember("strokes", strokes);
}

void EditDoc::setObject(const std::string& id, const Json& value) {
  const auto found =
      std::find_if(objects_.begin(), objects_.end(), [&](const Member& m) { return m.first == id; });
  if (value.type() != Json::Object) {
    if (found != objects_.end()) objects_.erase(found);
  } else if (found == objects_.end()) {
    objects_.emplace_back(id, value);
  } else {
    found->second = value;
  }
}

}  // namespace pv::edits
