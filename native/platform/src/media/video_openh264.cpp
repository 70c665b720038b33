/*
 * Turns I420 pictures into H.264 at a bit rate that can change while it runs. open sets up an
 * encoder for one size, encode appends each picture's bytes to the caller's buffer, and setKbps
 * and askForKeyPicture steer what comes next. State keeps the size and the time of the last key
 * picture, from which encode decides when to ask for another. Without an open encoder these calls
 * do nothing, and as there is no lock, they must not overlap.
 */
#include <wels/codec_api.h>

#include "platform/media.h"

namespace platform {
namespace {

constexpr std::int64_t keyPeriodMs = 2000;

}  // namespace

struct VideoEncoder::State {
  ISVCEncoder* encoder = nullptr;
  int width = 0, height = 0;
  std::int64_t lastKeyMs = 0;

  ~State() { close(); }
  // Leaves a null pointer, so that open() and the destructor can both call it, in any state.
  void close() {
    if (!encoder) return;
    encoder->Uninitialize();
    WelsDestroySVCEncoder(encoder);
    encoder = nullptr;
  }
};

VideoEncoder::VideoEncoder() : state_(std::make_unique<State>()) {}
VideoEncoder::~VideoEncoder() = default;

bool VideoEncoder::open(int width, int height, int kbps, std::string& error) {
  // The old encoder goes first, so after a failed open() there is none, not the previous one.
  state_->close();
  if (WelsCreateSVCEncoder(&state_->encoder) != 0 || !state_->encoder) {
    state_->encoder = nullptr;
    error = "The H.264 encoder is not available";
    return false;
  }
  int quiet = WELS_LOG_QUIET;
  state_->encoder->SetOption(ENCODER_OPTION_TRACE_LEVEL, &quiet);

  SEncParamExt settings;
  state_->encoder->GetDefaultParams(&settings);
  settings.iUsageType = CAMERA_VIDEO_REAL_TIME;
  settings.iPicWidth = width;
  settings.iPicHeight = height;
  settings.fMaxFrameRate = 30;
  settings.iTargetBitrate = kbps * 1000;
  settings.iMaxBitrate = UNSPECIFIED_BIT_RATE;
  settings.iRCMode = RC_BITRATE_MODE;
  // To hold the bit rate the encoder may drop a picture, and encode() then appends nothing for it.
  settings.bEnableFrameSkip = true;
  // 60 pictures are 2 s at 30 a second, the same as keyPeriodMs, but 6 s at 10 a second. encode()
  // therefore also goes by the time.
  settings.uiIntraPeriod = 60;
  // Else each key picture brings new numbers for its parameters, and a recording knows only the first ones.
  settings.eSpsPpsIdStrategy = CONSTANT_ID;
  // This is CABAC, which the baseline profile doesn't have; it goes together with PRO_HIGH below.
  settings.iEntropyCodingModeFlag = 1;
  settings.iMultipleThreadIdc = 2;  // the ride needs the other processors
  settings.iSpatialLayerNum = 1;
  settings.iTemporalLayerNum = 1;
  SSpatialLayerConfig& layer = settings.sSpatialLayers[0];
  layer.iVideoWidth = width;
  layer.iVideoHeight = height;
  layer.fFrameRate = 30;
  layer.iSpatialBitrate = settings.iTargetBitrate;
  layer.iMaxSpatialBitrate = UNSPECIFIED_BIT_RATE;
  layer.uiProfileIdc = PRO_HIGH;
  layer.sSliceArgument.uiSliceMode = SM_FIXEDSLCNUM_SLICE;
  // One slice for each of the two threads, which can so share a picture.
  layer.sSliceArgument.uiSliceNum = 2;
  layer.bVideoSignalTypePresent = true;
  layer.uiVideoFormat = VF_UNDEF;
  // This only labels the stream and converts nothing: the planes must already be in BT.709.
  layer.bColorDescriptionPresent = true;
  layer.uiColorPrimaries = CP_BT709;
  layer.uiTransferCharacteristics = TRC_BT709;
  layer.uiColorMatrix = CM_BT709;
  if (state_->encoder->InitializeExt(&settings) != cmResultSuccess) {
    state_->close();
    error = "the H.264 encoder refused the stream's size";
    return false;
  }
  state_->width = width;
  state_->height = height;
  return true;
}

void VideoEncoder::encode(std::span<const unsigned char> planes, std::int64_t timeMs, pv::Bytes& out) {
  const std::size_t size = std::size_t(state_->width) * state_->height;
  // I420 has a full plane and two of a quarter each: 1280 x 720 gives 921600 + 2 * 230400 =
  // 1382400 bytes. A picture of another size is dropped, as the pointers below would run past its
  // end.
  if (!state_->encoder || planes.size() != size * 3 / 2) return;
  SSourcePicture picture = {};
  picture.iColorFormat = videoFormatI420;
  picture.iPicWidth = state_->width;
  picture.iPicHeight = state_->height;
  picture.iStride[0] = state_->width;
  picture.iStride[1] = picture.iStride[2] = state_->width / 2;
  // The library takes them as writable and doesn't write.
  picture.pData[0] = const_cast<unsigned char*>(planes.data());
  picture.pData[1] = picture.pData[0] + size;
  picture.pData[2] = picture.pData[1] + size / 4;
  picture.uiTimeStamp = timeMs;
  // The period of the library counts pictures, and a slow machine draws few of them.
  if (timeMs - state_->lastKeyMs >= keyPeriodMs) askForKeyPicture();

  SFrameBSInfo result = {};
  if (state_->encoder->EncodeFrame(&picture, &result) != cmResultSuccess) return;
  // A key picture starts the period anew, whoever asked for it. If the one asked for was dropped,
  // the time stays and the next picture asks again.
  if (result.eFrameType == videoFrameTypeIDR) state_->lastKeyMs = timeMs;
  for (int i = 0; i < result.iLayerNum; ++i) {
    const SLayerBSInfo& layer = result.sLayerInfo[i];
    std::size_t bytes = 0;
    // The units of a layer lie one after another in pBsBuf, so their sum is the layer's length.
    // The parameter sets come as a layer of their own, so no layer may be left out.
    for (int unit = 0; unit < layer.iNalCount; ++unit) bytes += layer.pNalLengthInByte[unit];
    out.insert(out.end(), layer.pBsBuf, layer.pBsBuf + bytes);
  }
}

void VideoEncoder::setKbps(int kbps) {
  if (!state_->encoder) return;
  // The library counts in bits a second: 2500 becomes 2500000.
  SBitrateInfo rate = {.iLayer = SPATIAL_LAYER_ALL, .iBitrate = kbps * 1000};
  state_->encoder->SetOption(ENCODER_OPTION_BITRATE, &rate);
}

void VideoEncoder::askForKeyPicture() {
  if (state_->encoder) state_->encoder->ForceIntraFrame(true);
}

}  // namespace platform
