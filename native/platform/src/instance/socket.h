#pragma once
#include <string>

// The socket of the user's running program, and the one message that is spoken over it.
namespace platform::instance {

inline constexpr char tag[4] = {'P', 'V', 'L', 'K'};
inline constexpr std::size_t mostText = 4095;

// Closes itself.
class Descriptor {
 public:
  explicit Descriptor(int number = -1) : number_(number) {}
  Descriptor(Descriptor&& other) noexcept : number_(other.number_) { other.number_ = -1; }
  Descriptor& operator=(Descriptor&& other) noexcept;
  ~Descriptor();
  int get() const { return number_; }
  explicit operator bool() const { return number_ >= 0; }

 private:
  int number_;
};

std::string lockPath(const std::string& name);
std::string socketPath(const std::string& name);

Descriptor listenAt(const std::string& path);
Descriptor connectTo(const std::string& path);
bool peerIsThisUser(const Descriptor& connection);
void limitWaiting(const Descriptor& connection, int ms);

}  // namespace platform::instance
