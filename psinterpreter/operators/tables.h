// The operators, one constant table for each subject, and the little that their files share.
#pragma once

#include <span>
#include <vector>

#include "psinterpreter/execution/interpreter.h"

using psOperatorTable = std::span<const psOperatorEntry>;

psOperatorTable psStackOperators();
psOperatorTable psMathOperators();
psOperatorTable psCompositeOperators();
psOperatorTable psDictionaryOperators();
psOperatorTable psControlOperators();
psOperatorTable psConversionOperators();
psOperatorTable psMemoryOperators();
psOperatorTable psParameterOperators();
psOperatorTable psResourceOperators();
psOperatorTable psFileOperators();
psOperatorTable psMiscellaneousOperators();
psOperatorTable psMarkOperators();
psOperatorTable psGStateOperators();
psOperatorTable psMatrixOperators();
psOperatorTable psPathOperators();
psOperatorTable psPaintingOperators();
psOperatorTable psColorOperators();
psOperatorTable psRenderingOperators();
psOperatorTable psPageOperators();
psOperatorTable psPaperOperators();

// All of the above: those of systemdict.
inline constexpr psOperatorTable (*psOperatorTables[])() = {
    psStackOperators,    psMathOperators,       psCompositeOperators,     psDictionaryOperators,
    psControlOperators,  psConversionOperators, psMemoryOperators,        psParameterOperators,
    psResourceOperators, psFileOperators,       psMiscellaneousOperators, psMarkOperators,
    psGStateOperators,   psMatrixOperators,     psPathOperators,          psPaintingOperators,
    psColorOperators,    psRenderingOperators,  psPageOperators,          psPaperOperators};

// The entries of errordict, in the order of the codes.
psOperatorTable psErrorHandlers();
// DefineResource and the others of the category Generic.
psOperatorTable psGenericCategoryOperators();
void psFillParameters(psInterpreter& ps, psDict& distiller_parameters);
void psStatusDictFill(psInterpreter& ps);

// The stacks as arrays, with the bottom first.
std::vector<psObject> psExecutionStack(psInterpreter& ps);
std::vector<psObject> psDictionaryStack(psInterpreter& ps);

void psSetPageDevice(psInterpreter& ps, const psDict& request);
void psShowPage(psInterpreter& ps);
// In points; 0 by 0 for an unknown name.
psPoint psPaperSize(std::string_view name);
// The first name for paper of so many points; empty when there is none.
std::string_view psPaperName(psPoint size);
void psPushProduct(psInterpreter& ps);
// `copy` for two gstate objects.
void psCopyGState(const psObject& source, const psObject& target);

// Answer the object, or throw invalidaccess.
inline const psObject& psReadable(const psObject& object) {
  if (!object.IsReadable()) psThrow(psErrorCode::InvalidAccess);
  return object;
}
inline const psObject& psWritable(const psObject& object) {
  if (!object.IsWritable()) psThrow(psErrorCode::InvalidAccess);
  return object;
}
// Arrays and strings are copied to the beginning of the target and answer that part; rangecheck
// when it is too short.
psObject psCopyIntoArray(const psObject& array, std::span<const psObject> elements);
psObject psCopyIntoString(const psObject& string, std::string_view text);

// For operators whose operands mean nothing here.
template <std::size_t count>
void psDropOperands(psInterpreter& ps) {
  ps.Drop(count);
}
template <std::int32_t... values>
void psPushIntegers(psInterpreter& ps) {
  (ps.PushInteger(values), ...);
}
template <bool value>
void psPushBoolean(psInterpreter& ps) {
  ps.PushBoolean(value);
}
inline void psPushMark(psInterpreter& ps) {
  ps.Push(psObject::Mark());
}
inline void psClearToMark(psInterpreter& ps) {
  ps.Drop(ps.CountToMark() + 1);
}

// Short forms for the rows.
inline constexpr std::uint8_t psCalculator = psOperatorEntry::Calculator;
inline constexpr std::uint8_t psWeak = psOperatorEntry::Weak;

inline bool psIsWeakOperator(const psObject& object) {
  return object.Is(psType::Operator) && (object.AsOperator().flags & psWeak);
}
