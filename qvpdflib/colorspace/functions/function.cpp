/*
 * Turns the entries of a PDF function, or a description handed over in code, into a program that
 * computes outputs from inputs. Evaluate and the stitching of functions both go through Prepare,
 * which keeps the program for later calls, while MakeProgram picks the maker by FunctionType. Null
 * stands for a function that can't be used, and it passes upwards: one unusable part makes the
 * whole stitched function null. After a change to the members, Reset must come before the next
 * Prepare.
 */
#include "colorspace/functions/function.h"

#include <algorithm>

#include "colorspace/load.h"
#include "colorspace/nesting.h"
#include "platform/lasting_work.h"

std::span<const DictionaryEntries> qvPDFFunction::GetKeyTable() const {
  using enum KeyType;
  using Self = qvPDFFunction;
  // The standard FunctionType of -1 matches no case in MakeProgram and so gives no program,
  // whereas 0 would ask for samples.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Integer, &Self::FunctionType>(
          1, "FunctionType", {.standard = -1, .since = 12, .help = u"Kind of the function"}),
      Key<Reals, &Self::Domain>(2, "Domain", {.since = 12, .help = u"Limits of the inputs"}),
      Key<Reals, &Self::Range>(3, "Range", {.since = 12, .help = u"Limits of the outputs"}),
      Key<Integers, &Self::Size>(4, "Size", {.since = 12, .help = u"Samples for each input"}),
      Key<Integer, &Self::BitsPerSample>(5, "BitsPerSample",
                                         {.since = 12, .help = u"Bits of a sample"}),
      Key<Integer, &Self::Order>(6, "Order",
                                 {.standard = 1, .since = 12, .help = u"Kind of interpolation"}),
      Key<Reals, &Self::Encode>(7, "Encode", {.since = 12, .help = u"Inputs to samples"}),
      Key<Reals, &Self::Decode>(8, "Decode", {.since = 12, .help = u"Samples to outputs"}),
      Key<Reals, &Self::C0>(9, "C0", {.since = 13, .help = u"Outputs at 0"}),
      Key<Reals, &Self::C1>(10, "C1", {.since = 13, .help = u"Outputs at 1"}),
      Key<Real, &Self::N>(11, "N", {.since = 13, .help = u"Exponent"}),
      Key<Objects, &Self::Functions>(
          12, "Functions",
          {.object_type = "Function", .since = 13, .help = u"Functions behind each other"}),
      Key<Reals, &Self::Bounds>(13, "Bounds", {.since = 13, .help = u"Where functions meet"}),
  };
  return keys;
}

void qvPDFFunction::Clear() {
  qvPDFCoreObject::Clear();
  // Without this, Prepare could go on returning the program made from the old entries.
  Reset();
}

void qvPDFFunction::SetFromDescription(qvPDFFunctionDescription description) {
  // Comes first because it drops the earlier program, and because Functions are added below rather
  // than assigned.
  Clear();
  FunctionType = description.FunctionType;
  BitsPerSample = description.BitsPerSample;
  Order = description.Order;
  N = description.N;
  Domain = std::move(description.Domain);
  Range = std::move(description.Range);
  Encode = std::move(description.Encode);
  Decode = std::move(description.Decode);
  C0 = std::move(description.C0);
  C1 = std::move(description.C1);
  Bounds = std::move(description.Bounds);
  Size = std::move(description.Size);
  for (qvRef<qvPDFFunction>& function : description.Functions)
    Functions.Add(std::move(function));
  // Types 2 and 3 do without data: MakeProgram needs it for types 0 and 4 alone.
  if (!description.data.empty()) GetBody().SetData(std::move(description.data));
}

// ---- Computing -----------------------------------------------------------------------

std::vector<qvInterval> qvMakeIntervals(const qvArray<double>& numbers) {
  std::vector<qvInterval> intervals;
  // Comparing i + 1 with the count, instead of i with the count less one, keeps an empty array
  // from wrapping below zero. {0, 1, 5} gives the single interval 0 to 1.
  for (std::size_t i = 0; i + 1 < numbers.GetCount(); i += 2)
    intervals.push_back({static_cast<float>(numbers[i]), static_cast<float>(numbers[i + 1])});
  return intervals;
}

