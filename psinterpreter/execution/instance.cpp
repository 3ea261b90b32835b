/*
 * Lets callers use an interpreter through a psInstance, with numbers as answers where the
 * interpreter throws a psError. psiCreate comes first, as the calls that work on an interpreter
 * fail without one. psiAddInput gathers bytes, which psiReadComments looks at and psiRun uses up
 * by handing them to RunJob as a file. Strings and single objects take the same way through
 * RunJob, and operands can be passed in and out between the runs. What goes wrong in a job is left
 * in the instance's `failure`, with -1 as the answer.
 */
#include "psinterpreter/execution/instance.h"

#include <algorithm>

#include "psinterpreter/execution/comments.h"
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/execution/scanner.h"
#include "psinterpreter/files/sources.h"
#include "psinterpreter/objects/conversions.h"

namespace {

// Runs work that can fail outside of any job, where there is no errordict to ask.
template <class Work>
int Guarded(psInstance& instance, Work work) {
  if (!instance.interpreter) return -1;
  instance.failure.reset();
  try {
    work(*instance.interpreter);
  } catch (const psError& error) {
    instance.failure = psFailure::Of(error);
  }
  // `work` may also store a failure itself, as the jobs do with RunJob's answer; both ways end in
  // -1.
  return instance.failure ? -1 : 0;
}

// What a job has named ends on terminals, and in texts that must be UTF-8.
std::string Printable(std::string_view text) {
  constexpr std::size_t longest = 200;
  std::string printable(text.substr(0, longest));
  std::ranges::replace_if(
      printable, [](unsigned char byte) { return byte < ' ' || byte > '~'; }, '?');
  return printable;
}

std::uint64_t HeaderWord(std::span<const std::uint8_t> file, std::size_t index) {
  std::uint64_t value = 0;
  // The lowest byte comes first: 01 02 00 00 gives 513. With 64 bits the sum of two such words
  // cannot wrap.
  for (std::size_t i = 4; i-- > 0;)
    value = value << 8 | file[4 * index + i];
  return value;
}

bool HasBinaryHeader(std::span<const std::uint8_t> file) {
  constexpr std::uint64_t signature = 0xC6D3D0C5;
  return file.size() >= 12 && HeaderWord(file, 0) == signature;
}

int OperandCount(const psInstance& instance, int result) {
  return result < 0 ? result : static_cast<int>(instance.interpreter->Count());
}

}  // namespace

psFailure psFailure::Of(const psError& error) {
  const psErrorEntry& entry = psDescribeError(error.code);
  return {std::string(entry.name), "", std::string(error.detail ? error.detail : entry.message)};
}

std::string psFailure::Describe() const {
  return Printable(name) + (command.empty() ? "" : " in " + Printable(command)) +
         (message.empty() ? "" : ": " + message);
}

psInstance::psInstance() = default;
psInstance::~psInstance() = default;

std::span<const std::uint8_t> psProgramSection(std::span<const std::uint8_t> file) {
  if (!HasBinaryHeader(file)) return file;
  const std::uint64_t start = std::min<std::uint64_t>(HeaderWord(file, 1), file.size());
  // In a file of 100 bytes with start 30 and length 90, the section is the last 70 bytes.
  return file.subspan(start, std::min(HeaderWord(file, 2), file.size() - start));
}

bool psIsProgramCut(std::span<const std::uint8_t> file) {
  constexpr std::uint64_t miscounted = 16;
  // With 100 bytes, 30 and 80 make 110, which is let pass; 30 and 90 make 120, above 116, and the
  // program counts as cut.
  return HasBinaryHeader(file) &&
         HeaderWord(file, 1) + HeaderWord(file, 2) > file.size() + miscounted;
}

