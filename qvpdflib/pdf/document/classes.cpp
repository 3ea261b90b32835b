#include "pdf/document/classes.h"

#include "pdf/document/catalog.h"
#include "pdf/document/hyperlink.h"
#include "pdf/document/usage.h"
#include "pdf/syntax/classtable.h"

namespace {

template <class T>
void AddNew(qvPDFClassTable& classes, std::string_view type_name) {
  if (!classes.Knows(type_name)) classes.Add<T>(type_name);
}

// Stands in for a category of resources whose own class isn't there: it keeps everything.
template <ResourceType type>
class PlainResource : public qvPDFResource {
 public:
  ResourceType GetResourceType() const override { return type; }
};

}  // namespace

void qvAddDocumentClasses(qvPDFClassTable& classes) {
  AddNew<qvPDFCatalog>(classes, "Catalog");
  AddNew<qvPDFAnnot>(classes, "Annotation");
  AddNew<qvPDFAnnotBorder>(classes, "Border");
  AddNew<qvPDFHyperLink>(classes, "HyperLink");
  AddNew<qvPDFHyperLinkURL>(classes, "HyperLinkURL");
  AddNew<qvPDFHyperLinkBookmark>(classes, "HyperLinkBookmark");

  AddNew<UsageCreatorInfo>(classes, "CreatorInfo");
  AddNew<UsageLanguage>(classes, "Language");
  AddNew<UsageExport>(classes, "Export");
  AddNew<UsageZoom>(classes, "Zoom");
  AddNew<UsagePrint>(classes, "Print");
  AddNew<UsageView>(classes, "View");
  AddNew<UsageUser>(classes, "User");
  AddNew<UsagePageElement>(classes, "PageElement");

  AddNew<PlainResource<ResourceType::Font>>(classes, "Font");
  AddNew<PlainResource<ResourceType::Pattern>>(classes, "Pattern");
  AddNew<PlainResource<ResourceType::XObject>>(classes, "Image");
  AddNew<PlainResource<ResourceType::ColorSpace>>(classes, "ColorSpace");
  AddNew<PlainResource<ResourceType::ExtGState>>(classes, "ExtGState");
  AddNew<PlainResource<ResourceType::Properties>>(classes, "Properties");
  AddNew<PlainResource<ResourceType::Shading>>(classes, "Shading");
}
