// The errors of the language. An operator that fails throws a psError; the executor puts its
// operands back and hands the error to errordict.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

enum class psErrorCode : std::uint8_t {
  ConfigurationError = 1,
  DictFull,
  DictStackOverflow,
  DictStackUnderflow,
  ExecStackOverflow,
  HandleError,
  Interrupt,
  InvalidAccess,
  InvalidContext,
  InvalidExit,
  InvalidFileAccess,
  InvalidFont,
  InvalidId,
  InvalidRestore,
  IOError,
  LimitCheck,
  NoCurrentPoint,
  RangeCheck,
  StackOverflow,
  StackUnderflow,
  SyntaxError,
  Timeout,
  TypeCheck,
  Undefined,
  UndefinedFileName,
  UndefinedResource,
  UndefinedResult,
  UnmatchedMark,
  Unregistered,
  VMError,
};

struct psError {
  psErrorCode code;
  const char* detail = nullptr;  // a constant text in place of the code's own message
};

[[noreturn]] void psThrow(psErrorCode code, const char* detail = nullptr);
// Programs see it as `undefined`.
[[noreturn]] void psThrowNotImplemented();

struct psErrorEntry {
  std::string_view name;
  std::string_view message;
};
const psErrorEntry& psDescribeError(psErrorCode code);
// In the order of the codes.
std::span<const psErrorEntry> psErrorTable();
