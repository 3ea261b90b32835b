// Arrays and strings, and the operators that work on every composite object.
#include <cstring>

#include "psinterpreter/execution/scanner.h"
#include "psinterpreter/files/file.h"
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

std::size_t PopCount(psInterpreter& ps) {
  const std::int32_t count = ps.PopInteger();
  // Must come before the cast, which would turn -1 into a huge unsigned count.
  if (count < 0) psThrow(psErrorCode::RangeCheck);
  return static_cast<std::size_t>(count);
}

// For "[ 1 2 3 ]" the count is 3, and four objects are dropped because the mark goes too. The
// elements are read from the stack in place, so the drop has to follow the making of the array.
psObject PopArrayAboveMark(psInterpreter& ps) {
  const std::size_t count = ps.CountToMark();
  ps.MakeRoom(static_cast<std::int64_t>(count * sizeof(psObject)));
  const psObject array = ps.Memory().NewArray(ps.Operands(count));
  ps.Drop(count + 1);
  return array;
}

void CloseArray(psInterpreter& ps) {
  ps.Push(PopArrayAboveMark(ps));
}

void CloseProcedure(psInterpreter& ps) {
  ps.Push(PopArrayAboveMark(ps).Executable());
}

void Array(psInterpreter& ps) {
  // The count is read without popping it, so room is made while the operand is still on the stack.
  // The product is formed in 64 bits, as a large count times the object size may not fit in 32.
  ps.MakeRoom(ps.Top().AsInteger() * std::int64_t{sizeof(psObject)});
  ps.Push(ps.Memory().NewArray(ps.PopInteger()));
}

void String(psInterpreter& ps) {
  ps.MakeRoom(ps.Top().AsInteger());
  ps.Push(ps.Memory().NewString(ps.PopInteger()));
}

void ScratchString(psInterpreter& ps) {
  ps.Push(ps.Memory().NewString(128));
}

void PackedArray(psInterpreter& ps) {
  // With the count popped first, the operands that follow are exactly the elements.
  const std::size_t count = PopCount(ps);
  const psObject array = ps.Memory().NewArray(ps.Operands(count));
  ps.Drop(count);
  ps.Push(array.Packed());
}

void SetPacking(psInterpreter& ps) {
  ps.registers.modes.packing = ps.PopBoolean();
}

void CurrentPacking(psInterpreter& ps) {
  ps.PushBoolean(ps.registers.modes.packing);
}

void PushAll(psInterpreter& ps, std::span<const psObject> objects) {
  for (const psObject& object : objects)
    ps.Push(object);
}

void Aload(psInterpreter& ps) {
  const psObject array = psReadable(ps.Pop(psType::Array));
  // Asks at once for the elements and for the array that goes on top of them, ahead of the first
  // push.
  ps.Reserve(array.Length() + 1);
  PushAll(ps, array.AsArray());
  ps.Push(array);
}

void Astore(psInterpreter& ps) {
  const psObject array = ps.Pop(psType::Array);
  // The array has been popped, so the operands now on top are its elements. They are copied out of
  // the stack before being dropped.
  psCopyIntoArray(array, ps.Operands(array.Length()));
  ps.Drop(array.Length());
  ps.Push(array);
}

psObject CopyInto(const psObject& target, const psObject& source) {
  if (source.Type() != target.Type()) psThrow(psErrorCode::TypeCheck);
  psReadable(source);
  return target.Is(psType::String) ? psCopyIntoString(target, source.AsText())
                                   : psCopyIntoArray(target, source.AsArray());
}

void Copy(psInterpreter& ps) {
  // A number on top asks for copies of the objects below it: "1 2 2 copy" leaves 1 2 1 2. Any
  // other object is the target of a copy from the composite beneath it.
  if (ps.Top().IsNumber()) {
    const std::span<const psObject> originals = ps.Operands(PopCount(ps));
    ps.Reserve(originals.size());
    return PushAll(ps, originals);
  }
  const psObject target = ps.Pop(), source = ps.Pop();
  if (target.Is(psType::Dict)) {
    psWritable(target).AsDict().PutAll(psReadable(source).AsDict());
  } else if (target.Is(psType::GState)) {
    psCopyGState(source, target);
  } else {
    // Pushes the part of the target that was filled, which may be shorter than the target. The
    // other branches push the target itself.
    return ps.Push(CopyInto(target, source));
  }
  ps.Push(target);
}

// A negative index turns into a huge unsigned number, so the one comparison catches both ends: for
// length 3, -1 and 3 both raise rangecheck.
std::size_t CheckedIndex(const psObject& index, std::size_t length) {
  const auto place = static_cast<std::size_t>(index.AsInteger());
  if (place >= length) psThrow(psErrorCode::RangeCheck);
  return place;
}

void Get(psInterpreter& ps) {
  // The result overwrites the container's place on the stack, and dropping the key leaves it on
  // top. When a lookup fails, both operands are still in place.
  const std::span<psObject> operands = ps.Operands(2);
  psObject& container = operands[0];
  const psObject& key = operands[1];
  psReadable(container);
  if (container.Is(psType::Array)) {
    container = container.AsArray()[CheckedIndex(key, container.Length())];
  } else if (container.Is(psType::Dict)) {
    const psObject* value = container.AsDict().Find(key);
    if (!value) psThrow(psErrorCode::Undefined);
    container = *value;
  } else {
    const ByteView bytes = container.AsBytes();
    container = psObject::Integer(bytes[CheckedIndex(key, bytes.size())]);
  }
  ps.Drop(1);
}

