#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

// Newer releases of the program. Nothing of a release is unpacked before its signature was checked.
//
// An installed copy is a folder with
//   install.json     {"key": "…"}: the public half (Ed25519, hexadecimal) of the key that signs releases
//   versions/0.1.2/  one release each
//   current          a link to the release that starts
// and a feed is a folder on a web server with
//   releases.json      {"version", "file", "bytes", "sha256"} of the newest release
//   releases.json.sig  its signature, 64 bytes
//   the file           a .tar.gz of what lies in a release's folder
namespace platform {

struct Release {
  std::string version;
  std::string file;  // in the feed's folder
  std::string sha256;
  std::int64_t bytes = 0;
};

bool isNewerVersion(std::string_view version, std::string_view than);  // by their numbers: 0.1.10 after 0.1.9

// An installed copy of the program. Requests block: any thread, one at a time.
class Installation {
 public:
  // Of the running program; none when it was not installed, such as a developer's build.
  static std::optional<Installation> ofThisProgram();
  explicit Installation(std::string folder) : folder_(std::move(folder)) {}

  std::string program() const;  // what starts it, in every version

  // The feed's newest release, when it is signed by whoever made this copy. error says why there is none.
  std::optional<Release> newestRelease(const std::string& feed, std::string& error,
                                       std::stop_token stop = {}) const;

  // Downloads, checks and unpacks it beside the running one. A download that was cut goes on where it ended.
  using Progress = std::function<void(int percent)>;
  [[nodiscard]] bool fetch(const std::string& feed, const Release& release, const Progress& progress,
                           std::string& error, std::stop_token stop = {}) const;

  // From now on this one starts. Releases that are neither this one nor running are removed.
  [[nodiscard]] bool use(const Release& release, std::string& error) const;

 private:
  std::string versionFolder(const std::string& version) const;
  std::string folder_;
};

// Takes the place of this process. Returns only when that fails.
void startAnew(const std::string& program);

}  // namespace platform
