// The interface for clients: create an interpreter, feed it a job, run it, destroy it. Instances
// share nothing, so each may have its own thread. Unless said otherwise the functions answer 0,
// or -1 for a failure.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/geometry.h"
#include "psinterpreter/execution/settings.h"
#include "psinterpreter/objects/object.h"

class psClient;
struct psDSCInfo;

enum class psMode {
  Calculator = 1,  // knows only the operators of calculator functions
  Picture = 2,     // ends, as a success, at the first `showpage`
  Document = 3,
};

// An error that the job didn't handle.
struct psFailure {
  std::string name;     // "typecheck"
  std::string command;  // the operator or name that met it
  std::string message;
  int page = 1;  // that was being made

  static psFailure Of(const psError& error);
  // "typecheck in add: PostScript object of wrong type."
  std::string Describe() const;
};

struct psInstance {
  psInstance();
  ~psInstance();

  psClient* client = nullptr;  // none: the output is dropped
  psMode mode = psMode::Document;
  psSettings settings = psReadInterpreterSettings();

  std::unique_ptr<psInterpreter> interpreter;  // from psiCreate to psiDestroy
  std::vector<std::uint8_t> input;
  std::optional<psFailure> failure;  // why the last call that ran something failed
};

// The program in a file: all of it, unless it begins with the binary header of an encapsulated
// file with a preview. Empty when that header points outside of the file.
std::span<const std::uint8_t> psProgramSection(std::span<const std::uint8_t> file);
// Whether the file ends before that program does. Some writers count a few bytes too many.
bool psIsProgramCut(std::span<const std::uint8_t> file);

int psiCreate(psInstance& instance);
// Nothing runs yet.
int psiAddInput(psInstance& instance, std::span<const std::uint8_t> bytes);
// What the comments at the beginning of the input say. Nothing runs, and the input stays.
int psiReadComments(psInstance& instance, psDSCInfo& comments);
// Runs the input as one job, and empties it.
int psiRun(psInstance& instance);
// Both answer how many operands there are afterwards, or -1.
int psiExecString(psInstance& instance, std::string_view text);
int psiExecObject(psInstance& instance, const psObject& object);
int psiPushValue(psInstance& instance, const psObject& value);
// Nothing when the stack is empty. The object stays good until psiReset or psiDestroy.
std::optional<psObject> psiPopValue(psInstance& instance);
// The CTM; `relative`: its inverse, then that of the default matrix. -1 for the identity.
int psiGetMatrix(psInstance& instance, qvMatrix& matrix, bool relative = false);
int psiSetMatrix(psInstance& instance, const qvMatrix& matrix);
// Makes it ready for another job, which finds nothing of the last one.
int psiReset(psInstance& instance);
int psiDestroy(psInstance& instance);
