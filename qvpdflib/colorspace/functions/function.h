// PDF functions of types 0, 2, 3 and 4. What they compute is made once, when it is first asked
// for, and shared by shadings and colour spaces (function_program.h).
#pragma once

#include <span>
#include <vector>

#include "colorspace/functions/function_program.h"
#include "pdf/syntax/objects/core_object.h"
#include "pdf/syntax/reading/made_once.h"

class qvPDFFunction;

// All that makes up a function; what its type doesn't use stays empty.
struct qvPDFFunctionDescription {
  std::int32_t FunctionType = 2;
  std::int32_t BitsPerSample = 0;
  std::int32_t Order = 1;
  double N = 1;
  qvArray<double> Domain = {}, Range = {}, Encode = {}, Decode = {}, C0 = {}, C1 = {}, Bounds = {};
  qvArray<std::int32_t> Size = {};
  std::vector<qvRef<qvPDFFunction>> Functions = {};
  Bytes data = {};  // samples, or the text of a calculator function
};

class qvPDFFunction : public qvPDFCoreObject {
 public:
  qvPDFFunction() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;
  void Clear() override;

  void SetFromDescription(qvPDFFunctionDescription description);

  // Null when the function can't be used. Who changes members after the first call says so with
  // Reset.
  const qvFunctionRef& Prepare() const;
  void Reset() { has_program_.Reset(); }

  std::size_t GetInputCount() const { return Prepare() ? program_->GetInputCount() : 0; }
  std::size_t GetOutputCount() const { return Prepare() ? program_->GetOutputCount() : 0; }
  // False when the function can't be used, or the spans are too short.
  bool Evaluate(std::span<const float> input, std::span<float> output) const;

  std::int32_t FunctionType = 0;
  qvArray<double> Domain;
  qvArray<double> Range;
  // Type 0
  qvArray<std::int32_t> Size;
  std::int32_t BitsPerSample = 0;
  std::int32_t Order = 1;
  qvArray<double> Decode;
  qvArray<double> Encode;  // type 3 too
  // Type 2
  qvArray<double> C0;
  qvArray<double> C1;
  double N = 0;
  // Type 3
  qvPDFObjArray<qvPDFFunction> Functions;
  qvArray<double> Bounds;

 private:
  qvFunctionRef MakeProgram() const;
  qvFunctionRef MakePower() const;
  qvFunctionRef MakeStitched() const;

  mutable qvMadeOnce has_program_;
  mutable bool is_being_prepared_ = false;  // a function may name itself
  mutable qvFunctionRef program_;
};

// Pairs of numbers; a last one without its partner is left out.
std::vector<qvInterval> qvMakeIntervals(const qvArray<double>& numbers);
