/*
 * Makes the functions that records carry, out of procedures and function dictionaries. A procedure
 * is either spelled out as calculator text, type 4, or run at the points of a grid to give
 * samples, type 0; both start from the same kind of Domain and Range. Running it goes through the
 * operand stack, where its results are read, held to the space's ranges and dropped again.
 * Dictionaries of types 0, 2 and 3 are read key by key, the parts of type 3 recursively.
 */
#include "psinterpreter/graphics/functions.h"

#include <algorithm>
#include <unordered_map>

#include "platform/text.h"
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/files/file.h"
#include "psinterpreter/objects/conversions.h"

namespace {

// The name under which a calculator function knows what the element runs; empty when it doesn't.
std::string_view CalculatorName(psInterpreter& ps, const psObject& element) {
  constexpr std::string_view only_for_the_interpreter[] = {"bind", "clear", "srand", "=",
                                                           "==",   "{",     "}"};
  // The entry's own name is answered, so an alias of "add" still gives "add", while an "add" that
  // the program has redefined as a procedure gives nothing.
  const psObject* value = element.Is(psType::Name) ? ps.Lookup(element.AsName()) : &element;
  if (!element.IsExecutable() || !value || !value->Is(psType::Operator)) return {};
  const psOperatorEntry& entry = value->AsOperator();
  const bool is_known = (entry.flags & psOperatorEntry::Calculator) &&
                        std::ranges::count(only_for_the_interpreter, entry.name) == 0;
  return is_known ? entry.name : std::string_view();
}

bool AppendProcedureText(psInterpreter& ps, const psObject& procedure, int depth,
                         std::string& text) {
  constexpr int deepest = 32;
  constexpr std::size_t longest = 1 << 16;
  // The bound on depth also ends the recursion for an array that contains itself.
  if (!procedure.IsProcedure() || depth > deepest) return false;
  text += '{';
  std::size_t branches = 0;  // procedures just before, which only `if` and `ifelse` may take
  for (const psObject& element : procedure.AsArray()) {
    // A procedure held in several places is written out at each, so the text can outgrow the
    // objects by far.
    if (text.size() > longest) return false;
    const std::string_view name = CalculatorName(ps, element);
    if (element.Is(psType::Array)) {
      if (!AppendProcedureText(ps, element, depth + 1, text)) return false;
      ++branches;
    } else if (std::exchange(branches, 0) != (name == "if" ? 1u : name == "ifelse" ? 2u : 0u)) {
      // Procedures must stand directly before their operator: {a} {b} ifelse finds a count of 2
      // and passes, but in {a} 1 if the number already finds 1 where 0 is due.
      return false;
    } else if (element.Is(psType::Real)) {
      // Without an exponent, which functions don't know, and with the nine digits of a float.
      const double value = element.AsNumber();
      // The first digit that counts lies at floor(log10), so 123.25 gets 8 - 2 = 6 decimals and
      // 0.5 gets 8 + 1 = 9. Zero has no logarithm and is set apart.
      const int decimals =
          value == 0 ? 1 : 8 - static_cast<int>(std::floor(std::log10(std::fabs(value))));
      WriteNumber(text, value, NumberFormat::Fixed(std::max(decimals, 1)));
      // At least one decimal was asked for, so there is a point to stop at: 0.500000000 becomes
      // 0.5, and 2.0 stays a real.
      while (text.back() == '0' && text[text.size() - 2] != '.')
        text.pop_back();
    } else if (element.Is(psType::Integer) || element.Is(psType::Boolean)) {
      text += psObjectToText(element);
    } else if (name.empty()) {
      return false;
    } else {
      text += name;
    }
    text += ' ';
  }
  text += '}';
  return branches == 0;
}

// Lays down what both kinds of tint function share: 0 to 1 for each input, and the space's own
// bounds as Range. The caller adds the data and its charge.
std::shared_ptr<psFunction> NewTintFunction(psMemory& memory, int type, int inputs,
                                            const psColorSpace& space) {
  const auto outputs = static_cast<std::size_t>(space.components);
  auto function = std::make_shared<psFunction>();
  function->FunctionType = type;
  function->charge =
      psCharge(memory, sizeof(psFunction) + 16 * (static_cast<std::size_t>(inputs) + outputs));
  for (int i = 0; i < 2 * inputs; ++i)
    function->Domain.push_back(i % 2);
  for (std::size_t i = 0; i < outputs; ++i)
    function->Range.insert(function->Range.end(),
                           {space.RangeOf(i).first, space.RangeOf(i).second});
  return function;
}

// A function that several others name is read once.
class FunctionReader {
 public:
  explicit FunctionReader(psInterpreter& ps) : ps_(ps) {}

