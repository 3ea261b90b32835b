// Functions as they run: made once from what a file says, never changed, and shared by all that
// need them. They take and give rows of values, because pictures and shadings ask for each pixel.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

struct qvInterval {
  float low = 0;
  float high = 1;

  // No number counts as the lower end.
  float Hold(float value) const { return value > low ? (value < high ? value : high) : low; }
};

class qvFunctionProgram {
 public:
  static constexpr std::size_t most_values = 32;  // taken or given by one function

  virtual ~qvFunctionProgram() = default;

  std::size_t GetInputCount() const { return domain_.size(); }
  std::size_t GetOutputCount() const { return output_count_; }
  const qvInterval& GetDomain(std::size_t input) const { return domain_[input]; }

  // `count` times: the inputs of one call stand together, and so do its outputs. Inputs are held
  // in the domain, outputs in the range.
  void Evaluate(const float* inputs, float* outputs, std::size_t count = 1) const;

 protected:
  // An empty range lets all outputs pass.
  qvFunctionProgram(std::vector<qvInterval> domain, std::vector<qvInterval> range,
                    std::size_t output_count)
      : domain_(std::move(domain)), range_(std::move(range)), output_count_(output_count) {}
  // At most `batch` calls at a time, with inputs that lie in the domain.
  static constexpr std::size_t batch = 32;
  virtual void Run(const float* inputs, float* outputs, std::size_t count) const = 0;

  std::vector<qvInterval> domain_;
  std::vector<qvInterval> range_;
  std::size_t output_count_;
};
using qvFunctionRef = std::shared_ptr<const qvFunctionProgram>;

// Each of these answers null for what can't be a function.

struct qvSampledFunction {
  std::vector<qvInterval> domain, range, encode, decode;  // encode and decode may be empty
  std::vector<int> size;
  int bits = 8;
  std::span<const std::uint8_t> samples;
};
qvFunctionRef qvMakeSampledFunction(const qvSampledFunction& description);

struct qvPowerFunction {
  qvInterval domain;
  std::vector<qvInterval> range;
  std::vector<float> from, to;  // the outputs at 0 and at 1
  double exponent = 1;
};
qvFunctionRef qvMakePowerFunction(qvPowerFunction description);

struct qvStitchedFunction {
  qvInterval domain;
  std::vector<qvInterval> range;
  std::vector<qvFunctionRef> functions;
  std::vector<float> bounds;
  std::vector<qvInterval> encode;
};
qvFunctionRef qvMakeStitchedFunction(qvStitchedFunction description);

// The text of a calculator function, braces included.
qvFunctionRef qvMakeCalculator(std::vector<qvInterval> domain, std::vector<qvInterval> range,
                               std::string_view text);

// Several functions that take the same inputs; their outputs one after the other.
qvFunctionRef qvJoinFunctions(std::vector<qvFunctionRef> functions);
