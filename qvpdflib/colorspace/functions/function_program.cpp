/*
 * Computes PDF functions for many sets of inputs at a time. The makers at the end check a
 * description and return null when it doesn't fit, so that the classes can index their lists and
 * fixed arrays without checking again. Evaluate holds the inputs within the domain, has the Run of
 * the class fill the outputs, and then holds those within the range. Stitched and joined functions
 * call Evaluate on their parts, so each part applies its own limits as well.
 */
#include "colorspace/functions/function_program.h"

#include <algorithm>
#include <array>
#include <cmath>

void qvFunctionProgram::Evaluate(const float* inputs, float* outputs, std::size_t count) const {
  // Room for a full batch on the stack, which is why no program may have more than most_values
  // inputs.
  std::array<float, batch * most_values> held;
  const std::size_t taken = GetInputCount();
  while (count > 0) {
    const std::size_t now = std::min(count, batch);
    for (std::size_t i = 0, at = 0; i < now; ++i) {
      for (const qvInterval& domain : domain_) {
        held[at] = domain.Hold(inputs[at]);
        ++at;
      }
    }
    Run(held.data(), outputs, now);
    // An empty range means no limits. Otherwise it needs an interval for each output, which the
    // makers see to.
    if (!range_.empty()) {
      for (std::size_t i = 0; i < now; ++i) {
        for (std::size_t n = 0; n < output_count_; ++n)
          outputs[i * output_count_ + n] = range_[n].Hold(outputs[i * output_count_ + n]);
      }
    }
    inputs += now * taken;
    outputs += now * output_count_;
    count -= now;
  }
}

namespace {

float Between(const qvInterval& interval, float place) {
  // The interval may run backwards: from 1 to 0, a place of 0.25 gives 0.75.
  return interval.low + (interval.high - interval.low) * place;
}

// From one interval to another; an interval without width leads to the beginning.
float Map(float value, const qvInterval& from, const qvInterval& to) {
  const float width = from.high - from.low;
  return width != 0 ? Between(to, (value - from.low) / width) : to.low;
}

// ---- Samples -----------------------------------------------------------------------

class SampledFunction : public qvFunctionProgram {
 public:
  SampledFunction(const qvSampledFunction& description, std::vector<float> samples)
      : qvFunctionProgram(description.domain, description.range, description.range.size()),
        samples_(std::move(samples)) {
    // The outputs of one sample lie side by side and the first input changes fastest. With 3
    // outputs and sizes 4 and 3 the steps are 3 and 12, so the sample at (2, 1) begins at 2 * 3 +
    // 1 * 12 = 18.
    std::size_t step = output_count_;
    for (std::size_t i = 0; i < domain_.size(); ++i) {
      const int size = description.size[i];
      const qvInterval whole{0, static_cast<float>(size - 1)};
      // Without an Encode pair, the domain is spread over all samples of this input, from 0 to
      // size - 1.
      axes_.push_back({i < description.encode.size() ? description.encode[i] : whole, size, step});
      step *= static_cast<std::size_t>(size);
    }
  }

 protected:
  struct Axis {
    qvInterval encode;
    int size;
    std::size_t step;  // to the next sample of this input
  };

  void Run(const float* inputs, float* outputs, std::size_t count) const override {
    for (std::size_t i = 0; i < count; ++i)
      RunOne(inputs + i * axes_.size(), outputs + i * output_count_);
  }

  // Adds up the corners of the cell in which the inputs lie.
  void RunOne(const float* input, float* output) const {
    std::array<float, most_values> parts;
    std::array<std::size_t, most_values> steps;
    std::size_t open = 0;  // inputs that lie between two samples
    std::size_t first = 0;
    for (std::size_t i = 0; i < axes_.size(); ++i) {
      const Axis& axis = axes_[i];
      const qvInterval whole{0, static_cast<float>(axis.size - 1)};
      // Encode may lead outside the samples, so the place is held within them before it becomes an
      // index.
      const float place = whole.Hold(Map(input[i], domain_[i], axis.encode));
      const auto below = static_cast<std::size_t>(place);
      first += below * axis.step;
      const float part = place - static_cast<float>(below);
      // An input right on a sample needs no neighbour. This halves the corners, and at the last
      // sample it also keeps the sum from reading beyond the end: with 4 samples, place 3 has
      // nothing above it.
      if (part == 0) continue;
      parts[open] = part;
      steps[open++] = axis.step;
    }
    std::fill_n(output, output_count_, 0.0f);
    // Bit i of corner tells whether open input i takes the sample above or below. Parts of 0.25
    // and 0.5 give the weights 0.375, 0.125, 0.375 and 0.125, which add up to 1. With no open
    // input there is one corner of weight 1.
    for (std::size_t corner = 0; corner < std::size_t{1} << open; ++corner) {
      float weight = 1;
      std::size_t at = first;
      for (std::size_t i = 0; i < open; ++i) {
        const bool above = corner >> i & 1;
        weight *= above ? parts[i] : 1 - parts[i];
        at += above ? steps[i] : 0;
      }
      for (std::size_t n = 0; n < output_count_; ++n)
        output[n] += weight * samples_[at + n];
    }
  }