void Put(psInterpreter& ps) {
  const std::span<const psObject> operands = ps.Operands(3);
  const psObject &container = psWritable(operands[0]), &key = operands[1], &value = operands[2];
  if (container.Is(psType::Array)) {
    container.Set(key.AsInteger(), value);
  } else if (container.Is(psType::Dict)) {
    container.AsDict().Put(key, value);
  } else {
    const std::span<std::uint8_t> bytes = container.AsBytes();
    // The cast keeps the low eight bits, so 321 is stored as 65.
    bytes[CheckedIndex(key, bytes.size())] = static_cast<std::uint8_t>(value.AsInteger());
  }
  ps.Drop(3);
}

void GetInterval(psInterpreter& ps) {
  ps.Require(3);
  // Initialisers in one declaration run from left to right, so the count, which lies on top, is
  // popped first.
  const std::int32_t count = ps.PopInteger(), index = ps.PopInteger();
  ps.Push(psReadable(ps.Pop()).Interval(index, count));
}

void PutInterval(psInterpreter& ps) {
  ps.Require(3);
  const psObject source = ps.Pop();
  const std::int32_t index = ps.PopInteger();
  // The interval shares its storage with the popped string or array, so writing into it changes
  // the original and nothing needs to be pushed.
  CopyInto(ps.Pop().Interval(index, source.Length()), source);
}

void Length(psInterpreter& ps) {
  const psObject object = ps.Pop();
  if (object.Is(psType::Name)) return ps.PushInteger(std::ssize(object.AsText()));
  ps.PushInteger(object.Is(psType::Dict) ? object.AsDict().Length() : object.Length());
}

template <bool anchored>
void Search(psInterpreter& ps) {
  ps.Require(2);
  const std::string_view wanted = ps.Pop(psType::String).AsText();
  const psObject string = psReadable(ps.Pop(psType::String));
  const std::string_view text = string.AsText();
  // The anchored form searches no more than the first wanted.size() bytes, so a match can start
  // only at 0. A text shorter than the wanted string doesn't match.
  const std::size_t found = psFindText(anchored ? text.substr(0, wanted.size()) : text, wanted);
  if (found == text.npos) {
    ps.Push(string);
    return ps.PushBoolean(false);
  }
  // Searching (abbc) for (bb) gives start 1 and end 3. The stack then holds (c), (bb), (a) and
  // true; the anchored form leaves out the part before the match, which is empty.
  const auto start = static_cast<std::int64_t>(found), end = start + std::ssize(wanted);
  ps.Push(string.Interval(end, string.Length() - end));
  ps.Push(string.Interval(start, end - start));
  if (!anchored) ps.Push(string.Interval(0, start));
  ps.PushBoolean(true);
}

void Token(psInterpreter& ps) {
  psObject source = psReadable(ps.Pop());
  const bool is_file = source.Is(psType::File);
  const auto token = is_file ? psNextToken(ps, source.AsFile()) : psNextToken(ps, source);
  // What source holds after the scan is pushed as the rest of the string, beneath the token. A
  // file keeps its own position, so nothing is pushed for it. Without a token the answer is false
  // alone.
  if (token && !is_file) ps.Push(source);
  if (token) ps.Push(*token);
  ps.PushBoolean(token.has_value());
}

constexpr psOperatorEntry composite_operators[] = {
    {"[", psPushMark},
    {"]", CloseArray},
    {"{", psPushMark, psCalculator},
    {"}", CloseProcedure, psCalculator},
    {"array", Array},
    {"string", String},
    {"=string", ScratchString},
    {"packedarray", PackedArray},
    {"setpacking", SetPacking},
    {"currentpacking", CurrentPacking},
    {"aload", Aload},
    {"astore", Astore},
    {"copy", Copy, psCalculator},
    {"get", Get},
    {"put", Put},
    {"getinterval", GetInterval},
    {"putinterval", PutInterval},
    {"length", Length},
    {"search", Search<false>},
    {"anchorsearch", Search<true>},
    {"token", Token},
};

}  // namespace

psOperatorTable psCompositeOperators() {
  return composite_operators;
}

psObject psCopyIntoArray(const psObject& array, std::span<const psObject> elements) {
  const psObject* first = psWritable(array).AsArray().data();
  const psObject part = array.Interval(0, std::ssize(elements));
  // The two may be parts of one array.
  const bool backwards = std::greater<>()(first, elements.data());
  // When the target starts later in memory, copying runs from the end. Moving elements 0 to 2 to
  // places 1 to 3 of one array writes place 3 first, so no element is overwritten before it is
  // read.
  for (std::uint32_t i = 0; i < part.Length(); ++i) {
    const std::uint32_t index = backwards ? part.Length() - 1 - i : i;
    part.Set(index, elements[index]);
  }
  return part;
}

psObject psCopyIntoString(const psObject& string, std::string_view text) {
  std::uint8_t* first = psWritable(string).AsBytes().data();
  const psObject part = string.Interval(0, std::ssize(text));
  // memmove allows both texts to lie in one string. An empty text is skipped, since its pointer
  // may be null, which memmove doesn't permit even for zero bytes.
  if (!text.empty()) std::memmove(first, text.data(), text.size());
  return part;
}
