// What the engine calls of fontconfig, which is opened on first use. For the files of this folder.
#pragma once

#include <fontconfig/fontconfig.h>

#include "platform/system/shared_library.h"

class Fontconfig {
 public:
  // Null when it isn't installed.
  static const Fontconfig* Find();

  // The machine's fonts, without the rules for choosing among them: these take far longer to read.
  // The caller destroys it. May be null.
  FcConfig* LoadFonts() const;
  bool IsComplete() const { return library_.IsComplete(); }

 private:
  qvSharedLibrary library_{FOLVANE_LIB_FONTCONFIG};

 public:
  FOLVANE_FUNCTION(FcCharSetAddChar);
  FOLVANE_FUNCTION(FcCharSetCreate);
  FOLVANE_FUNCTION(FcCharSetDestroy);
  FOLVANE_FUNCTION(FcCharSetHasChar);
  FOLVANE_FUNCTION(FcCharSetMerge);
  FOLVANE_FUNCTION(FcConfigBuildFonts);
  FOLVANE_FUNCTION(FcConfigCreate);
  FOLVANE_FUNCTION(FcConfigDestroy);
  FOLVANE_FUNCTION(FcConfigGetFonts);
  FOLVANE_FUNCTION(FcConfigParseAndLoad);
  FOLVANE_FUNCTION(FcConfigParseAndLoadFromMemory);
  FOLVANE_FUNCTION(FcConfigSubstitute);
  FOLVANE_FUNCTION(FcDefaultSubstitute);
  FOLVANE_FUNCTION(FcFontMatch);
  FOLVANE_FUNCTION(FcInitLoadConfigAndFonts);
  FOLVANE_FUNCTION(FcPatternAddBool);
  FOLVANE_FUNCTION(FcPatternAddCharSet);
  FOLVANE_FUNCTION(FcPatternAddInteger);
  FOLVANE_FUNCTION(FcPatternAddString);
  FOLVANE_FUNCTION(FcPatternCreate);
  FOLVANE_FUNCTION(FcPatternDestroy);
  FOLVANE_FUNCTION(FcPatternGetBool);
  FOLVANE_FUNCTION(FcPatternGetCharSet);
  FOLVANE_FUNCTION(FcPatternGetDouble);
  FOLVANE_FUNCTION(FcPatternGetInteger);
  FOLVANE_FUNCTION(FcPatternGetString);
  FOLVANE_FUNCTION(FcWeightFromOpenType);
  FOLVANE_FUNCTION(FcWeightToOpenTypeDouble);
};

// Has somebody told fontconfig to read other files than the system's?
bool qvHasOwnFontSettings();
