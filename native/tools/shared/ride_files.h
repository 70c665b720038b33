#pragma once
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/file.h"

// Ride files and archives as other programs write them, made up: for tests and for trying the import by hand.
namespace tools {

struct MadeRide {
  double startS = 0;  // since 1970
  int seconds = 0;
  bool power = true, heartRate = true;
  int restS = 0, behindS = 0;  // a rest, and how many of the seconds were ridden behind it
};
pv::Bytes fitRide(const MadeRide& ride);
std::string gpxRide(const MadeRide& ride, std::string_view type);
std::string tcxRide(const MadeRide& ride, std::string_view sport);

// FIT messages that the program itself never writes.
class FitMessages {
 public:
  struct Field {
    std::uint8_t number, size;
  };
  enum class ByteOrder : unsigned char { Little, Big };

  FitMessages& define(std::uint8_t local, std::uint16_t global, std::vector<Field> fields,
                      ByteOrder order = ByteOrder::Little);
  FitMessages& data(std::uint8_t local, std::initializer_list<std::uint32_t> values);
  // With five bits of the time in its header. local is 0 to 3.
  FitMessages& timedData(std::uint8_t local, std::uint8_t time, std::initializer_list<std::uint32_t> values);
  pv::Bytes file() const;

 private:
  struct Definition {
    std::vector<Field> fields;
    ByteOrder order = ByteOrder::Little;
  };
  void appendNumber(std::uint32_t value, int size, ByteOrder order);
  FitMessages& message(std::uint8_t header, std::uint8_t local, std::initializer_list<std::uint32_t> values);

  Definition definitions_[16];
  pv::Bytes bytes_;
};

pv::Bytes gzipped(const pv::Bytes& data);
pv::Bytes bytesOf(std::string_view text);

enum class Packing { Stored, Deflated };
struct ArchiveFile {
  std::string name;
  pv::Bytes data;
  Packing packing = Packing::Deflated;
};
enum class ZipFormat { Classic, Zip64 };
pv::Bytes zipArchive(const std::vector<ArchiveFile>& files, ZipFormat format = ZipFormat::Classic);

// The export of an account with a bit of everything: rides in each format, one twice, a run, one too short,
// one cut off, an archive inside, and one entered by hand.
pv::Bytes exampleExport();

}  // namespace tools
