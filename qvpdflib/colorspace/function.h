// PDF functions of types 0, 2, 3 and 4. They are prepared once and then cost little a call:
// shadings ask for every pixel.
#pragma once

#include <memory>
#include <span>

#include "pdf/syntax/coreobject.h"

class qvPDFFunction : public qvPDFCoreObject {
 public:
  qvPDFFunction();
  ~qvPDFFunction() override;

  int GetInputCount() const;
  int GetOutputCount() const;  // 0 when the function can't be used
  // Outputs are clamped to the range. False when the function can't be used.
  bool Evaluate(std::span<const float> input, std::span<float> output) const;

 private:
  struct State;
  std::unique_ptr<State> state_;
};
