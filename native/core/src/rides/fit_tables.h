#pragma once
#include <cstdint>
#include <span>

// The messages that a saved ride consists of, in the order of their local numbers. Field numbers, types and
// units are those of the FIT profile.
namespace pv::fit {

enum class BaseType : std::uint8_t { enumeration, uint8, sint16, uint16, sint32, uint32, uint32z };

struct FieldDef {
  std::uint8_t number;
  BaseType type;
};

struct MessageDef {
  std::uint8_t local;
  std::uint16_t global;
  std::span<const FieldDef> fields;
};

inline constexpr FieldDef fileIdFields[] = {
    {0, BaseType::enumeration},  // type
    {1, BaseType::uint16},       // manufacturer
    {2, BaseType::uint16},       // product
    {3, BaseType::uint32z},      // serial number
    {4, BaseType::uint32},       // time created
};
inline constexpr FieldDef recordFields[] = {
    {253, BaseType::uint32},  // timestamp
    {0, BaseType::sint32},    // latitude, semicircles
    {1, BaseType::sint32},    // longitude
    {5, BaseType::uint32},    // distance, cm
    {2, BaseType::uint16},    // altitude, fifths of a metre above -500 m
    {6, BaseType::uint16},    // speed, mm/s
    {7, BaseType::uint16},    // power, W
    {3, BaseType::uint8},     // heart rate
    {4, BaseType::uint8},     // cadence
    {9, BaseType::sint16},    // grade, hundredths of a percent
};
inline constexpr FieldDef lapFields[] = {
    {254, BaseType::uint16},  // index
    {253, BaseType::uint32},  // timestamp
    {2, BaseType::uint32},    // start time
    {7, BaseType::uint32},    // elapsed, ms
    {8, BaseType::uint32},    // without pauses, ms
    {9, BaseType::uint32},    // distance, cm
    {19, BaseType::uint16},   // average power
    {20, BaseType::uint16},   // maximum power
    {15, BaseType::uint8},    // average heart rate
    {16, BaseType::uint8},    // maximum heart rate
    {17, BaseType::uint8},    // average cadence
    {21, BaseType::uint16},   // ascent, m
    {13, BaseType::uint16},   // average speed, mm/s
    {14, BaseType::uint16},   // maximum speed
};
inline constexpr FieldDef sessionFields[] = {
    {254, BaseType::uint16},     // index
    {253, BaseType::uint32},     // timestamp
    {2, BaseType::uint32},       // start time
    {7, BaseType::uint32},       // elapsed, ms
    {8, BaseType::uint32},       // without pauses, ms
    {9, BaseType::uint32},       // distance, cm
    {5, BaseType::enumeration},  // sport
    {6, BaseType::enumeration},  // sub-sport
    {25, BaseType::uint16},      // first lap
    {26, BaseType::uint16},      // laps
    {20, BaseType::uint16},      // average power
    {21, BaseType::uint16},      // maximum power
    {16, BaseType::uint8},       // average heart rate
    {17, BaseType::uint8},       // maximum heart rate
    {18, BaseType::uint8},       // average cadence
    {22, BaseType::uint16},      // ascent, m
    {14, BaseType::uint16},      // average speed, mm/s
    {15, BaseType::uint16},      // maximum speed
};
inline constexpr FieldDef activityFields[] = {
    {253, BaseType::uint32},     // timestamp
    {0, BaseType::uint32},       // without pauses, ms
    {1, BaseType::uint16},       // sessions
    {2, BaseType::enumeration},  // type
    {3, BaseType::enumeration},  // event
    {4, BaseType::enumeration},  // event type
};

inline constexpr MessageDef fileId = {0, 0, fileIdFields};
inline constexpr MessageDef record = {1, 20, recordFields};
inline constexpr MessageDef lap = {2, 19, lapFields};
inline constexpr MessageDef session = {3, 18, sessionFields};
inline constexpr MessageDef activity = {4, 34, activityFields};

}  // namespace pv::fit
