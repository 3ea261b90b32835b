#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/execution/resources.h"

namespace {

constexpr auto missing = psOperatorNotImplemented;

constexpr psOperatorEntry font_operators[] = {
    {"ashow", missing},
    {"awidthshow", missing},
    {"charpath", missing},
    {"composefont", missing},
    {"cshow", missing},
    {"currentfont", missing},
    {"definefont", missing},
    {"findencoding", missing},
    {"findfont", missing},
    {"glyphshow", missing},
    {"kshow", missing},
    {"makefont", missing},
    {"rootfont", missing},
    {"scalefont", missing},
    {"selectfont", missing},
    {"setcachedevice", missing},
    {"setcachedevice2", missing},
    {"setcharwidth", missing},
    {"setfont", missing},
    {"show", missing},
    {"SharedFontDirectory", missing},
    {"stringwidth", missing},
    {"undefinefont", missing},
    {"widthshow", missing},
    {"xshow", missing},
    {"xyshow", missing},
    {"yshow", missing},
};

}  // namespace

void psInstallFonts(psInterpreter& ps) {
  ps.fonts = std::make_unique<psFontMachinery>();
  ps.DefineOperators(*ps.Dicts().systemdict, font_operators);
  for (const char* name : {"StandardEncoding", "ISOLatin1Encoding", "CEEncoding", "WindowsEncoding",
                           "SymbolEncoding", "ZapfEncoding"}) {
    const std::vector<psObject> names(256, ps.Name(".notdef"));
    ps.Dicts().systemdict->Put(name, ps.Memory().NewArray(names).WithAccess(psAccess::ReadOnly));
  }
}
