/*
 * Builds the objects that describe a print job to a script and reads such objects back into
 * JSPrintSettings. JSCreatePrintParams mixes settings of the document with fixed usual values, and
 * a script may change the result and hand it to print. Two readers share PrintSettingReader:
 * JSReadPrintParams for that object and JSReadNamedPrintArguments for one with the argument names
 * of print. Both change only some fields, so the caller fills the settings with its defaults
 * first.
 */
#include "javascript/bindings/document/print_params.h"

#include <algorithm>

#include "javascript/bindings/conversions.h"
#include "report/document/report_doc.h"

namespace {

// The number for shrinking in "pageHandling". JSCreatePrintParams hands it out and
// JSReadPrintParams compares with it, so both have to use this constant.
constexpr int handling_shrink = 3;
// Values of "interactive". Any other number, such as 1, means neither a dialog nor a silent job.
constexpr int interaction_full = 0, interaction_silent = 2;

// The names of a group, and one more property that says which of them is the usual one.
JSObject* NewPrintGroup(std::initializer_list<std::string_view> names, std::string_view property,
                        std::string_view usual, JSLocalRoots& roots) {
  // The group for "duplexType", for example, has "Simplex" and its two siblings, each holding its
  // own name, and then duplexType: "Simplex".
  JSObject* const group = JSNewNameObject(names, roots);
  group->Put(property, roots.NewString(usual), roots);
  return group;
}

JSObject* JSCreatePrintConstants(JSLocalRoots& roots) {
  JSObject* const constants = JSNewNameObject(
      {"bookletDuplexModes", "duplexTypes", "fontPolicies", "nUpPageOrders", "printContents",
       "flagValues", "rasterFlagValues", "subsets", "tileMarks", "usages"},
      roots);
  // No key of this list occurs in the one above, so the names above go on holding their own names
  // beside the groups.
  JSPutProperties(
      *constants,
      {{"bookletBindings",
        NewPrintGroup({"left", "right", "LeftTall", "RighTall"}, "bookletBindings", "Left", roots)},
       {"bookletDuplexMode", NewPrintGroup({"BothSides", "FrontSideOnly", "BackSideOnly"},
                                           "duplexMode", "BothSides", roots)},
       {"duplexType", NewPrintGroup({"Simplex", "DuplexFlipLongEdge", "DuplexFlipShortEdge"},
                                    "duplexType", "Simplex", roots)},
       {"fontPolicy",
        NewPrintGroup({"everyPage", "jobStart", "pageRange"}, "fontPolicy", "pageRange", roots)},
       {"interactionLevel", JSNewNameObject({"full", "automatic", "silent"}, roots)},
       {"handling",
        JSNewNameObject({"none", "fit", "shrink", "tileAll", "tileLarge", "nUp"}, roots)}},
      roots);
  return constants;
}

// Takes a property into a setting when it has the setting's type.
class PrintSettingReader {
 public:
  // Keeps references only, so the object and the roots have to outlive the reader. The type of the
  // setting picks the overload, and nothing is converted: the text "1" doesn't count as a number.
  PrintSettingReader(JSObject& object, JSLocalRoots& roots) : object_(object), roots_(roots) {}

  void operator()(std::string_view name, bool& setting) const {
    if (const JSValue value = Get(name); value.IsBoolean()) setting = value.AsBoolean();
  }
  // Tells whether a number was there, so that a caller can tell a given 0 from a missing property.
  bool operator()(std::string_view name, std::int32_t& setting) const {
    // The property is read once and kept, since a getter could answer differently the second time.
    const JSValue value = Get(name);
    if (value.IsNumber()) setting = JSToInt(value, roots_);
    return value.IsNumber();
  }
  void operator()(std::string_view name, qvString& setting) const {
    if (const JSValue value = Get(name); value.IsString()) setting = JSKeptText(value, roots_);
  }

 private:
  JSValue Get(std::string_view name) const { return object_.Get(name, roots_); }

  JSObject& object_;
  JSLocalRoots& roots_;
};

}  // namespace

JSObject* JSCreatePrintParamsObject(JSLocalRoots& roots) {
  // clang-format off
  return JSNewNameObject(
      {"binaryOK", "bitmapDPI", "booklet", "colorProfile", "constants", "downloadFarEastFonts",
       "DuplexType", "fileName", "firstPage", "flags", "fontPolicy", "gradientDPI", "interactive",
       "lastPage", "NumCopies", "nUpAutoRotate", "nUpNumPagesH", "nUpNumPagesV", "nUpPageBorder",
       "nUpPageOrder", "pageHandling", "pageSubset", "printAsImage", "printContent", "printerName",
       "psLevel", "rasterFlags", "reversePages", "tileLabel", "tileMark", "tileOverlap",
       "tileScale", "transparencyLevel", "userPrinterCRD", "useT1Conversion"}, roots);
  // clang-format on
}

