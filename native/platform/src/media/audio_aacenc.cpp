extern "C" {
#include <vo-aacenc/cmnMemory.h>
#include <vo-aacenc/voAAC.h>
}

#include <array>

#include "platform/media.h"

namespace platform {

// memory stands beside the encoder so that the address given to Init stays good until Uninit has
// run.
struct AudioEncoder::State {
  VO_AUDIO_CODECAPI api = {};
  VO_MEM_OPERATOR memory = {cmnMemAlloc, cmnMemFree,    cmnMemSet, cmnMemCopy,
                            cmnMemCheck, cmnMemCompare, cmnMemMove};
  VO_HANDLE encoder = nullptr;

  ~State() {
    if (encoder) api.Uninit(encoder);
  }
};

AudioEncoder::AudioEncoder() : state_(std::make_unique<State>()) {}
AudioEncoder::~AudioEncoder() = default;

bool AudioEncoder::open(std::string& error) {
  // A fresh state closes an encoder from an earlier open().
  state_ = std::make_unique<State>();
  // Without ADTS the frames come bare, so whoever stores them has to note rate and channels
  // elsewhere.
  AACENC_PARAM settings = {.sampleRate = sampleRate, .bitRate = 128000, .nChannels = channels, .adtsUsed = 0};
  VO_CODEC_INIT_USERDATA start = {};
  start.memflag = VO_IMF_USERMEMOPERATOR;
  start.memData = &state_->memory;
  if (voGetAACEncAPI(&state_->api) != VO_ERR_NONE ||
      state_->api.Init(&state_->encoder, VO_AUDIO_CodingAAC, &start) != VO_ERR_NONE) {
    // Keeps the destructor from calling Uninit after a failed Init, and makes encode() return
    // nothing.
    state_->encoder = nullptr;
    error = "The AAC encoder is not available";
    return false;
  }
  if (state_->api.SetParam(state_->encoder, VO_PID_AAC_ENCPARAM, &settings) == VO_ERR_NONE) return true;
  error = "the AAC encoder refused 48 kHz stereo";
  return false;
}

// Gives at most one frame for each call, and an empty result when the library has none ready. An
// AAC-LC frame covers 1024 samples of each channel, which in stereo makes 2048 values or 4096
// bytes of input.
pv::Bytes AudioEncoder::encode(std::span<const std::int16_t> samples) {
  if (!state_->encoder) return {};
  VO_CODECBUFFER input = {};
  // The library takes them as writable and doesn't write.
  input.Buffer = reinterpret_cast<VO_PBYTE>(const_cast<std::int16_t*>(samples.data()));
  input.Length = static_cast<VO_U32>(samples.size_bytes());
  std::array<unsigned char, 4096> frame;
  VO_CODECBUFFER output = {};
  output.Buffer = frame.data();
  output.Length = frame.size();
  VO_AUDIO_OUTPUTINFO information = {};
  if (state_->api.SetInputData(state_->encoder, &input) != VO_ERR_NONE ||
      state_->api.GetOutputData(state_->encoder, &output, &information) != VO_ERR_NONE) {
    return {};
  }
  // Length went in as the room in the buffer and came back as the size of the frame.
  return pv::Bytes(frame.begin(), frame.begin() + output.Length);
}

}  // namespace platform
