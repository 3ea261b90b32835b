#include "report/layers/layer.h"

#include "report/document/report_doc.h"
#include "report/layers/document_layers.h"
#include "report/model/factory.h"
#include "report/objects/pdf_object_rows.h"

namespace {

enum LayerRow : std::uint16_t {
  ExportState = 5,
  ViewState = 6,
  ZoomMin = 9,
  ZoomMax = 10,
  PrintState = 12,
  CurrentViewState = 16
};

constexpr float most_zoom = 10000;

}  // namespace

bool qvIsListedValue(const Attribute& row, const qvString& text) {
  const std::u16string wanted = text.ToWide();
  std::u16string_view left = row.Values;
  while (!left.empty()) {
    left.remove_prefix(1);  // the slash
    const std::u16string_view value = left.substr(0, left.find(u'/'));
    if (value == wanted) return true;
    left.remove_prefix(value.size());
  }
  return false;
}

void qvKeepListedValue(qvObject& object, const Attribute& row) {
  if (row.Values.empty() || row.Id == AttributeId::ObjectType) return;
  if (qvIsListedValue(row, row.Access.get(object, row).ToString())) return;
  row.Access.set(object, row, qvDefaultValue(row));
}

qvLayer::qvLayer(qvReportDoc* document) : qvPDFObject(qvObjectTypeLayer, document) {
  qvLayer::Init();
}

const AttributeTable& qvLayer::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  constexpr auto text = AttributeType::QVString;
  constexpr std::u16string_view help = u"Object reference";
  constexpr std::u16string_view id_help = u"The identifier of this layer";
  constexpr std::u16string_view on_off = u"/ON/OFF";
  // clang-format off
  static constexpr Attribute rows[] = {
      Rows::WithDefault(Rows::Name, u"Layer"),
      {1, 0, u"LayerID", text, {}, AttributeIsReadOnly, id_help, {}, qvAccessMember<&qvLayer::id_>()},
      {2, 0, u"DisplayName", text, {}, 0, id_help, {}, qvAccessMember<&qvLayer::display_name_>()},
      {3, 0, u"Creator", text, u"Varkel_layer_engine2", 0, help, {}, qvAccessMember<&qvLayer::creator_>()},
      {4, 0, u"CreatorSubType", text, u"Artwork", 0, help, u"/Artwork/Technical", qvAccessMember<&qvLayer::creator_subtype_>()},
      {ExportState, 0, u"ExportState", text, u"ON", 0, help, on_off, qvAccessMember<&qvLayer::export_state_>()},
      {ViewState, 0, u"ViewState", text, u"ON", 0, help, on_off, qvAccessMember<&qvLayer::view_state_>()},
      {7, 0, u"Lang", text, u"en-US", 0, help, {}, qvAccessMember<&qvLayer::language_>()},
      {8, 0, u"PreferredLang", text, u"OFF", 0, help, {}, qvAccessMember<&qvLayer::is_preferred_language_>()},
      {ZoomMin, 0, u"ZoomMin", AttributeType::Single, 0, 0, help, {}, qvAccessMember<&qvLayer::least_zoom_>()},
      {ZoomMax, 0, u"ZoomMax", AttributeType::Single, static_cast<std::int32_t>(most_zoom), 0, help, {}, qvAccessMember<&qvLayer::greatest_zoom_>()},
      {11, 0, u"SubTypePrint", text, u"Watermark", 0, help, u"/Trapping/PrintersMarks/Watermark/Print", qvAccessMember<&qvLayer::print_subtype_>()},
      {PrintState, 0, u"PrintState", text, u"ON", 0, help, on_off, qvAccessMember<&qvLayer::print_state_>()},
      {13, 0, u"UserType", text, u"Org", 0, help, u"/Ind/Ttl/Org", qvAccessMember<&qvLayer::user_type_>()},
      {14, 0, u"UserName", text, u"VARKEL", 0, help, {}, qvAccessMember<&qvLayer::user_name_>()},
      {15, 0, u"SubTypePageElement", text, u"L", 0, help, u"/HF/FG/BG/L", qvAccessMember<&qvLayer::page_element_>()},
      {CurrentViewState, 0, u"CurrentViewState", text, u"ON", AttributeIsNotSaved, help, on_off, qvAccessMember<&qvLayer::current_view_state_>()},
      Rows::ObjectTypeOf(qvObjectTypeLayer)};
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

// What doesn't make sense is replaced, and what follows from the value follows.
void qvLayer::Settle(const Attribute& attribute) {
  switch (attribute.Id) {
    case ZoomMin:
      if (!(least_zoom_ >= 0 && least_zoom_ <= most_zoom)) least_zoom_ = 0;
      return;
    case ZoomMax:
      if (!(greatest_zoom_ >= 0)) greatest_zoom_ = most_zoom;
      return;
    case CurrentViewState:
      if (!qvIsListedValue(attribute, current_view_state_)) current_view_state_ = view_state_;
      break;
    default:
      qvKeepListedValue(*this, attribute);
      if (attribute.Id != ViewState) return;
      current_view_state_ = view_state_;
  }
  SetHidden(current_view_state_.IsEqualA("ON") ? 0 : -1);
}

// Said once, these two no longer follow the view state.
void qvLayer::OnValueKept(const Attribute& attribute) {
  has_own_print_state_ |= attribute.Id == PrintState;
  has_own_export_state_ |= attribute.Id == ExportState;
}

HRESULT qvLayer::OnAttributeChanged(const Attribute& attribute) {
  Settle(attribute);
  OnValueKept(attribute);
  if (attribute.Id == ViewState && GetDocument()) GetDocument()->GetLayers().FollowLayer(*this);
  return qvPDFObject::OnAttributeChanged(attribute);
}

void qvLayer::OnAttributeLoaded(const Attribute& attribute) {
  Settle(attribute);
}

void qvLayer::postLoad() {
  qvPDFObject::postLoad();
  if (GetDocument()) GetDocument()->GetLayers().FollowLayer(*this);
}

void qvLayer::SetOpensShown(bool shown) {
  if (shown == OpensShown()) return;
  view_state_ = current_view_state_ = qvString::FromBytes(shown ? "ON" : "OFF");
  SetHidden(shown ? 0 : -1);
}
