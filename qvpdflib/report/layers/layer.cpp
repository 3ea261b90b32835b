/*
 * Holds the attribute table of a layer and keeps its values consistent. A changed or loaded value
 * first passes through Settle, which replaces what makes no sense and turns the view state into
 * the object's hidden flag. ViewState says how the document opens, CurrentViewState what holds
 * now; setting the former overwrites the latter, not the other way round. Changes of ViewState go
 * on to the default configuration through FollowLayer, and changes there come back through
 * SetOpensShown.
 */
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

// The default of ZoomMax and the upper limit of ZoomMin; a larger ZoomMax is left as it is.
constexpr float most_zoom = 10000;

}  // namespace

bool qvIsListedValue(const Attribute& row, const qvString& text) {
  const std::u16string wanted = text.ToWide();
  std::u16string_view left = row.Values;
  while (!left.empty()) {
    left.remove_prefix(1);  // the slash
    // With "/ON/OFF", "ON" is compared and cut off, which leaves "/OFF" for the next round. At the
    // last value find gives npos, and substr takes all the rest.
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
  // Not left to the base constructor: while that runs, virtual calls such as GetAttributeTable
  // don't reach this class yet.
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
      {.Id = 1, .Name = u"LayerID", .Type = text, .Options = AttributeIsReadOnly, .HelpString = id_help, .Access = qvAccessMember<&qvLayer::id_>()},
      {.Id = 2, .Name = u"DisplayName", .Type = text, .HelpString = id_help, .Access = qvAccessMember<&qvLayer::display_name_>()},
      {.Id = 3, .Name = u"Creator", .Type = text, .Default = u"Varkel_layer_engine2", .HelpString = help, .Access = qvAccessMember<&qvLayer::creator_>()},
      {.Id = 4, .Name = u"CreatorSubType", .Type = text, .Default = u"Artwork", .HelpString = help, .Values = u"/Artwork/Technical", .Access = qvAccessMember<&qvLayer::creator_subtype_>()},
      {.Id = ExportState, .Name = u"ExportState", .Type = text, .Default = u"ON", .HelpString = help, .Values = on_off, .Access = qvAccessMember<&qvLayer::export_state_>()},
      {.Id = ViewState, .Name = u"ViewState", .Type = text, .Default = u"ON", .HelpString = help, .Values = on_off, .Access = qvAccessMember<&qvLayer::view_state_>()},
      {.Id = 7, .Name = u"Lang", .Type = text, .Default = u"en-US", .HelpString = help, .Access = qvAccessMember<&qvLayer::language_>()},
      {.Id = 8, .Name = u"PreferredLang", .Type = text, .Default = u"OFF", .HelpString = help, .Access = qvAccessMember<&qvLayer::is_preferred_language_>()},
      {.Id = ZoomMin, .Name = u"ZoomMin", .Type = AttributeType::Single, .HelpString = help, .Access = qvAccessMember<&qvLayer::least_zoom_>()},
      {.Id = ZoomMax, .Name = u"ZoomMax", .Type = AttributeType::Single, .Default = static_cast<std::int32_t>(most_zoom), .HelpString = help, .Access = qvAccessMember<&qvLayer::greatest_zoom_>()},
      {.Id = 11, .Name = u"SubTypePrint", .Type = text, .Default = u"Watermark", .HelpString = help, .Values = u"/Trapping/PrintersMarks/Watermark/Print", .Access = qvAccessMember<&qvLayer::print_subtype_>()},
      {.Id = PrintState, .Name = u"PrintState", .Type = text, .Default = u"ON", .HelpString = help, .Values = on_off, .Access = qvAccessMember<&qvLayer::print_state_>()},
      {.Id = 13, .Name = u"UserType", .Type = text, .Default = u"Org", .HelpString = help, .Values = u"/Ind/Ttl/Org", .Access = qvAccessMember<&qvLayer::user_type_>()},
      {.Id = 14, .Name = u"UserName", .Type = text, .Default = u"VARKEL", .HelpString = help, .Access = qvAccessMember<&qvLayer::user_name_>()},
      {.Id = 15, .Name = u"SubTypePageElement", .Type = text, .Default = u"L", .HelpString = help, .Values = u"/HF/FG/BG/L", .Access = qvAccessMember<&qvLayer::page_element_>()},
      {.Id = CurrentViewState, .Name = u"CurrentViewState", .Type = text, .Default = u"ON", .Options = AttributeIsNotSaved, .HelpString = help, .Values = on_off, .Access = qvAccessMember<&qvLayer::current_view_state_>()},
      Rows::ObjectTypeOf(qvObjectTypeLayer)};
  // clang-format on
  static const AttributeTable table(rows);
  // Rows and table are static, so all layers share them and the table is built only once.
  return table;
}

// What doesn't make sense is replaced, and what follows from the value follows.
void qvLayer::Settle(const Attribute& attribute) {
  switch (attribute.Id) {
    case ZoomMin:
      // The test is negated so that NaN, for which both comparisons fail, is replaced as well.
      if (!(least_zoom_ >= 0 && least_zoom_ <= most_zoom)) least_zoom_ = 0;
      return;
    case ZoomMax:
      if (!(greatest_zoom_ >= 0)) greatest_zoom_ = most_zoom;
      return;
    case CurrentViewState:
      // Case counts: "off" isn't listed, so the layer goes back to what ViewState says.
      if (!qvIsListedValue(attribute, current_view_state_)) current_view_state_ = view_state_;
      break;
    default:
      qvKeepListedValue(*this, attribute);
      if (attribute.Id != ViewState) return;
      // A new ViewState discards a CurrentViewState that differed. Set to "Off", it has just
      // become the default "ON", so the layer is shown.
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
  // Goes first, so that FollowLayer passes on a settled state, not the raw text.
  Settle(attribute);
  OnValueKept(attribute);
  if (attribute.Id == ViewState && GetDocument()) GetDocument()->GetLayers().FollowLayer(*this);
  return qvPDFObject::OnAttributeChanged(attribute);
}

// Loading a print or export state doesn't mark it here as set by a host, and telling the
// configuration is left to postLoad.
void qvLayer::OnAttributeLoaded(const Attribute& attribute) {
  Settle(attribute);
}

void qvLayer::postLoad() {
  qvPDFObject::postLoad();
  // Does nothing unless the document already finds this very layer by its id.
  if (GetDocument()) GetDocument()->GetLayers().FollowLayer(*this);
}

void qvLayer::SetOpensShown(bool shown) {
  // If the opening state is right already, a CurrentViewState that differs from it survives: with
  // ViewState "ON" and CurrentViewState "OFF", a call with true leaves the layer hidden.
  if (shown == OpensShown()) return;
  // The members are set directly, as a change of the attribute would call FollowLayer and write
  // back to the configuration that this call follows.
  view_state_ = current_view_state_ = qvString::FromBytes(shown ? "ON" : "OFF");
  SetHidden(shown ? 0 : -1);
}
