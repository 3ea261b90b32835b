/*
 * Fills the class table that maps type names to the classes of this folder. All entries go through
 * AddNew, which passes over names that are known already, so the order in which folders are added
 * decides whose class is used. The names are what key tables give as object_type and what loading
 * code asks for, which makes their spelling part of the contract.
 */
#include "pdf/document/classes.h"

#include "pdf/document/catalog.h"
#include "pdf/document/conformance/output_intent.h"
#include "pdf/document/forms/fdf.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/document/metadata/file_specification.h"
#include "pdf/document/metadata/metadata.h"
#include "pdf/document/metadata/search.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/hyperlink.h"
#include "pdf/document/pages/geospatial.h"
#include "pdf/document/pages/measure.h"
#include "pdf/document/structure/structure.h"
#include "pdf/document/structure/user_properties.h"
#include "pdf/document/tree.h"
#include "pdf/syntax/objects/class_table.h"

namespace {

// Asks before it adds, so a second call of qvAddDocumentClasses with the same table changes
// nothing.
template <class T>
void AddNew(qvPDFClassTable& classes, std::string_view type_name) {
  if (!classes.Knows(type_name)) classes.Add<T>(type_name);
}

// Stands in for a category of resources whose own class isn't there: it keeps everything.
template <ResourceType type>
class PlainResource : public qvPDFResource {
 public:
  // The category is all that it adds to qvPDFResource. As it is a template argument, each category
  // becomes a class of its own and can be added without arguments.
  ResourceType GetResourceType() const override { return type; }
};

}  // namespace

// The names are "Action" followed by the value that the key S of an action has in PDF: /S /URI
// belongs to "ActionURI". So the spelling follows PDF, as in "ActionJavaScript", even where that
// of the class differs.
static void AddActions(qvPDFClassTable& classes) {
  AddNew<qvPDFAction>(classes, "Action");
  AddNew<qvPDFAdditionalActions>(classes, "AdditionalActions");
  // One class serves three kinds of jumps: within the document, into another file and into an
  // embedded one.
  AddNew<qvPDFActionGoTo>(classes, "ActionGoTo");
  AddNew<qvPDFActionGoTo>(classes, "ActionGoToR");
  AddNew<qvPDFActionGoTo>(classes, "ActionGoToE");
  AddNew<qvPDFActionLaunch>(classes, "ActionLaunch");
  AddNew<qvPDFActionThread>(classes, "ActionThread");
  AddNew<qvPDFActionURI>(classes, "ActionURI");
  AddNew<qvPDFActionSound>(classes, "ActionSound");
  AddNew<qvPDFActionMovie>(classes, "ActionMovie");
  AddNew<qvPDFActionHide>(classes, "ActionHide");
  AddNew<qvPDFActionNamed>(classes, "ActionNamed");
  // Sending a form and resetting it share a class as well.
  AddNew<qvPDFActionForm>(classes, "ActionSubmitForm");
  AddNew<qvPDFActionForm>(classes, "ActionResetForm");
  AddNew<qvPDFActionImportData>(classes, "ActionImportData");
  AddNew<qvPDFActionJavascript>(classes, "ActionJavaScript");
  AddNew<qvPDFActionSetOCGState>(classes, "ActionSetOCGState");
  AddNew<qvPDFActionRendition>(classes, "ActionRendition");
  AddNew<qvPDFActionTransition>(classes, "ActionTrans");
  AddNew<qvPDFActionGoTo3DView>(classes, "ActionGoTo3DView");
}