  // A dictionary enters known_ when it has been read to its end, so one that contains itself isn't
  // found there, and Level ends the recursion with a limitcheck.
  psFunctionRef Read(const psDict& keys) {
    if (const auto known = known_.find(&keys); known != known_.end()) return known->second;
    const Limits::Level level(ps_.Memory().GetLimits());
    if (!level) psThrow(psErrorCode::LimitCheck);

    auto function = std::make_shared<psFunction>();
    function->charge = psCharge(ps_.Memory(), sizeof(psFunction));
    function->FunctionType = keys.Get("FunctionType").AsInteger();
    function->Order = keys.GetInteger("Order", 1);
    function->N = keys.GetNumber("N", 1);
    for (const auto& [key, member] : number_lists) {
      *function.*member = psNumbers(keys, key);
      function->charge.Add((*function.*member).size() * sizeof(double));
    }
    if (function->Domain.empty() || function->Domain.size() % 2 != 0)
      psThrow(psErrorCode::RangeCheck);
    if (function->FunctionType == 0) {
      ReadSamples(keys, *function);
    } else if (function->FunctionType == 3) {
      const psObject parts = keys.Get("Functions");
      function->charge.Add(parts.AsArray().size() * sizeof(psFunctionRef));
      for (const psObject& part : parts.AsArray())
        function->Functions.push_back(Read(part.AsDict()));
    } else if (function->FunctionType != 2) {
      // Type 2 needs no more than the lists and N. Type 4 is refused here too; such functions come
      // from psCalculatorFunction.
      psThrow(psErrorCode::RangeCheck);
    }
    return known_[&keys] = std::move(function);
  }

 private:
  static constexpr std::pair<std::string_view, std::vector<double> psFunction::*> number_lists[] = {
      {"Domain", &psFunction::Domain}, {"Range", &psFunction::Range},
      {"Encode", &psFunction::Encode}, {"Decode", &psFunction::Decode},
      {"C0", &psFunction::C0},         {"C1", &psFunction::C1},
      {"Bounds", &psFunction::Bounds}};

  void ReadSamples(const psDict& keys, psFunction& function) {
    function.BitsPerSample = keys.Get("BitsPerSample").AsInteger();
    if (function.BitsPerSample < 1 || function.BitsPerSample > 32) psThrow(psErrorCode::RangeCheck);
    // Range must have been read by now, as half its length is the number of outputs. 8 bits, three
    // outputs and a Size of [256] make 6144 bits, or 768 bytes. A double doesn't wrap round for
    // huge sizes, so the comparison below still refuses them.
    double bits = function.BitsPerSample * static_cast<double>(function.Range.size() / 2);
    for (const psObject& size : keys.Get("Size").AsArray()) {
      if (size.AsInteger() < 1) psThrow(psErrorCode::RangeCheck);
      function.Size.push_back(size.AsInteger());
      bits *= size.AsInteger();
    }
    if (!(bits / 8 < static_cast<double>(ps_.Settings().memory))) psThrow(psErrorCode::LimitCheck);
    const auto bytes = static_cast<std::uint64_t>(std::ceil(bits / 8));
    function.data = psReadDataSource(keys.Get("DataSource"), function.charge, bytes);
    if (function.data.size() < bytes) psThrow(psErrorCode::RangeCheck);
  }

  psInterpreter& ps_;
  std::unordered_map<const psDict*, psFunctionRef> known_;
};

}  // namespace

std::optional<std::string> psProcedureToText(psInterpreter& ps, const psObject& procedure) {
  std::string text;
  if (!AppendProcedureText(ps, procedure, 0, text)) return std::nullopt;
  return text;
}

