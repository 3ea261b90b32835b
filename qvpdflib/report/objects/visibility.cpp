/*
 * Carries the pair of hidden bits and printed flag between objects, drawing and PDF files. For
 * drawing, qvIsShown decides from the pair itself. For files, qvMakeVisibilityGroup turns it into
 * a group with usage entries for readers and a private dictionary, and qvReadVisibility restores
 * it from that dictionary alone. A qvVisibleScope opens the group when it is made and closes it
 * when it ends, so scopes must nest as the drawing does.
 */
#include "report/objects/visibility.h"

#include "dc/pdf/pdf_dc.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/syntax/reading/source.h"
#include "report/document/report_doc.h"
#include "report/objects/pdf_object.h"

qvVisibility qvVisibilityOf(const qvPDFObject& object) {
  return {object.GetHidden(), object.IsVisible()};
}

void qvSetVisibility(qvPDFObject& object, const qvVisibility& visibility) {
  object.SetHidden(visibility.hidden);
  object.SetVisible(visibility.printed);
}

// Print looks at the printed flag alone, and Export wants the object visible in both ways.
// ViewExport first drops what readers hide, then goes on like a screen, where the state of the top
// document decides and the printed flag plays no part.
bool qvIsShown(qvReportDoc& document, const qvVisibility& visibility, DrawingPurpose purpose) {
  if (visibility.IsUsual()) return true;
  if (purpose == DrawingPurpose::Print) return visibility.printed;
  if (purpose == DrawingPurpose::Export) return visibility.printed && !visibility.IsHidden();
  if (purpose == DrawingPurpose::ViewExport && visibility.IsHidden()) return false;
  const qvReportDoc& top = document.topDocument();
  if (visibility.hidden == qvPDFObject::always_hidden) return top.IsEditing();
  // The state's number picks the bit: with hidden = 2, an object is missing in state 1 and shown
  // in states 0 and 2.
  return (visibility.hidden >> static_cast<int>(top.GetReportState()) & 1) == 0;
}

// ---- In files ----

static constexpr std::string_view private_key = "FolvaneShown";

qvRef<qvPDFProperties> qvMakeVisibilityGroup(const qvVisibility& visibility) {
  const auto state = [](bool is_on) { return is_on ? "ON" : "OFF"; };
  const auto view = qvMakeRef<UsageView>();
  view->ViewState = state(!visibility.IsHidden());
  const auto print = qvMakeRef<UsagePrint>();
  print->PrintState = state(visibility.printed);
  const auto usage = qvMakeRef<qvPDFOptionalContentUsageDictionary>();
  usage->View.Set(view);
  usage->Print.Set(print);

  auto group = qvMakeRef<qvPDFProperties>();
  group->Type = "OCG";
  group->Name = qvString::FromBytes(!visibility.IsHidden() ? "Not printed"
                                    : visibility.printed   ? "Only printed"
                                                           : "Hidden");
  group->Usage.Set(usage);
  group->Set(private_key,
             qvVariant::Dictionary({{"Hidden", qvVariant::Integer(visibility.hidden)},
                                    {"Visible", qvVariant::Boolean(visibility.printed)}}));
  return group;
}

std::optional<qvVisibility> qvReadVisibility(const qvPDFProperties& group) {
  const qvVariant& value = group.Get(private_key);
  if (value.IsEmpty()) return std::nullopt;
  qvVariant room;
  // The result is a reference that may point into room, so room has to live as long as the keys
  // are read.
  const qvVariant& found = group.GetSource() ? group.GetSource()->Resolve(value, room) : value;
  const qvDictionary* const keys = found.GetDictionary();
  if (!keys) return std::nullopt;
  // Eight bits are kept and taken as signed: 255 comes back as -1.
  return qvVisibility{static_cast<std::int8_t>((*keys)["Hidden"].ToInteger()),
                      (*keys)["Visible"].ToBoolean()};
}

qvVisibleScope::qvVisibleScope(qvPdfDC& dc, const qvPDFObject& object,
                               const qvVisibility& visibility) {
  // Leaving here keeps dc_ null, and the destructor then closes nothing. The group belongs to the
  // document, so an object without one is drawn plainly.
  if (visibility.IsUsual() || !object.GetDocument()) return;
  dc.BeginLayer(object.GetDocument()->GetVisibilityGroup(visibility));
  dc_ = &dc;
}

qvVisibleScope::~qvVisibleScope() {
  if (dc_) dc_->EndLayerOrTag();
}
