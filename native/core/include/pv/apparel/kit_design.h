#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pv/apparel/json_value.h"

namespace pv::apparel {

// How a rider is dressed: plain values that know regions, slots and patterns by name only. What a name means
// is the garment manifest's to say; a name that it doesn't have stays and has no effect. Colours are
// 0xRRGGBB. The extra members are what a later version wrote, kept so that a design read and written loses
// nothing.

struct KitPattern {
  std::string kind = "solid";                  // pattern_kinds.h
  std::vector<std::string> on = {}, off = {};  // regions that it covers; those it leaves out even so
  std::vector<std::uint32_t> colours = {};
  std::map<std::string, std::int32_t> params = {};
  JsonValue::Object extra = {};

  bool operator==(const KitPattern&) const = default;
};

// A text printed on a garment.
struct KitMark {
  std::string kind = "text";
  std::string slot = "chest";
  std::string text = {};
  std::uint32_t colour = 0xFFFFFF;
  std::int32_t height = 55;   // of the letters, thousandths of the torso's height
  std::int32_t x = 0, y = 0;  // to the side and up, thousandths of the slot's room
  JsonValue::Object extra = {};

  bool operator==(const KitMark&) const = default;
};

struct KitDesign {
  std::int32_t version = 1;
  std::string name = {};
  std::map<std::string, std::uint32_t> colours = {};  // by region, such as "jersey.body"
  std::optional<KitPattern> pattern = {};
  std::vector<KitMark> marks = {};
  std::map<std::string, std::string> variants = {};  // such as "sleeves": "long"
  JsonValue::Object extra = {};

  bool operator==(const KitDesign&) const = default;
};

// The design's own colour for a region; −1: none.
std::int32_t designColour(const KitDesign& design, const std::string& region);

// --- the compact text, in which designs are stored, sent and shared ---

enum class WithName { no, yes };
JsonValue encodeKitDesign(const KitDesign& design, WithName withName);
std::optional<KitDesign> decodeKitDesign(const JsonValue& value);
std::string kitDesignText(const KitDesign& design);  // with its name
std::optional<KitDesign> parseKitDesign(std::string_view text);

// Sixteen characters, the same for two designs that look the same. Names textures.
std::string kitKey(const KitDesign& design);

std::string hexColour(std::uint32_t colour);                         // "1A2B3C"
std::optional<std::uint32_t> parseHexColour(std::string_view text);  // six digits, with or without "#"

// --- designs that ship with the program ---

struct KitPreset {
  std::string id;  // a store refers to it as "preset:" and this
  KitDesign design;
};
const std::vector<KitPreset>& kitPresets();  // never empty
const KitDesign& coachKitDesign();
const KitDesign* findKitPreset(std::string_view id);  // "coach" too; null: none

// The jersey of a tour's classification ("gc", "points", "kom", else the most combative's) over the rider's
// own shorts, helmet and shoes.
KitDesign tourJersey(std::string_view classification, const KitDesign* base);

// --- five colours, for what knows riders by them only: jersey, bibs, helmet, bike, shoes; −1: none ---

std::vector<std::int32_t> legacyColours(const KitDesign& design);
KitDesign designFromLegacyColours(std::span<const std::int32_t> colours, std::string name);

}  // namespace pv::apparel