// No type name stands here twice, so no line takes a name from another and new ones can go
// wherever they fit. Renaming one means renaming it in the key tables too: the catalog's table,
// for one, asks for "AcroForm", "Bookmark" and "OCPropertiesDictionary".
void qvAddDocumentClasses(qvPDFClassTable& classes) {
  AddNew<qvPDFCatalog>(classes, "Catalog");
  AddNew<qvPDFAnnotEx>(classes, "Annotation");
  AddNew<qvPDFAnnotBorder>(classes, "Border");
  AddNew<qvPDFHyperLink>(classes, "HyperLink");
  AddNew<qvPDFHyperLinkURL>(classes, "HyperLinkURL");
  AddNew<qvPDFHyperLinkBookmark>(classes, "HyperLinkBookmark");

  AddNew<qvPDFAppearanceMK>(classes, "Characteristics");
  AddNew<qvPDFAcroFormDictionary>(classes, "AcroForm");
  AddNew<qvPDFAcroFormField>(classes, "AcroFormField");
  // Fields in form data have a class apart from the fields of the form itself, hence two names.
  AddNew<qvFDFField>(classes, "Field");
  AddNew<qvFDFDocument>(classes, "FDF");

  AddNew<qvPDFDestination>(classes, "Destination");
  AddNew<qvPDFBookmark>(classes, "Bookmark");
  AddNew<qvPDFTree>(classes, "Tree");
  AddNew<qvPDFNamesDict>(classes, "NamesDict");
  AddActions(classes);

  AddNew<qvPDFDocInfo>(classes, "DocInfo");
  AddNew<qvPDFMetadata>(classes, "Metadata");
  AddNew<qvPDFOutputIntent>(classes, "OutputIntent");
  AddNew<qvPDFDestOutputProfile>(classes, "DestOutputProfile");
  AddNew<qvPDFFileSpecification>(classes, "FileSpecification");
  AddNew<qvPDFSubFileSpecification>(classes, "SubFileSpecification");
  AddNew<qvPDFEmbeddedFile>(classes, "EmbeddedFile");
  AddNew<qvPDFEmbeddedFileParam>(classes, "EmbeddedFileParam");
  AddNew<qvPDFMacOSFileInfo>(classes, "MacOSFileInfo");
  AddNew<qvPDFSearch>(classes, "Search");
  AddNew<qvPDFIndex>(classes, "ExternalIndex");
  AddNew<qvPDFPieceInfo>(classes, "PieceInfo");
  AddNew<qvPDFSearchIndex>(classes, "SearchIndex");
  AddNew<qvPDFStructTreeRoot>(classes, "StructTreeRoot");
  AddNew<qvPDFStructTreeElement>(classes, "StructTreeElem");
  AddNew<qvPDFUserProperties>(classes, "UserProperties");
  AddNew<qvPDFUserProperty>(classes, "UserProperty");

  AddNew<qvPDFViewport>(classes, "Viewport");
  AddNew<qvPDFMeasure>(classes, "Measure");
  AddNew<qvPDFNumberFormat>(classes, "NumberFormat");
  AddNew<qvPDFCoordinateSystem>(classes, "CoordinateSystem");
  AddNew<qvPDFPtData>(classes, "PtData");
  AddNew<qvPDFTerraGoLGIDict>(classes, "LGIDict");
  AddNew<qvPDFTerraGoProjection>(classes, "Projection");
  AddNew<qvPDFTerraGoDisplay>(classes, "Display");
  AddNew<qvPDFTerraGoDatum>(classes, "Datum");
  AddNew<qvPDFTerraGoEllipsoid>(classes, "Ellipsoid");
  AddNew<qvPDFTerraGoShifDefinition>(classes, "ToWGS84");

  AddNew<qvPDFOptionalContentPropertiesDictionary>(classes, "OCPropertiesDictionary");
  AddNew<qvPDFOptionalContentConfigurationDictionary>(classes, "OCConfigurationDictionary");
  AddNew<qvPDFOptionalContentGroup>(classes, "OCG");
  AddNew<qvPDFOptionalContentMembershipDictionary>(classes, "OCMD");
  AddNew<qvPDFProperties>(classes, "Properties");
  AddNew<qvPDFUsageApplicationDictionary>(classes, "AS");
  AddNew<qvPDFOptionalContentUsageDictionary>(classes, "OCUsage");
  // From here to "PageElement" the names are the bare keys of a layer's usage dictionary. Words as
  // common as "View" or "Print" are thereby taken for the whole table.
  AddNew<UsageCreatorInfo>(classes, "CreatorInfo");
  AddNew<UsageLanguage>(classes, "Language");
  AddNew<UsageExport>(classes, "Export");
  AddNew<UsageZoom>(classes, "Zoom");
  AddNew<UsagePrint>(classes, "Print");
  AddNew<UsageView>(classes, "View");
  AddNew<UsageUser>(classes, "User");
  AddNew<UsagePageElement>(classes, "PageElement");

  // These six take effect only where no class was added under the name before. A folder with a
  // fuller class for fonts, say, has to come before this call to be sure of its place.
  AddNew<PlainResource<ResourceType::Font>>(classes, "Font");
  AddNew<PlainResource<ResourceType::Pattern>>(classes, "Pattern");
  // "Image" stands for all XObjects, forms included: qvAppearanceForms loads appearances under
  // this name and expects a qvPDFResource, so whatever class takes it must derive from that.
  AddNew<PlainResource<ResourceType::XObject>>(classes, "Image");
  AddNew<PlainResource<ResourceType::ColorSpace>>(classes, "ColorSpace");
  AddNew<PlainResource<ResourceType::ExtGState>>(classes, "ExtGState");
  AddNew<PlainResource<ResourceType::Shading>>(classes, "Shading");
}
