// What the JPEG 2000 decoder and encoder share of OpenJPEG.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <thread>

#include <openjpeg.h>

template <auto function>
struct OpjDeleter {
  template <class T>
  void operator()(T* object) const {
    function(object);
  }
};
using OpjCodec = std::unique_ptr<opj_codec_t, OpjDeleter<opj_destroy_codec>>;
using OpjStream = std::unique_ptr<opj_stream_t, OpjDeleter<opj_stream_destroy>>;
using OpjImage = std::unique_ptr<opj_image_t, OpjDeleter<opj_image_destroy>>;

// For big pictures; before a header is read, and before compression starts.
inline void UseThreads(opj_codec_t* codec) {
  const unsigned processors = std::min(std::thread::hardware_concurrency(), 4u);
  if (processors > 1) opj_codec_set_threads(codec, static_cast<int>(processors));
}
