#include "managed/inside/services.h"

namespace Varkel::Folvane::Inside {

namespace {

class Services final : public IqvDocumentServices {
 public:
  // ---- DOCX ----

  // ---- XPS ----

  // ---- Excel ----

  // ---- RTF, text and HTML ----

  // ---- PostScript ----

  // ---- Printing ----
};

}  // namespace

const IqvDocumentServices& EngineServices() {
  static const Services services;
  return services;
}

}  // namespace Varkel::Folvane::Inside
