#include "rooms/fake_room.h"

#include <array>

#include "pv/base/text.h"

namespace pvw {

void FakeRoom::answer(std::uint64_t connection, std::string text) {
  toClient_(
      [connection, text = std::move(text)](pv::mp::Client& client) { client.onMessage(connection, text); });
}

void FakeRoom::connect(std::uint64_t connection, const std::string&, const pv::mp::HeaderList&) {
  answer(connection,
         R"({"t":"welcome","v":1,"you":1,"room":"fake/test-riders","hz":5,"intervalS":0.2,"lane":0,"now":0,)"
         R"("near":[],"q":0})");
  answer(connection, roster());
}

void FakeRoom::send(std::uint64_t connection, const std::string& text) {
  if (text.starts_with(R"({"t":"s",")")) answer(connection, batch(text));
  if (text == "ping") answer(connection, "pong");
}

std::string FakeRoom::roster() const {
  std::string entries;
  for (int i = 0; i < riders_; i++) {
    entries += pv::formatString(R"(%s{"n":%d,"name":"Test rider %d","synthetic":true,"lane":0,"look":{}})",
                                i == 0 ? "" : ",", i + 2, i + 1);
  }
  return R"({"t":"roster","q":0,"full":[)" + entries + "]}";
}

std::string FakeRoom::batch(const std::string& state) {
  constexpr std::array<float, 12> gaps = {7, 11, 15, 22, 30, 45, 62, 90, 130, 180, 3, 260};
  const pv::Json user = pv::Json::parse(state);
  const double distance = user["d"].asNumber().value_or(0), speed = user["v"].asNumber().value_or(0);
  std::string rows;
  for (int i = 0; i < riders_; i++) {
    const float gap = gaps[static_cast<std::size_t>(i) % gaps.size()] + 9 * static_cast<float>(i / 12);
    const float lane = (i % 4 < 2 ? 0.9f : 1.6f) * (i % 2 == 0 ? -1.0f : 1.0f);
    rows += pv::formatString("%s[%d,%.1f,%.2f,%d,%d,%.1f,0,0]", i == 0 ? "" : ",", i + 2, distance + gap,
                             speed, 180 + 15 * (i % 5), 78 + 3 * (i % 6), lane);
  }
  return R"({"t":"b","q":)" + std::to_string(++batches_) + R"(,"r":[)" + rows + "]}";
}

}  // namespace pvw
