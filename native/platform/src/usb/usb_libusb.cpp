#include <libusb.h>
#include <sys/time.h>

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "platform/clock_by_hand.h"
#include "platform/usb.h"

namespace platform {
namespace {

constexpr unsigned writeMs = 1000;
constexpr int firstInterface = 0;

OpenProblem problemOf(int error) {
  switch (error) {
    case LIBUSB_ERROR_BUSY:
      return OpenProblem::busy;
    case LIBUSB_ERROR_ACCESS:
      return OpenProblem::noRights;
    case LIBUSB_ERROR_NO_DEVICE:
    case LIBUSB_ERROR_NOT_FOUND:
    case LIBUSB_ERROR_TIMEOUT:
    case LIBUSB_ERROR_IO:
      return OpenProblem::gone;
    default:
      return OpenProblem::other;
  }
}

std::string placeOf(libusb_device* device) {
  std::array<std::uint8_t, 8> ports{};
  const int count = libusb_get_port_numbers(device, ports.data(), static_cast<int>(ports.size()));
  std::string place = std::to_string(libusb_get_bus_number(device));
  for (int i = 0; i < count; ++i)
    place += (i == 0 ? "-" : ".") + std::to_string(ports[static_cast<std::size_t>(i)]);
  return place;
}

class UsbPort : public ByteDevice {
 public:
  UsbPort() { libusb_init(&context_); }
  ~UsbPort() override {
    if (pending_) {
      libusb_cancel_transfer(transfer_);
      while (!completed_)
        if (libusb_handle_events_completed(context_, &completed_) != 0) break;
    }
    if (transfer_) libusb_free_transfer(transfer_);
    if (claimed_) libusb_release_interface(handle_, firstInterface);
    if (handle_) libusb_close(handle_);
    libusb_exit(context_);
  }

  int open(const std::string& place) {
    libusb_device** list = nullptr;
    const ssize_t count = libusb_get_device_list(context_, &list);
    int error = LIBUSB_ERROR_NO_DEVICE;
    for (ssize_t i = 0; i < count; ++i)
      if (placeOf(list[i]) == place) error = libusb_open(list[i], &handle_);
    libusb_free_device_list(list, 1);
    if (error != 0) return error;
    libusb_set_auto_detach_kernel_driver(handle_, 1);
    int configuration = 0;
    if (libusb_get_configuration(handle_, &configuration) != 0 || configuration != 1)
      libusb_set_configuration(handle_, 1);
    error = libusb_claim_interface(handle_, firstInterface);
    if (error != 0) return error;
    claimed_ = true;
    findEndpoints();
    transfer_ = libusb_alloc_transfer(0);
    return transfer_ ? 0 : LIBUSB_ERROR_NO_MEM;
  }

  bool write(std::span<const std::uint8_t> bytes) override {
    std::vector<std::uint8_t> copy(bytes.begin(), bytes.end());  // the library wants to be able to change it
    int sent = 0;
    const int error =
        libusb_bulk_transfer(handle_, out_, copy.data(), static_cast<int>(copy.size()), &sent, writeMs);
    return error == 0 || fail("write", error);
  }

  // One transfer stays under way between the calls: what comes meanwhile is kept by the kernel.
  int read(std::span<std::uint8_t> buffer, int timeoutMs) override {
    if (!pending_) {
      completed_ = 0;
      libusb_fill_bulk_transfer(
          transfer_, handle_, in_, received_.data(), static_cast<int>(received_.size()),
          [](libusb_transfer* transfer) { *static_cast<int*>(transfer->user_data) = 1; }, &completed_, 0);
      if (const int error = libusb_submit_transfer(transfer_); error != 0) return fail("read", error) - 1;
      pending_ = true;
    }
    const double end = realSeconds() + timeoutMs / 1000.0;
    do {
      const double left = std::max(0.0, end - realSeconds());
      timeval wait = {static_cast<time_t>(left),
                      static_cast<suseconds_t>((left - static_cast<int>(left)) * 1e6)};
      libusb_handle_events_timeout_completed(context_, &wait, &completed_);
    } while (!completed_ && realSeconds() < end);
    if (!completed_) return 0;
    pending_ = false;
    if (transfer_->status == LIBUSB_TRANSFER_TIMED_OUT || transfer_->status == LIBUSB_TRANSFER_CANCELLED)
      return 0;
    if (transfer_->status != LIBUSB_TRANSFER_COMPLETED) return fail("read", LIBUSB_ERROR_IO) - 1;
    const auto count = std::min(buffer.size(), static_cast<std::size_t>(transfer_->actual_length));
    std::copy_n(received_.begin(), count, buffer.begin());
    return static_cast<int>(count);
  }

 private:
  void findEndpoints() {
    libusb_config_descriptor* configuration = nullptr;
    if (libusb_get_active_config_descriptor(libusb_get_device(handle_), &configuration) != 0) return;
    const libusb_interface& interface = configuration->interface[firstInterface];
    bool in = false, out = false;
    for (int i = 0; interface.num_altsetting > 0 && i < interface.altsetting[0].bNumEndpoints; ++i) {
      const libusb_endpoint_descriptor& endpoint = interface.altsetting[0].endpoint[i];
      const bool carriesData = endpoint.bmAttributes & 0x02;  // bulk or interrupt
      const bool incoming = endpoint.bEndpointAddress & LIBUSB_ENDPOINT_IN;
      if (carriesData && !std::exchange(incoming ? in : out, true))
        (incoming ? in_ : out_) = endpoint.bEndpointAddress;
    }
    libusb_free_config_descriptor(configuration);
  }

  bool fail(const char* what, int error) {
    lastError = std::string(what) + " error " + std::to_string(-error);
    return false;
  }

  libusb_context* context_ = nullptr;
  libusb_device_handle* handle_ = nullptr;
  libusb_transfer* transfer_ = nullptr;
  std::uint8_t in_ = 0x81, out_ = 0x01;
  bool claimed_ = false, pending_ = false;
  int completed_ = 0;
  std::array<std::uint8_t, 64> received_{};
};

}  // namespace

OpenedDevice openUsbDevice(const std::string& place) {
  auto port = std::make_unique<UsbPort>();
  const int error = port->open(place);
  if (error != 0) return {nullptr, problemOf(error), -error};
  return {std::move(port)};
}

}  // namespace platform