// Starts from the object in which each property holds its own name and puts real values over the
// names. A name without a value below, such as "tileLabel", still reads as itself, while
// "colorOverride" is added as new.
JSObject* JSCreatePrintParams(qvReportDoc& document, JSLocalRoots& roots) {
  const auto text_of = [&](const qvSettingKey& key) {
    return JSStringFromQvString(document.GetSetting(key).ToString(), roots);
  };
  // The booklet object is made anew on each call, so a script that changes it doesn't affect a
  // later getPrintParams.
  JSObject* const booklet =
      JSNewObject({{"binding", 0}, {"duplexMode", 0}, {"subsetFrom", 0}, {"subsetTo", -1}}, roots);
  JSObject* const params = JSCreatePrintParamsObject(roots);
  JSPutProperties(*params,
                  {{"fileName", text_of(u"DestinationFile")},
                   {"NumCopies", document.GetPrintCopies()},
                   {"printAsImage", document.GetSetting(u"PrintAsImage").ToInteger() != 0},
                   {"printerName", text_of(u"PrinterName")},
                   {"booklet", booklet},
                   {"constants", JSCreatePrintConstants(roots)},
                   {"binaryOK", true},
                   {"bitmapDPI", 300},
                   {"colorProfile", roots.NewString("Printer/PostScript Color Management")},
                   {"colorOverride", 0},
                   {"downloadFarEastFonts", true},
                   {"duplexType", 1},
                   {"firstPage", 0},
                   {"flags", 0x4801830},
                   {"fontPolicy", 1},
                   {"gradientDPI", 150},
                   {"interactive", interaction_full},
                   {"lastPage", 0},
                   {"nUpAutoRotate", false},
                   {"nUpNumPagesH", 2},
                   {"nUpNumPagesV", 2},
                   {"nUpPageBorder", false},
                   {"nUpPageOrder", 0},
                   {"pageHandling", handling_shrink},
                   {"pageSubset", -3},
                   {"printContent", 1},
                   {"psLevel", 3},
                   {"rasterFlags", 12},
                   {"reversePages", false},
                   {"tileMark", 0},
                   {"tileOverlap", 0},
                   {"tileScale", 1},
                   {"transparencyLevel", 75},
                   {"userPrinterCRD", 0},
                   {"useT1Conversion", 0}},
                  roots);
  return params;
}

// The order of the reads matters when a getter throws, for the settings already taken stay. Given
// the unchanged answer of getPrintParams, this yields a dialog, all pages and bShrinkToFit true,
// as its pageHandling is 3.
void JSReadPrintParams(JSObject& params, JSPrintSettings& settings, JSLocalRoots& roots) {
  constexpr std::int32_t most_copies = 65535;
  const PrintSettingReader read(params, roots);
  read("printerName", settings.printerName);
  read("fileName", settings.fileName);
  read("printAsImage", settings.bPrintAsImage);
  std::int32_t interaction = interaction_full;
  // 0 gives bUI true and bSilent false, 2 gives the reverse, and 1 makes both false. Without the
  // property bSilent keeps its value and bUI becomes true.
  if (read("interactive", interaction)) settings.bSilent = interaction == interaction_silent;
  settings.bUI = interaction == interaction_full;
  read("firstPage", settings.nStart);
  read("lastPage", settings.nEnd);
  read("NumCopies", settings.copies);
  // Brings the count into 1 to 65535, whether it was just read or was there before: 0 becomes 1
  // and 70000 becomes 65535. Printing later casts it to an unsigned number, which a negative count
  // wouldn't survive.
  settings.copies = std::clamp(settings.copies, 1, most_copies);
  // Only a number decides; otherwise bShrinkToFit stays as the caller set it.
  if (std::int32_t handling = 0; read("pageHandling", handling))
    settings.bShrinkToFit = handling == handling_shrink;
  read("reversePages", settings.bReverse);
  read("duplexTypes", settings.duplex);
}

// The answer tells the caller which kind of object it has. When it is false, no setting was
// changed and the object can still be read as print parameters.
bool JSReadNamedPrintArguments(JSObject& named, JSPrintSettings& settings, JSLocalRoots& roots) {
  const PrintSettingReader reader(named, roots);
  bool has_any = false;
  const auto read = [&](std::string_view name, auto& setting) {
    // Presence counts, not type: {bUI: "x"} changes nothing but still marks the object as one of
    // named arguments. The test goes through HasProperty because the reader alone doesn't report a
    // value of the wrong type for each kind of setting.
    has_any |= named.HasProperty(roots.Heap().Name(name));
    reader(name, setting);
  };
  read("bUI", settings.bUI);
  read("nStart", settings.nStart);
  read("nEnd", settings.nEnd);
  read("bSilent", settings.bSilent);
  read("bShrinkToFit", settings.bShrinkToFit);
  read("bPrintAsImage", settings.bPrintAsImage);
  read("bReverse", settings.bReverse);
  read("bAnnotations", settings.bAnnotations);
  return has_any;
}