 private:
  std::vector<float> samples_;  // decoded
  std::vector<Axis> axes_;
};

bool IsUsable(const std::vector<qvInterval>& values) {
  return !values.empty() && values.size() <= qvFunctionProgram::most_values;
}

// ---- Powers ------------------------------------------------------------------------

class PowerFunction : public qvFunctionProgram {
 public:
  // The base is initialised before the members, so the size of from is read before from is moved
  // away. The same order matters in StitchedFunction.
  explicit PowerFunction(qvPowerFunction description)
      : qvFunctionProgram({description.domain}, std::move(description.range),
                          description.from.size()),
        from_(std::move(description.from)),
        to_(std::move(description.to)),
        exponent_(static_cast<float>(description.exponent)) {}

 protected:
  void Run(const float* inputs, float* outputs, std::size_t count) const override {
    for (std::size_t i = 0; i < count; ++i) {
      // The power is computed once and shared by the outputs. From 0.2 to 1 with exponent 2, an
      // input of 0.5 gives 0.2 + 0.25 * 0.8 = 0.4.
      const float place = exponent_ == 1 ? inputs[i] : std::pow(inputs[i], exponent_);
      for (std::size_t n = 0; n < output_count_; ++n)
        *outputs++ = from_[n] + place * (to_[n] - from_[n]);
    }
  }

 private:
  std::vector<float> from_;
  std::vector<float> to_;
  float exponent_;
};

// ---- One behind the other ----------------------------------------------------------

class StitchedFunction : public qvFunctionProgram {
 public:
  explicit StitchedFunction(qvStitchedFunction description)
      : qvFunctionProgram({description.domain}, std::move(description.range),
                          description.functions[0]->GetOutputCount()),
        functions_(std::move(description.functions)),
        bounds_(std::move(description.bounds)),
        encode_(std::move(description.encode)) {}

 protected:
  void Run(const float* inputs, float* outputs, std::size_t count) const override {
    for (std::size_t i = 0; i < count; ++i) {
      // An input equal to a bound belongs to the function after it. With domain 0 to 1 and one
      // bound at 0.5, 0.5 picks part 1 and is mapped to the beginning of its Encode pair. This
      // search needs sorted bounds.
      const auto above = std::upper_bound(bounds_.begin(), bounds_.end(), inputs[i]);
      const auto part = static_cast<std::size_t>(above - bounds_.begin());
      // The outer pieces end at the domain. If the last bound equals the domain's end, that piece
      // has no width and Map gives the beginning of the Encode pair.
      const qvInterval piece{part > 0 ? bounds_[part - 1] : domain_[0].low,
                             part < bounds_.size() ? bounds_[part] : domain_[0].high};
      const float input = Map(inputs[i], piece, encode_[part]);
      // Inputs go one by one, as neighbours may belong to different functions.
      functions_[part]->Evaluate(&input, outputs + i * output_count_);
    }
  }

 private:
  std::vector<qvFunctionRef> functions_;
  std::vector<float> bounds_;
  std::vector<qvInterval> encode_;
};

// ---- Side by side ------------------------------------------------------------------

class JoinedFunction : public qvFunctionProgram {
 public:
  JoinedFunction(std::vector<qvInterval> domain, std::size_t output_count,
                 std::vector<qvFunctionRef> functions)
      : qvFunctionProgram(std::move(domain), {}, output_count), functions_(std::move(functions)) {}

 protected:
  void Run(const float* inputs, float* outputs, std::size_t count) const override {
    // Each function writes its outputs without gaps, so they are gathered here and then spread
    // out. Three functions of one output each fill places 0, 1 and 2 of every set. Evaluate passes
    // at most batch sets, so the array is large enough.
    std::array<float, batch * most_values> part;
    std::size_t first = 0;
    for (const qvFunctionRef& function : functions_) {
      const std::size_t given = function->GetOutputCount();
      function->Evaluate(inputs, part.data(), count);
      for (std::size_t i = 0; i < count; ++i)
        std::copy_n(&part[i * given], given, outputs + i * output_count_ + first);
      first += given;
    }
  }

