// Reading, writing and running files, and printing to the standard output.
#include "platform/system/plain_folder.h"
#include "platform/text.h"
#include "psinterpreter/files/filters.h"
#include "psinterpreter/files/named_files.h"
#include "psinterpreter/files/sources.h"
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/objects/description.h"
#include "psinterpreter/operators/tables.h"

namespace {

psFile& PopInput(psInterpreter& ps) {
  psFile& file = ps.Pop().AsFile();
  if (!file.CanRead()) psThrow(psErrorCode::InvalidAccess);
  return file;
}

psFile& PopOutput(psInterpreter& ps) {
  psFile& file = ps.Pop().AsFile();
  if (!file.CanWrite()) psThrow(psErrorCode::InvalidAccess);
  // Writing to a closed file is an I/O error, unlike the access error for a file that was never
  // open to output. PopInput doesn't ask whether the file is closed.
  if (file.IsClosed()) psThrow(psErrorCode::IOError);
  return file;
}

// Only files that can be read again know about positions.
psFile& PopPositionable(psInterpreter& ps) {
  psFile& file = ps.Pop().AsFile();
  if (!file.Position()) psThrowNotImplemented();
  return file;
}

// ---- Opening and closing

void File(psInterpreter& ps) {
  ps.Require(2);
  // The access string is on top and the name below it, so they come off in that order.
  const std::string_view access = ps.Pop(psType::String).AsText();
  ps.Push(psObject::File(&psOpenNamedFile(ps, ps.Pop(psType::String).AsText(), access)));
}

void Run(psInterpreter& ps) {
  // The file is only handed over as an executable object; its program runs after this operator has
  // returned.
  ps.Schedule(
      psObject::File(&psOpenNamedFile(ps, ps.Pop(psType::String).AsText(), "r")).Executable());
}

void CurrentFile(psInterpreter& ps) {
  ps.Push(ps.CurrentFile());
}

void CloseFile(psInterpreter& ps) {
  psFile& file = ps.Pop().AsFile();
  file.Settle();
  file.Close();
}

void Status(psInterpreter& ps) {
  const psObject subject = ps.Pop();
  // A file answers with one boolean. A name answers with four numbers and true, or with false
  // alone when there is no such file.
  if (subject.Is(psType::File)) return ps.PushBoolean(!subject.AsFile().IsClosed());
  const auto status = qvGetPlainFileStatus(ps.Settings().folder, subject.AsText());
  if (status) {
    // The size goes out twice: a file of 1000 bytes gives 1000 1000, then the two times.
    for (const std::int64_t number :
         {status->size, status->size, status->last_read, status->last_written})
      ps.PushInteger(number);
  }
  ps.PushBoolean(status.has_value());
}

template <std::size_t operands>
void RefuseFileAccess(psInterpreter& ps) {
  // Missing operands are reported ahead of the refusal, so each name in the table states how many
  // it takes.
  ps.Require(operands);
  psThrow(psErrorCode::InvalidFileAccess);
}

void Filter(psInterpreter& ps) {
  const std::string_view name = ps.Pop(psType::Name).AsText();
  psDict* parameters = nullptr;
  // This filter may have its parameters directly on the stack. For "source 0 (END) /SubFileDecode"
  // the string comes off first and the count next, and both go into a new dictionary, so
  // psOpenFilter sees one form only.
  if (name == "SubFileDecode" && ps.TopIs(psType::String)) {
    const psObject mark = ps.Pop(), count = ps.Pop();
    parameters = &ps.Memory().NewDict();
    parameters->Put("EODString", mark);
    parameters->Put("EODCount", count);
    // A dictionary below the count is dropped unread; the two operands above it are used instead.
    if (ps.TopIs(psType::Dict)) ps.Drop(1);
  } else if (ps.TopIs(psType::Dict)) {
    parameters = &ps.PopDict();
  }
  if (name.ends_with("Encode")) psThrowNotImplemented();
  // The source is the deepest operand and comes off last. The parameters stay null when none were
  // given.
  ps.Push(psObject::File(&psOpenFilter(ps, name, psOpenSource(ps, ps.Pop()), parameters)));
}

// Takes systemdict off only if it is still the current dictionary. A program that has ended it
// already, or has begun others above it, keeps its dictionary stack as it is.
void LeaveEexec(psInterpreter& ps, const psFrame&) {
  if (&ps.CurrentDict() == ps.Dicts().systemdict) ps.EndAllAbove(ps.DictStack().size() - 1);
}

void ResumeEexec(psInterpreter& ps, psFrame& frame) {
  LeaveEexec(ps, frame);
  ps.PopFrame();
}

// The same clean-up serves both ways out: when the frame is resumed, and when it is left early,
// where nothing resumes it.
constexpr psFrameKind eexec_frame = {"eexec", ResumeEexec, psFrameKind::Role::Plain, LeaveEexec};

void Eexec(psInterpreter& ps) {
  // Opening comes first, so a source that can't be opened leaves neither a frame nor a dictionary
  // behind. The frame must go in before the text is scheduled: it then lies below the text and
  // gets its turn once that has run out.
  psFile& text = psOpenEexec(ps, psOpenSource(ps, ps.Pop()));
  ps.PushFrame(eexec_frame);
  ps.Begin(*ps.Dicts().systemdict);
  ps.Schedule(psObject::File(&text).Executable());
}

// ---- Reading

void Read(psInterpreter& ps) {
  psFile& file = PopInput(ps);
  const int byte = file.Read();
  file.Settle();
  // At the end of the file nothing but false is pushed; otherwise the byte lies below true.
  if (byte != psFile::end_of_file) ps.PushInteger(byte);
  ps.PushBoolean(byte != psFile::end_of_file);
}

// What a fill function reports to ReadIntoString: how many bytes of the room it filled, and
// whether the data ended before it was done.
struct Filled {
  std::size_t count;
  bool has_met_end;
};

Filled FillWithBytes(psFile& file, std::span<std::uint8_t> room) {
  if (room.empty()) psThrow(psErrorCode::RangeCheck);
  const std::size_t count = file.Read(room);
  // A short read is taken for the end of the file. With room for 16, 10 bytes give {10, true},
  // while 16 give {16, false} even if nothing follows them.
  return {count, count < room.size()};
}

Filled FillFromDigits(psFile& file, std::span<std::uint8_t> room) {
  if (room.empty()) psThrow(psErrorCode::RangeCheck);
  // The first digit of a pair waits here; -1 says that none is waiting.
  int high = -1;
  for (std::size_t count = 0; count < room.size();) {
    const int character = file.Read();
    if (character == psFile::end_of_file) return {count, true};
    const int digit = HexDigitValue(character);
    // Whatever isn't a hexadecimal digit is skipped, even between the two digits of a pair.
    if (digit < 0) continue;
    if (high < 0) {
      high = digit;
    } else {
      // "41" becomes 4 << 4 | 1 = 65, and the exchange makes way for the next pair.
      room[count++] = static_cast<std::uint8_t>(std::exchange(high, -1) << 4 | digit);
    }
  }
  return {room.size(), false};
}

// The room may be empty here, unlike in the other two: an empty line still fits.
Filled FillWithLine(psFile& file, std::span<std::uint8_t> room) {
  for (std::size_t count = 0;; ++count) {
    const int character = file.Peek();
    if (character == psFile::end_of_file) return {count, true};
    const bool ends_line = character == '\r' || character == '\n';
    // The line end is recognised before the room is measured, so a line exactly as long as the
    // string fits. The character that is too much has only been peeked at and stays in the file.
    if (!ends_line && count == room.size()) psThrow(psErrorCode::RangeCheck);
    file.Consume(1);
    // A carriage return with a line feed behind it is one line end, not two.
    if (character == '\r' && file.Peek() == '\n') file.Consume(1);
    if (ends_line) return {count, false};
    room[count] = static_cast<std::uint8_t>(character);
  }
}

template <Filled (*fill)(psFile&, std::span<std::uint8_t>)>
void ReadIntoString(psInterpreter& ps) {
  ps.Require(2);
  // A string that can't be written to is refused before the file loses any bytes.
  const psObject string = psWritable(ps.Pop(psType::String));
  psFile& file = PopInput(ps);
  const Filled filled = fill(file, string.AsBytes());
  file.Settle();
  // The result is the filled front part of the string, not all of it.
  ps.Push(string.Interval(0, static_cast<std::int64_t>(filled.count)));
  ps.PushBoolean(!filled.has_met_end);
}

void FlushFile(psInterpreter& ps) {
  psFile& file = ps.Pop().AsFile();
  // Input is read to its end and thrown away; for output there is nothing to do here.
  if (!file.CanWrite()) file.SkipToEnd();
}

void ResetFile(psInterpreter& ps) {
  psFile& file = ps.Pop().AsFile();
  if (file.Position() && !file.IsClosed()) file.SetPosition(0);
}

void BytesAvailable(psInterpreter& ps) {
  const ByteView rest = PopPositionable(ps).Available(1);
  // Nothing left is reported as -1, not as 0.
  ps.PushInteger(rest.empty() ? -1 : std::ssize(rest));
}

void FilePosition(psInterpreter& ps) {
  ps.PushInteger(*PopPositionable(ps).Position());
}

void SetFilePosition(psInterpreter& ps) {
  const std::int32_t position = ps.PopInteger();
  PopPositionable(ps).SetPosition(position);
}

// ---- Writing

void Write(psInterpreter& ps) {
  // Only the low 8 bits are written: 321 comes out as 65.
  const auto byte = static_cast<std::uint8_t>(ps.PopInteger());
  PopOutput(ps).Write({&byte, 1});
}

void WriteString(psInterpreter& ps) {
  const ByteView bytes = psReadable(ps.Pop()).AsBytes();
  PopOutput(ps).Write(bytes);
}

void WriteHexString(psInterpreter& ps) {
  constexpr std::uint8_t digits[] = "0123456789abcdef";
  Bytes text;
  for (const std::uint8_t byte : psReadable(ps.Pop()).AsBytes())
    text.insert(text.end(), {digits[byte >> 4], digits[byte & 15]});
  PopOutput(ps).Write(text);
}

void Print(psInterpreter& ps) {
  psStdoutWrite(ps, psReadable(ps.Pop(psType::String)).AsText());
}

void PrintText(psInterpreter& ps, const psObject& object) {
  psStdoutWrite(ps, psObjectToText(object) + '\n');
}

void PrintSyntax(psInterpreter& ps, const psObject& object) {
  psDescribeObject(object, [&](std::string_view piece) {
    psStdoutWrite(ps, piece);
    // A large array is printed in many pieces, so the time is checked after each and not just once
    // per object.
    ps.CheckTime();
  });
  psStdoutWrite(ps, "\n");
}

template <void (*print)(psInterpreter&, const psObject&)>
void PrintTop(psInterpreter& ps) {
  print(ps, ps.Pop());
}

template <void (*print)(psInterpreter&, const psObject&)>
void PrintStack(psInterpreter& ps) {
  // Prints from the top downwards and leaves the stack as it was.
  for (std::size_t depth = 0; depth < ps.Count(); ++depth) {
    print(ps, ps.Top(depth));
    ps.CheckTime();
  }
}

void SetObjectFormat(psInterpreter& ps) {
  // The format is one of the modes that save keeps and restore brings back.
  ps.registers.modes.object_format = ps.PopInteger();
}

void CurrentObjectFormat(psInterpreter& ps) {
  ps.PushInteger(ps.registers.modes.object_format);
}

constexpr psOperatorEntry file_operators[] = {
    {"file", File},
    {"run", Run},
    {"currentfile", CurrentFile},
    {"closefile", CloseFile},
    {"status", Status},
    {"deletefile", RefuseFileAccess<1>},
    {"renamefile", RefuseFileAccess<2>},
    {"filenameforall", RefuseFileAccess<3>},
    {"filter", Filter},
    {"eexec", Eexec},
    {"read", Read},
    {"readstring", ReadIntoString<FillWithBytes>},
    {"readhexstring", ReadIntoString<FillFromDigits>},
    {"readline", ReadIntoString<FillWithLine>},
    {"flushfile", FlushFile},
    {"resetfile", ResetFile},
    {"bytesavailable", BytesAvailable},
    {"fileposition", FilePosition},
    {"setfileposition", SetFilePosition},
    {"write", Write},
    {"writestring", WriteString},
    {"writehexstring", WriteHexString},
    {"flush", psDropOperands<0>},
    {"print", Print},
    {"=", PrintTop<PrintText>, psCalculator},
    {"==", PrintTop<PrintSyntax>, psCalculator},
    {"stack", PrintStack<PrintText>},
    {"pstack", PrintStack<PrintSyntax>},
    {"setobjectformat", SetObjectFormat},
    {"currentobjectformat", CurrentObjectFormat},
    {"printobject", psOperatorNotImplemented},
    {"writeobject", psOperatorNotImplemented},
};

}  // namespace

psOperatorTable psFileOperators() {
  return file_operators;
}
