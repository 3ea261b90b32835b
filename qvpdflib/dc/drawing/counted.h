// Counts the holders of a brush or mask (IqvFill, IqvSoftMask): whoever implements one derives
// from this, and the first holder adopts it.
#pragma once

#include <atomic>

template <class Interface>
class qvCounted : public Interface {
 public:
  void AddRef() override { ++count_; }
  int Release() override {
    const int left = --count_;
    if (left == 0) delete this;
    return left;
  }

 protected:
  virtual ~qvCounted() = default;

 private:
  std::atomic<int> count_{1};
};