const qvFunctionRef& qvPDFFunction::Prepare() const {
  static const qvFunctionRef none;
  // A stitched function that lists itself comes back here while MakeStitched is still running. The
  // inner call gets null, qvMakeStitchedFunction refuses the null part, and the recursion ends.
  if (is_being_prepared_) return none;
  if (has_program_.IsThere(*this)) return program_;
  // Parts of parts are prepared recursively, so the depth is limited. A refusal here leaves
  // has_program_ as it was.
  const qvNesting nesting;
  if (!nesting) return none;
  const qvLastingWork lasting;
  const qvLostReads lost(GetSource());
  is_being_prepared_ = true;
  // The flag has to be up for the whole of MakeProgram, since that is where the parts are
  // prepared.
  program_ = MakeProgram();
  is_being_prepared_ = false;
  has_program_.SetThere(bool(lost));
  return program_;
}

qvFunctionRef qvPDFFunction::MakeProgram() const {
  // The name has no entries to read, so the outputs at 0 and 1 are given directly.
  if (GetContent().IsName("Identity"))
    return qvMakePowerFunction({.domain = {}, .range = {}, .from = {0}, .to = {1}});
  std::vector<qvInterval> domain = qvMakeIntervals(Domain);
  std::vector<qvInterval> range = qvMakeIntervals(Range);
  const std::optional<Bytes> data = FindBody() ? FindBody()->GetData() : std::nullopt;
  switch (FunctionType) {
    case 0:
      if (!data) return {};
      return qvMakeSampledFunction({std::move(domain),
                                    std::move(range),
                                    qvMakeIntervals(Encode),
                                    qvMakeIntervals(Decode),
                                    {Size.begin(), Size.end()},
                                    BitsPerSample,
                                    *data});
    case 2:
      return MakePower();
    case 3:
      return MakeStitched();
    case 4:
      if (!data) return {};
      // The text is only a view into data, a local that ends with this call.
      return qvMakeCalculator(std::move(domain), std::move(range),
                              {reinterpret_cast<const char*>(data->data()), data->size()});
    default:
      return {};
  }
}

qvFunctionRef qvPDFFunction::MakePower() const {
  const std::vector<qvInterval> domain = qvMakeIntervals(Domain);
  qvPowerFunction power{domain.empty() ? qvInterval() : domain[0],
                        qvMakeIntervals(Range),
                        {C0.begin(), C0.end()},
                        {C1.begin(), C1.end()},
                        N};
  // A missing C0 counts as one output of 0 and a missing C1 as one output of 1.
  if (power.from.empty()) power.from = {0};
  if (power.to.empty()) power.to = {1};
  // qvMakePowerFunction refuses lists of different lengths, so the shorter one decides. With C0
  // missing and three numbers in C1, one output is left.
  const std::size_t count = std::min(power.from.size(), power.to.size());
  power.from.resize(count);
  power.to.resize(count);
  return qvMakePowerFunction(std::move(power));
}

qvFunctionRef qvPDFFunction::MakeStitched() const {
  const std::vector<qvInterval> domain = qvMakeIntervals(Domain);
  qvStitchedFunction stitched{domain.empty() ? qvInterval() : domain[0],
                              qvMakeIntervals(Range),
                              {},
                              {Bounds.begin(), Bounds.end()},
                              qvMakeIntervals(Encode)};
  for (const qvVariant& value : Functions.GetValues()) {
    const auto function = qvLoadPart<qvPDFFunction>(value, GetSource(), "Function");
    if (!function) return {};
    // The part's program is shared, not copied, and may be null, which the maker checks. Reset on
    // a part doesn't reach this function, so whoever changes a part calls Reset here too.
    stitched.functions.push_back(function->Prepare());
  }
  return qvMakeStitchedFunction(std::move(stitched));
}

bool qvPDFFunction::Evaluate(std::span<const float> input, std::span<float> output) const {
  const qvFunctionRef& program = Prepare();
  // Longer spans are fine: the program reads and writes one set of values from the front and
  // leaves the rest alone.
  if (!program || input.size() < program->GetInputCount() ||
      output.size() < program->GetOutputCount())
    return false;
  program->Evaluate(input.data(), output.data());
  return true;
}
