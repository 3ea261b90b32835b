/*
 * Runs a user path by calling path operators through the interpreter. An array of two elements
 * whose second is a string is taken as encoded, with operands first and operator codes second; any
 * other array is executed as a procedure. A helper takes an optional matrix for the pen off the
 * stack.
 */
#include "psinterpreter/graphics/user_paths.h"

#include <algorithm>

#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/objects/conversions.h"

namespace {

struct PathOperator {
  std::string_view name;
  std::size_t operands;
};
// By their codes.
constexpr PathOperator path_operators_by_code[] = {
    {"setbbox", 4},  {"moveto", 2}, {"rmoveto", 2}, {"lineto", 2}, {"rlineto", 2},   {"curveto", 6},
    {"rcurveto", 6}, {"arc", 5},    {"arcn", 5},    {"arct", 5},   {"closepath", 0}, {"ucache", 0}};

void AppendEncoded(psInterpreter& ps, const psObject& operands, ByteView codes) {
  // A greater code says how often the next one comes.
  constexpr int repetition = 32;
  const std::vector<double> numbers = psNumbersOrEncoded(operands);
  std::span<const double> rest = numbers;
  int times = 1;
  for (const std::uint8_t code : codes) {
    if (code > repetition) {
      // The codes 35 and 3 mean three times `lineto`: 35 - 32 = 3, and the three calls use up 6
      // numbers. The count falls back to 1 after each operator.
      times = code - repetition;
      continue;
    }
    if (code >= std::size(path_operators_by_code)) psThrow(psErrorCode::TypeCheck);
    const PathOperator& entry = path_operators_by_code[code];
    // Looked up in systemdict itself, so a job's own definition of the name isn't used here.
    const psObject* const body = ps.Dicts().systemdict->Find(entry.name);
    for (; times > 0 && body; --times) {
      if (rest.size() < entry.operands) psThrow(psErrorCode::RangeCheck);
      for (const double number : rest.first(entry.operands))
        ps.PushReal(number);
      rest = rest.subspan(entry.operands);
      ps.Call(*body);
    }
    times = 1;
    ps.CheckTime();
  }
}

}  // namespace

void psAppendUserPath(psInterpreter& ps, const psObject& path) {
  const std::span<const psObject> elements = path.AsArray();
  if (elements.size() == 2 && elements[1].Is(psType::String))
    return AppendEncoded(ps, psObject(elements[0]), elements[1].AsBytes());
  ps.Call(path.Executable());
}

qvMatrix psPopPenMatrix(psInterpreter& ps) {
  // An array that isn't six numbers stays on the stack, and the answer is the identity.
  const bool has_matrix = ps.TopIs(psType::Array) && ps.Top().Length() == 6 &&
                          std::ranges::all_of(ps.Top().AsArray(), &psObject::IsNumber);
  return has_matrix ? psToMatrix(ps.Pop()) : qvMatrix();
}
