#include "pv/rtmp/h264.h"

#include <algorithm>
#include <iterator>

#include "pv/rtmp/big_endian.h"

namespace pv::rtmp {
namespace {

enum UnitType { keyPicture = 5, streamParameters = 7, pictureParameters = 8, delimiter = 9 };

void append(Bytes& out, Unit unit) {
  out.insert(out.end(), unit.begin(), unit.end());
}

void sortIn(AccessUnit& result, Unit unit) {
  if (unit.empty()) return;
  const int type = unit[0] & 0x1F;
  if (type == streamParameters) {
    result.sps = unit;
  } else if (type == pictureParameters) {
    result.pps = unit;
  } else if (type != delimiter) {
    result.keyframe = result.keyframe || type == keyPicture;
    result.units.push_back(unit);
  }
}

}  // namespace

AccessUnit splitAccessUnit(std::span<const unsigned char> bytes) {
  AccessUnit result;
  constexpr unsigned char startCode[] = {0, 0, 1};
  auto code = std::search(bytes.begin(), bytes.end(), std::begin(startCode), std::end(startCode));
  while (code != bytes.end()) {
    const auto begin = code + 3;
    code = std::search(begin, bytes.end(), std::begin(startCode), std::end(startCode));
    auto end = code;
    // The zeros belong to the next start code, which may have three of them.
    while (code != bytes.end() && end != begin && end[-1] == 0) --end;
    sortIn(result, Unit(begin, end));
  }
  return result;
}

Bytes avcConfiguration(Unit sps, Unit pps) {
  if (sps.size() < 4) return {};
  Bytes out = {1, sps[1], sps[2], sps[3], 0xFF, 0xE1};  // lengths of four bytes; one set of parameters
  putBigEndian<2>(out, sps.size());
  append(out, sps);
  out.push_back(1);
  putBigEndian<2>(out, pps.size());
  append(out, pps);
  return out;
}

Bytes withLengths(const std::vector<Unit>& units) {
  Bytes out;
  for (Unit unit : units) {
    putBigEndian<4>(out, unit.size());
    append(out, unit);
  }
  return out;
}

Bytes aacConfiguration(int sampleRate, int channels) {
  constexpr int rates[] = {96000, 88200, 64000, 48000, 44100, 32000, 24000,
                           22050, 16000, 12000, 11025, 8000,  7350};
  const auto rate = std::find(std::begin(rates), std::end(rates), sampleRate);
  if (rate == std::end(rates)) return {};
  constexpr int lowComplexity = 2;
  Bytes out;
  putBigEndian<2>(out, lowComplexity << 11 | (rate - rates) << 7 | channels << 3);
  return out;
}

}  // namespace pv::rtmp
