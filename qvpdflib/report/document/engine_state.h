// Settings that count for all documents of a process. They stand here and nowhere else, so that
// tests can put them back:
//   qvEngineState() = {};
#pragma once

#include <atomic>
#include <cstdint>
#include <map>

#include "report/model/attributes/attribute_value.h"

// A setting that a document on one thread may change while those on others read it.
template <class T>
class qvSharedSetting {
 public:
  qvSharedSetting(T value) : value_(value) {}
  qvSharedSetting(const qvSharedSetting& other) : value_(other) {}
  qvSharedSetting& operator=(const qvSharedSetting& other) {
    value_.store(other, std::memory_order_relaxed);
    return *this;
  }
  operator T() const { return value_.load(std::memory_order_relaxed); }

 private:
  std::atomic<T> value_;
};

struct EngineState {
  qvSharedSetting<bool> use_system_fonts = false;
  qvSharedSetting<bool> keep_original_colors =
      true;  // write unchanged objects with the colours of their file
  qvSharedSetting<bool> allow_javascript = true;
  qvSharedSetting<int> default_zoom = 140;  // of the next document; views set it

  // ---- Text ----
  float line_spacing = 5;                       // percent of a line's height, added to it
  float fit_step = 80;                          // percent by which a text gets smaller at a time
  qvSharedSetting<float> minimum_fit_size = 6;  // points
  qvSharedSetting<std::uint32_t> selection_color = 0;  // COLORREF

  // Attributes of documents that count for all of them, by id; their accessors hold a lock.
  std::map<std::uint16_t, AttributeValue> document_settings;
};

EngineState& qvEngineState();
