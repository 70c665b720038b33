#pragma once
#include <cstdint>

// The numbers of the messages between host and stick.
namespace pv::ant::id {

inline constexpr std::uint8_t channelResponse = 0x40;
inline constexpr std::uint8_t assignChannel = 0x42, channelPeriod = 0x43, searchTimeout = 0x44,
                              channelFrequency = 0x45, setNetworkKey = 0x46, resetSystem = 0x4A,
                              openChannel = 0x4B, closeChannel = 0x4C, requestMessage = 0x4D,
                              broadcastData = 0x4E, acknowledgedData = 0x4F, burstData = 0x50,
                              channelId = 0x51, lowPrioritySearch = 0x63, libConfig = 0x6E, startup = 0x6F,
                              serialError = 0xAE;

}  // namespace pv::ant::id
