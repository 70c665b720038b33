/*
 * Downloads one large file from a local server, once through pvw::Store and once with a bare
 * libcurl transfer. The server is a child process that starts when a benchmark first asks for it
 * and is stopped when the program ends. Both sides fetch the same path and write into the same
 * folder under different names.
 */
#include <benchmark/benchmark.h>
#include <curl/curl.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "pv/base/file.h"
#include "worlds/store/store.h"

// A package of 256 MiB from the stand-in server to the disk: through the store, and as one plain transfer.
namespace {

const std::string folder = "out/store-bench";
// Serves both as the path in the URL and as the file's place below the folder, which is the
// server's root.
constexpr const char* path = "/worlds/a/world.bin";

class Server {
 public:
  Server() {
    pv::makeParentDirs(folder + path);
    const std::string file = folder + path;
    if (pv::fileSize(file) < 256 << 20) {
      const std::string bytes(256 << 20, 'x');
      if (!pv::writeFile(file, bytes)) std::abort();
    }
    static_cast<void>(pv::removeFile(folder + "/port"));  // the last run's server is gone
    // The server runs in the background with its output going to the port file, so the only thing
    // the shell prints is the process id, read below.
    const std::string command =
        "python3 tests/standin/server.py --root " + folder + " >" + folder + "/port & echo $!";
    std::FILE* shell = popen(command.c_str(), "r");
    if (!shell || std::fscanf(shell, "%d", &process_) != 1) std::abort();
    pclose(shell);
    pv::Bytes port;
    // Waits until the server has written its port; the file may exist but still be empty.
    while (!pv::readFile(folder + "/port", port) || port.empty()) {
    }
    // Leaves out the last character, the line end after the number.
    url = "http://127.0.0.1:" + std::string(port.begin(), port.end() - 1);
  }
  ~Server() {
    kill(process_, SIGTERM);
    for (const char* name : {"/ours", "/curl", path}) static_cast<void>(pv::removeFile(folder + name));
  }

  std::string url;

 private:
  int process_ = 0;
};

// Being static, it is destroyed when the program exits normally, which stops the server and
// removes the package and both downloads.
const Server& server() {
  static const Server one;
  return one;
}

void ours(benchmark::State& state) {
  pvw::Store store(server().url, folder + "/cache");
  for (auto _ : state) {
    if (!store.download(path, folder + "/ours", {})) state.SkipWithError(store.lastError.c_str());
  }
}
// Wall-clock time, since a transfer spends much of its time waiting, which CPU time would leave
// out.
BENCHMARK(ours)->Name("store_download/ours")->UseRealTime();

void curl(benchmark::State& state) {
  const std::string url = server().url + path;
  for (auto _ : state) {
    std::FILE* file = std::fopen((folder + "/curl").c_str(), "wb");
    // A new handle for each transfer, so each opens its own connection.
    CURL* easy = curl_easy_init();
    curl_easy_setopt(easy, CURLOPT_URL, url.c_str());
    // With no write function set, libcurl passes the data to fwrite with this FILE.
    curl_easy_setopt(easy, CURLOPT_WRITEDATA, file);
    curl_easy_setopt(easy, CURLOPT_NOPROXY, "*");  // the store asks no proxy for this machine either
    if (const CURLcode code = curl_easy_perform(easy)) state.SkipWithError(curl_easy_strerror(code));
    curl_easy_cleanup(easy);
    std::fclose(file);
  }
}
BENCHMARK(curl)->Name("store_download/curl")->UseRealTime();

}  // namespace
