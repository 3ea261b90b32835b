#include "report/layers/visibility.h"

#include <algorithm>

#include "dc/pdf/pdf_dc.h"
#include "pdf/syntax/reading/source.h"
#include "report/document/report_doc.h"
#include "report/layers/document_layers.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

qvVisibility qvVisibilityOf(const qvPDFObject& object) {
  return {object.GetHidden(), object.IsVisible()};
}

qvVisibility qvVisibilityOf(const qvReportRow& row, const qvReportCell& cell) {
  return {row.GetHidden() | cell.GetHidden(), !row.IsHidden() && !cell.IsHidden()};
}

// Ends with the first that the test wants.
template <class Test>
static bool FindVisibility(const qvPDFObject& object, const Test& test) {
  if (test(qvVisibilityOf(object))) return true;
  const auto* const table = dynamic_cast<const qvTable*>(&object);
  return table && std::ranges::any_of(table->GetGrid().GetRows(), [&](const auto& row) {
           return std::ranges::any_of(row->GetCells(), [&](const auto& cell) {
             return test(qvVisibilityOf(*row, *cell));
           });
         });
}

bool qvHasVisibility(const qvPDFObject& object, const qvVisibility& visibility) {
  return FindVisibility(object, [&](const qvVisibility& one) { return one == visibility; });
}

void qvSetVisibility(qvPDFObject& object, const qvVisibility& visibility) {
  object.SetHidden(visibility.hidden);
  object.SetVisible(visibility.printed);
}

bool qvIsShown(qvReportDoc& document, const qvVisibility& visibility, LayerUse use) {
  if (visibility.IsUsual()) return true;
  if (use == LayerUse::Print) return visibility.printed;
  if (use == LayerUse::Export) return visibility.printed && !visibility.IsHidden();
  if (use == LayerUse::Picture && visibility.IsHidden()) return false;
  const qvReportDoc& top = document.topDocument();
  if (visibility.hidden == qvPDFObject::always_hidden) return top.IsEditing();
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
  const qvVariant& found = group.GetSource() ? group.GetSource()->Resolve(value, room) : value;
  const qvDictionary* const keys = found.GetDictionary();
  if (!keys) return std::nullopt;
  return qvVisibility{static_cast<std::int8_t>((*keys)["Hidden"].ToInteger()),
                      (*keys)["Visible"].ToBoolean()};
}

void qvPrepareVisibilityGroups(qvReportDoc& document) {
  for (const qvRef<qvReportPage>& page : document.GetKnownPages()) {
    for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
      if (object->IsAnnotation()) continue;
      FindVisibility(*object, [&](const qvVisibility& visibility) {
        if (!visibility.IsUsual()) document.GetLayers().GetGroup(visibility);
        return false;
      });
    }
  }
}

qvVisibleScope::qvVisibleScope(qvPdfDC& dc, const qvPDFObject& object,
                               const qvVisibility& visibility) {
  if (visibility.IsUsual() || !object.GetDocument()) return;
  dc.BeginLayer(object.GetDocument()->GetLayers().GetGroup(visibility));
  dc_ = &dc;
}

qvVisibleScope::~qvVisibleScope() {
  if (dc_) dc_->EndLayerOrTag();
}