psFunctionRef psCalculatorFunction(psInterpreter& ps, const psObject& procedure, int inputs,
                                   const psColorSpace& space) {
  const std::optional<std::string> text = psProcedureToText(ps, procedure);
  if (!text) return nullptr;
  const auto function = NewTintFunction(ps.Memory(), 4, inputs, space);
  function->charge.Add(text->size());
  function->data.assign(text->begin(), text->end());
  return function;
}

psFunctionRef psSampledFunction(psInterpreter& ps, const psObject& procedure, int inputs,
                                const psColorSpace& space) {
  constexpr int most_inputs = 16;
  constexpr double most_points = 10'000;
  if (inputs > most_inputs) psThrow(psErrorCode::LimitCheck);
  // One input gives 256 points, two give 100 x 100 and three 21 x 21 x 21 = 9261. The division by
  // size - 1 below needs at least 2, so from 14 inputs on the total passes most_points, up to
  // 65536 for 16.
  const int size = std::clamp(static_cast<int>(std::pow(most_points, 1.0 / inputs)), 2, 256);
  const auto points = static_cast<int>(std::lround(std::pow(size, inputs)));

  const auto function = NewTintFunction(ps.Memory(), 0, inputs, space);
  function->BitsPerSample = 8;
  function->Size.assign(static_cast<std::size_t>(inputs), size);
  function->charge.Add(static_cast<std::uint64_t>(points * space.components));
  std::vector<float> values(static_cast<std::size_t>(inputs));
  for (int point = 0; point < points; ++point) {
    // The number of the point is read as digits to the base of size, the first input changing
    // fastest, as type 0 samples are ordered. With size 21, point 43 gives 1/20, 2/20 and 0.
    int rest = point;
    for (float& value : values) {
      value = static_cast<float>(rest % size) / static_cast<float>(size - 1);
      rest /= size;
    }
    psAppendColorBytes(function->data, psRunOnValues(ps, procedure, values, space), space);
  }
  return function;
}

std::vector<float> psRunOnValues(psInterpreter& ps, const psObject& procedure,
                                 std::span<const float> inputs, const psColorSpace& space) {
  // Taken before the inputs are pushed. From 5 operands, a procedure that keeps its one input
  // under three results ends at 9, and max(3, 9 - 5) drops 4. One that has eaten into older
  // operands still has its results dropped.
  const std::size_t depth = ps.Count();
  for (const float input : inputs)
    ps.PushReal(input);
  ps.Call(procedure.Executable());
  const std::vector<float> results = psColorOnStack(ps, space);
  // Some procedures leave their inputs below the results.
  ps.Drop(std::max(results.size(), ps.Count() - std::min(depth, ps.Count())));
  return results;
}

std::vector<float> psColorOnStack(psInterpreter& ps, const psColorSpace& space) {
  std::vector<float> values;
  for (const psObject& value : ps.Operands(static_cast<std::size_t>(space.components))) {
    const auto [least, greatest] = space.RangeOf(values.size());
    values.push_back(static_cast<float>(std::clamp(value.AsNumber(), least, greatest)));
  }
  return values;
}

void psAppendColorBytes(Bytes& bytes, std::span<const float> values, const psColorSpace& space) {
  for (std::size_t i = 0; i < values.size(); ++i) {
    const auto [least, greatest] = space.RangeOf(i);
    // The value must lie within its range, as psColorOnStack sees to, or the cast would wrap
    // round. In a range from 0 to 1, 0.5 gives 127.5 and rounds to 128.
    bytes.push_back(
        static_cast<std::uint8_t>(std::lround(255 * (values[i] - least) / (greatest - least))));
  }
}

psFunctionRef psReadFunction(psInterpreter& ps, const psObject& dictionary) {
  return FunctionReader(ps).Read(dictionary.AsDict());
}

Bytes psReadDataSource(const psObject& source, psCharge& charge, std::uint64_t most) {
  if (source.Is(psType::String)) {
    Bytes bytes;
    psAppendCharged(bytes, source.AsBytes(), charge);
    return bytes;
  }
  psFile& file = source.AsFile();
  if (file.Position()) file.SetPosition(0);
  Bytes bytes = file.ReadAll(charge, most);
  file.Settle();
  return bytes;
}