int psiCreate(psInstance& instance) {
  try {
    // The new interpreter is built before it replaces the old one, so a psError here leaves the
    // old one in place.
    instance.interpreter =
        std::make_unique<psInterpreter>(instance.client, instance.mode, instance.settings);
  } catch (const psError& error) {
    instance.failure = psFailure::Of(error);
    return -1;
  }
  return 0;
}

int psiAddInput(psInstance& instance, std::span<const std::uint8_t> bytes) {
  if (!instance.interpreter) return -1;
  instance.input.insert(instance.input.end(), bytes.begin(), bytes.end());
  return 0;
}

int psiReadComments(psInstance& instance, psDSCInfo& comments) {
  return Guarded(instance, [&](psInterpreter& ps) {
    auto& job = ps.Memory().New<psBytesFile>(ps.Memory(), instance.input);
    const psDSCInfo before = std::exchange(ps.document_info, {});
    ps.document_info.is_eps = psIsEncapsulated(job.Window());
    // psReadComment takes the document's comments from the job's file only, so the register must
    // be set before the scanner starts.
    ps.registers.job = psObject::File(&job);
    psNextToken(ps, job);  // reads the comments before it
    ps.registers.job = {};
    comments = std::exchange(ps.document_info, before);
  });
}

int psiRun(psInstance& instance) {
  return Guarded(instance, [&](psInterpreter& ps) {
    // Takes the input away: a second psiRun without new input has an empty job.
    auto& job = ps.Memory().New<psBytesFile>(ps.Memory(), std::exchange(instance.input, {}));
    ps.document_info.is_eps = psIsEncapsulated(job.Window());
    ps.registers.job = psObject::File(&job);
    ps.registers.enabled_rest = 0;
    instance.failure = ps.RunJob(ps.registers.job.Executable(), job.Window().size());
    ps.registers.job = {};
  });
}

int psiExecString(psInstance& instance, std::string_view text) {
  return OperandCount(instance, Guarded(instance, [&](psInterpreter& ps) {
                        instance.failure =
                            ps.RunJob(ps.Memory().NewString(text).Executable(), text.size());
                      }));
}

int psiExecObject(psInstance& instance, const psObject& object) {
  return OperandCount(instance, Guarded(instance, [&](psInterpreter& ps) {
                        instance.failure = ps.RunJob(object, 0);
                      }));
}

int psiPushValue(psInstance& instance, const psObject& value) {
  return Guarded(instance, [&](psInterpreter& ps) { ps.Push(value); });
}

std::optional<psObject> psiPopValue(psInstance& instance) {
  std::optional<psObject> value;
  Guarded(instance, [&](psInterpreter& ps) {
    value = ps.Pop();
    // The value is no longer on the operand stack, so one with storage is handed to Keep before
    // the caller gets it.
    if (value->Storage()) ps.Keep(*value);
  });
  return value;
}

int psiGetMatrix(psInstance& instance, qvMatrix& matrix, bool relative) {
  matrix = {};
  // A current matrix that is the identity is answered with -1 too, and `failure` is not touched
  // then.
  if (!instance.interpreter || instance.interpreter->GState().ctm.IsIdentity()) return -1;
  return Guarded(instance, [&](psInterpreter& ps) {
    const psGState& state = ps.GState();
    matrix =
        relative ? psInverse(state.ctm).Then(psInverse(state.device->default_matrix)) : state.ctm;
  });
}

int psiSetMatrix(psInstance& instance, const qvMatrix& matrix) {
  return Guarded(instance, [&](psInterpreter& ps) { ps.GState().ctm = matrix; });
}

int psiReset(psInstance& instance) {
  instance.input.clear();
  // Without an interpreter, clearing the input is all there is to do, and that counts as success.
  return instance.interpreter ? psiCreate(instance) : 0;
}

int psiDestroy(psInstance& instance) {
  if (!instance.interpreter) return -1;
  // The client hears of the end while the interpreter and its output still exist.
  instance.interpreter->Output().Client().OnJobEnd();
  instance.interpreter.reset();
  return 0;
}