 private:
  std::vector<qvFunctionRef> functions_;
};

}  // namespace

// ---- Making them -------------------------------------------------------------------

qvFunctionRef qvMakeSampledFunction(const qvSampledFunction& description) {
  constexpr std::size_t most_inputs = 12;  // a cell has 2 to that power corners
  constexpr std::uint64_t most_samples = 1 << 24;
  // Binds by position, so the names must follow the order of the fields in qvSampledFunction.
  const auto& [domain, range, encode, decode, size, bits, data] = description;
  if (!IsUsable(domain) || !IsUsable(range) || domain.size() > most_inputs) return {};
  if (size.size() < domain.size() || bits < 1 || bits > 32) return {};
  std::uint64_t count = range.size();
  for (std::size_t i = 0; i < domain.size(); ++i) {
    if (size[i] < 1) return {};
    count *= static_cast<std::uint64_t>(size[i]);
    // Checked after each factor, so the product can't overflow: a count within the limit times a
    // 32-bit size still fits into 64 bits.
    if (count > most_samples) return {};
  }
  // Samples are packed without gaps, even between rows: 3 samples of 12 bits need 36 bits, hence 5
  // bytes.
  if (count * static_cast<std::uint64_t>(bits) > data.size() * std::uint64_t{8}) return {};

  std::vector<float> samples(count);
  const auto full = static_cast<double>((std::uint64_t{1} << bits) - 1);
  std::uint64_t held = 0;
  int held_bits = 0;
  std::size_t next = 0;
  for (std::size_t i = 0; i < samples.size(); ++i) {
    // Takes whole bytes until a sample is complete, highest bits first. With 12 bits, the first
    // sample takes two bytes and leaves 4 bits, so the second needs just one more. Used bits stay
    // above held_bits until the mask removes them.
    for (; held_bits < bits; held_bits += 8)
      held = held << 8 | data[next++];
    held_bits -= bits;
    const std::uint64_t sample = held >> held_bits & ((std::uint64_t{1} << bits) - 1);
    const std::size_t output = i % range.size();
    // The largest sample leads to the end of the Decode pair, or of the output's range if that
    // pair is missing. With 8 bits, 255 becomes 1 before this step.
    samples[i] = Between(output < decode.size() ? decode[output] : range[output],
                         static_cast<float>(static_cast<double>(sample) / full));
  }
  return std::make_shared<SampledFunction>(description, std::move(samples));
}

qvFunctionRef qvMakePowerFunction(qvPowerFunction description) {
  const std::size_t count = description.from.size();
  if (count == 0 || count > qvFunctionProgram::most_values || description.to.size() != count)
    return {};
  if (!description.range.empty() && description.range.size() < count) return {};
  return std::make_shared<PowerFunction>(std::move(description));
}

qvFunctionRef qvMakeStitchedFunction(qvStitchedFunction description) {
  const std::vector<qvFunctionRef>& functions = description.functions;
  // n functions meet at n - 1 bounds; fewer can't be used, and surplus ones are cut off below.
  if (functions.empty() || description.bounds.size() + 1 < functions.size()) return {};
  for (const qvFunctionRef& function : functions) {
    if (!function || function->GetInputCount() != 1 ||
        function->GetOutputCount() != functions[0]->GetOutputCount())
      return {};
  }
  if (!description.range.empty() && description.range.size() < functions[0]->GetOutputCount())
    return {};
  description.bounds.resize(functions.size() - 1);
  // Comes after the cut, so surplus bounds can't make the order wrong.
  if (!std::is_sorted(description.bounds.begin(), description.bounds.end())) return {};
  description.encode.resize(functions.size());  // missing ones go from 0 to 1
  return std::make_shared<StitchedFunction>(std::move(description));
}

qvFunctionRef qvJoinFunctions(std::vector<qvFunctionRef> functions) {
  // The first function is checked ahead of the loop because its domain is read before that.
  if (functions.empty() || !functions[0]) return {};
  if (functions.size() == 1) return functions[0];
  std::size_t output_count = 0;
  std::vector<qvInterval> domain;
  // The first function's domain holds the inputs for all; the others then apply their own to what
  // is left.
  for (std::size_t i = 0; i < functions[0]->GetInputCount(); ++i)
    domain.push_back(functions[0]->GetDomain(i));
  for (const qvFunctionRef& function : functions) {
    if (!function || function->GetInputCount() != domain.size()) return {};
    output_count += function->GetOutputCount();
  }
  // Also keeps each single function within the array that JoinedFunction gathers its outputs in.
  if (output_count > qvFunctionProgram::most_values) return {};
  return std::make_shared<JoinedFunction>(std::move(domain), output_count, std::move(functions));
}
