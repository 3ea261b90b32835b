// The functions of CUPS that printing calls, under their own names.
#pragma once

#include <cups/cups.h>
#include <cups/pwg.h>

#include "platform/system/shared_library.h"

// Holds the shared library of CUPS together with members for its functions, in one instance that
// the first Get() makes and later calls hand out again. Callers ask IsComplete() first and then
// call through the members.
class qvCupsLibrary {
  // Comes before the functions, since members are set up in the order of their declaration.
  qvSharedLibrary library_{FOLVANE_LIB_CUPS};

 public:
  static const qvCupsLibrary& Get() {
    // C++ initialises this once, even when several threads arrive together.
    static const qvCupsLibrary library;
    return library;
  }
  // None of them may be called otherwise.
  bool IsComplete() const { return library_.IsComplete(); }

  FOLVANE_FUNCTION(cupsAddOption);
  FOLVANE_FUNCTION(cupsCancelDestJob);
  FOLVANE_FUNCTION(cupsCopyDestInfo);
  FOLVANE_FUNCTION(cupsCreateDestJob);
  FOLVANE_FUNCTION(cupsFindDestDefault);
  FOLVANE_FUNCTION(cupsFindDestSupported);
  FOLVANE_FUNCTION(cupsFinishDestDocument);
  FOLVANE_FUNCTION(cupsFreeDestInfo);
  FOLVANE_FUNCTION(cupsFreeDests);
  FOLVANE_FUNCTION(cupsFreeOptions);
  FOLVANE_FUNCTION(cupsGetDestMediaByIndex);
  FOLVANE_FUNCTION(cupsGetDestMediaCount);
  FOLVANE_FUNCTION(cupsGetDestMediaDefault);
  FOLVANE_FUNCTION(cupsGetDests2);
  FOLVANE_FUNCTION(cupsLastErrorString);
  FOLVANE_FUNCTION(cupsServer);
  FOLVANE_FUNCTION(cupsStartDestDocument);
  FOLVANE_FUNCTION(cupsWriteRequestData);
  FOLVANE_FUNCTION(httpClose);
  FOLVANE_FUNCTION(httpConnect2);
  FOLVANE_FUNCTION(ippGetCount);
  FOLVANE_FUNCTION(ippGetRange);
  FOLVANE_FUNCTION(ippGetResolution);
  FOLVANE_FUNCTION(ippGetString);
  FOLVANE_FUNCTION(ippPort);
  FOLVANE_FUNCTION(pwgMediaForPWG);
};
