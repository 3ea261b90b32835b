/*
 * Holds the name and message of each error and throws errors as psError values. The table is read
 * by position, with the number of a code less one as its index, so the enumeration and the table
 * must be changed together.
 */
#include "psinterpreter/objects/error.h"

namespace {

// In the order of psErrorCode: RangeCheck is 18, and its entry is the eighteenth, at index 17.
constexpr psErrorEntry error_table[] = {
    {"configurationerror", "Errors related to configuration parameters."},
    {"dictfull", "The dictionary is not able to allow more entries."},
    {"dictstackoverflow", "The dictionary is not able to allow more entries."},
    {"dictstackunderflow", "The dictionary is empty."},
    {"execstackoverflow", "There is no more room in the executable stack."},
    {"handleerror", "Handle error"},
    {"interrupt", "Interrupt error"},
    {"invalidaccess", "Invalid access"},
    {"invalidcontext", "Invalid context"},
    {"invalidexit", "Invalid exit"},
    {"invalidfileaccess", "Invalid file access"},
    {"invalidfont", "Invalid font"},
    {"invalidid", "Invalid ID"},
    {"invalidrestore", "Invalid restore"},
    {"ioerror", "Any error related to files, including file formating, wrong encoding, etc."},
    {"limitcheck", "Limit check"},
    {"nocurrentpoint", "No current point"},
    {"rangecheck", "Numeric variable out of range."},
    {"stackoverflow", "There is no more room in the stack."},
    {"stackunderflow", "The stack is empty."},
    {"syntaxerror", "Syntax error in the postscript parser."},
    {"timeout", ""},
    {"typecheck", "PostScript object of wrong type."},
    {"undefined", "Undefined postscript object."},
    {"undefinedfilename", "File not found."},
    {"undefinedresource", "Undefined resource"},
    {"undefinedresult", "Undefined result"},
    {"unmatchedmark", "Syntax error: unmatched brackets, parenthesis, etc."},
    {"unregistered", "Unregistered"},
    {"VMerror", "VM Error"},
};
// Compares the count with the last code, so it catches a missing entry but not two that are
// swapped. VMError has to stay the last of the codes.
static_assert(std::size(error_table) == static_cast<std::size_t>(psErrorCode::VMError));

}  // namespace

void psThrow(psErrorCode code, const char* detail) {
  // The pointer is passed on without copying the text, which must outlive the handling of the
  // error.
  throw psError{code, detail};
}

void psThrowNotImplemented() {
  psThrow(psErrorCode::Undefined, "This operator is not implemented.");
}

const psErrorEntry& psDescribeError(psErrorCode code) {
  return error_table[static_cast<std::size_t>(code) - 1];
}

std::span<const psErrorEntry> psErrorTable() {
  return error_table;
}
