// A font of a document: which glyph, which width and which character stand behind a code.
#pragma once

#include "pdf/syntax/resource.h"

class qvPDFFont : public qvPDFResource {
 public:
  ResourceType GetResourceType() const override { return ResourceType::Font; }
};
