/*
 * Keeps one configuration as a set of text attributes and turns its lists of ids into layers, and
 * back. When an attribute is changed, the value first goes through qvKeepListedValue, then the
 * document's layers follow if it was the base state, ON or OFF, and last the text is parsed to
 * tell whether it can be read as a whole. Loading skips the last two steps for each attribute, and
 * postLoad has the layers follow once. In the other direction, Switch and AddToOrder rewrite the
 * texts when a layer changes. Parsing looks layers up through the document at each call, so
 * without a document the lists of layers come out empty.
 */
#include "report/layers/layer_config.h"

#include <algorithm>

#include "pdf/syntax/reading/lexer.h"
#include "report/document/report_doc.h"
#include "report/layers/document_layers.h"
#include "report/objects/pdf_object_rows.h"

namespace {

// The table and the switch in OnAttributeChanged share these ids, so they agree on what each row
// is. Rows 1, 2, 6 and 8 are plain numbers in the table because nothing here branches on them.
enum ConfigRow : std::uint16_t {
  BaseState = 3,
  On = 4,
  Off = 5,
  Order = 7,
  RadioGroups = 9,
  Locked = 10,
  AutoStates = 11
};

std::string ItemOf(const qvLayer& layer) {
  return '(' + layer.GetLayerID().ToUTF8() + ')';
}

// Layers with the ids a and b give "[(a) (b)]". No layers give an empty text instead of "[]".
qvString ListOf(const std::vector<qvLayer*>& layers) {
  std::string items;
  for (const qvLayer* const layer : layers)
    items += items.empty() ? ItemOf(*layer) : ' ' + ItemOf(*layer);
  return qvString::FromUTF8(items.empty() ? items : '[' + items + ']');
}

}  // namespace

qvLayerConfig::qvLayerConfig(qvReportDoc* document) : qvPDFObject(qvObjectTypeLayer, document) {
  qvLayerConfig::Init();
  SetName(qvString::FromWide(u"Cfg"));
}

// The table is built at the first call and shared by all configurations, so the address of a row
// stays the same. ConfigName is marked read-only here; SetConfigName sets the member directly.
const AttributeTable& qvLayerConfig::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  using Config = qvLayerConfig;
  constexpr auto text = AttributeType::QVString;
  constexpr std::u16string_view help = u"The identifier of this layer";
  // clang-format off
  static constexpr Attribute rows[] = {
      Rows::Name,
      {.Id = 1, .Name = u"ConfigName", .Type = text, .Options = AttributeIsReadOnly, .HelpString = help, .Access = qvAccessMember<&Config::config_name_>()},
      {.Id = 2, .Name = u"ConfigCreator", .Type = text, .HelpString = help, .Access = qvAccessMember<&Config::creator_>()},
      {.Id = BaseState, .Name = u"ConfigBaseState", .Type = text, .Default = u"ON", .HelpString = help, .Values = u"/ON/OFF/Unchanged", .Access = qvAccessMember<&Config::base_state_>()},
      {.Id = On, .Name = u"ConfigON", .Type = text, .HelpString = help, .Access = qvAccessMember<&Config::on_>()},
      {.Id = Off, .Name = u"ConfigOFF", .Type = text, .HelpString = help, .Access = qvAccessMember<&Config::off_>()},
      {.Id = 6, .Name = u"ConfigIntent", .Type = text, .Default = u"View", .HelpString = help, .Values = u"/View/Design", .Access = qvAccessMember<&Config::intent_>()},
      {.Id = Order, .Name = u"ConfigOrder", .Type = text, .HelpString = help, .Access = qvAccessMember<&Config::order_>()},
      {.Id = 8, .Name = u"ConfigList", .Type = text, .HelpString = help, .Values = u"/AllPages/VisiblePages", .Access = qvAccessMember<&Config::list_mode_>()},
      {.Id = RadioGroups, .Name = u"ConfigRBGroups", .Type = text, .HelpString = help, .Access = qvAccessMember<&Config::radio_button_groups_>()},
      {.Id = Locked, .Name = u"ConfigLocked", .Type = text, .HelpString = help, .Access = qvAccessMember<&Config::locked_>()},
      {.Id = AutoStates, .Name = u"ConfigAS", .Type = text, .HelpString = help, .Access = qvAccessMember<&Config::usage_applications_>()},
      Rows::ObjectTypeOf(qvObjectTypeLayer)};
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

// E_FAIL means that the text ends before its brackets or items do. Ids that no layer has are no
// failure, and this method does not put the old text back.
HRESULT qvLayerConfig::OnAttributeChanged(const Attribute& attribute) {
  qvKeepListedValue(*this, attribute);
  // These three decide together which layers are on. The layers follow before the text is checked,
  // so they also follow a list that is only partly readable.
  const bool switches = attribute.Id == BaseState || attribute.Id == On || attribute.Id == Off;
  if (switches && GetDocument()) GetDocument()->GetLayers().FollowConfiguration(*this);
  const auto result = [](bool complete) { return complete ? S_OK : E_FAIL; };
  switch (attribute.Id) {
    case On:
      return result(GetLayersOn().complete);
    case Off:
      return result(GetLayersOff().complete);
    case Order:
      return result(GetOrder().complete);
    case RadioGroups:
      return result(GetRadioButtonGroups().complete);
    case Locked:
      return result(GetLockedLayers().complete);
    case AutoStates:
      return result(GetUsageApplications().complete);
    default:
      return qvPDFObject::OnAttributeChanged(attribute);
  }
}

void qvLayerConfig::OnAttributeLoaded(const Attribute& attribute) {
  qvKeepListedValue(*this, attribute);
}

void qvLayerConfig::postLoad() {
  qvPDFObject::postLoad();
  if (GetDocument()) GetDocument()->GetLayers().FollowConfiguration(*this);
}

// A list that says the right thing already keeps its text.
void qvLayerConfig::Switch(const qvLayer& layer, bool on) {
  // The lists hold exceptions to the base state. With the base state ON, switching a layer off
  // adds it to OFF and takes it from ON; switching it on again just takes it from OFF, as the base
  // state already covers it. With OFF as the base state, the roles are swapped.
  const auto put = [&](qvString& list, bool belongs, bool is_needed) {
    std::vector<qvLayer*> layers = ReadLayers(list).items;
    const bool is_listed = std::ranges::find(layers, &layer) != layers.end();
    if (is_listed == belongs || (belongs && !is_needed)) return;
    if (belongs) {
      layers.push_back(const_cast<qvLayer*>(&layer));
    } else {
      std::erase(layers, &layer);
    }
    // Writing the list anew flattens inner arrays and loses ids without a layer, which is why the
    // return above leaves a list alone that needs no change.
    list = ListOf(layers);
  };
  put(on_, on, !BeginsWithAllOn());
  put(off_, !on, BeginsWithAllOn());
}

// Works on the text itself, so nesting and titles survive. "[(a) [(T) (b)]]" with c added becomes
// "[(a) [(T) (b)] (c)]"; an empty text becomes "[(c)]", and a single "(a)" becomes "[(a) (c)]".
void qvLayerConfig::AddToOrder(const qvLayer& layer) {
  const std::string order = order_.ToUTF8();
  const std::size_t end = order.rfind(']');
  const std::string before = end == std::string::npos ? '[' + order : order.substr(0, end);
  order_ = qvString::FromUTF8(before + (before == "[" ? "" : " ") + ItemOf(layer) + ']');
}

// An array of names and strings, in which further arrays may stand; or a single one of them.
qvLayerConfig::Layers qvLayerConfig::ReadLayers(const qvString& list) const {
  Layers layers;
  const std::string text = list.ToUTF8();
  qvPDFLexer lexer(text);
  int depth = 0;
  do {
    const PDFToken token = lexer.NextToken();
    if (token == PDFToken::End) {
      // An empty text is complete. "[(a)" is not, but still gives a.
      layers.complete = depth == 0;
      return layers;
    }
    if (token == PDFToken::ArrayStart) ++depth;
    if (token == PDFToken::ArrayEnd) --depth;
    // In this loop, continue goes on to the test of depth, so a single item outside an array ends
    // the reading.
    if ((token != PDFToken::Name && token != PDFToken::String) || !GetDocument()) continue;
    if (qvLayer* const layer =
            GetDocument()->GetLayers().FindLayer(qvString::FromUTF8(lexer.GetText()))) {
      layers.items.push_back(layer);
    }
  } while (depth > 0);
  return layers;
}

namespace {

// The text up to the next separator, and which one that was; 0 at the end of the text.
struct UsageItem {
  std::u16string_view text;
  char16_t separator = 0;
};

UsageItem TakeItem(std::u16string_view& left) {
  // Without a separator the search gives npos, which is cut down to the rest of the text; the
  // separator is then 0 and nothing is left.
  const std::size_t end = std::min(left.find_first_of(u":;|"), left.size());
  UsageItem item{left.substr(0, end), end < left.size() ? left[end] : char16_t{0}};
  left.remove_prefix(std::min(end + 1, left.size()));
  return item;
}

}  // namespace

qvLayerConfig::UsageApplications qvLayerConfig::GetUsageApplications() const {
  UsageApplications applications;
  const std::u16string text = usage_applications_.ToWide();
  // A view into text, which has to live as long as the loop runs.
  std::u16string_view left = text;
  qvLayerUsageApplication current;
  int keywords = 0;
  while (!left.empty()) {
    const UsageItem item = TakeItem(left);
    if (item.separator == u'|') {
      // An application has all three items, or the text ends here.
      if (keywords != 3) {
        applications.complete = false;
        return applications;
      }
      applications.items.push_back(std::move(current));
      current = {};
      keywords = 0;
      continue;
    }
    const qvString keyword = qvString::FromWide(item.text);
    const bool is_event = keyword.IsEqualA("Event", false);
    const bool is_category = keyword.IsEqualA("Category", false);
    const bool is_layers = keyword.IsEqualA("Layers", false);
    // Unknown words are passed over and do not count as keywords.
    if (!is_event && !is_category && !is_layers) continue;

    ++keywords;
    const UsageItem value = TakeItem(left);
    const qvString content = qvString::FromWide(value.text);
    if (is_layers && GetDocument() && (value.separator == u';' || value.separator == u'|')) {
      qvLayer* const layer = GetDocument()->GetLayers().FindLayer(content);
      if (layer) current.layers.push_back(layer);
    }
    // An event or a category is taken only when ';' closes it, though its keyword has been
    // counted.
    if (value.separator != u';') continue;
    if (is_event) current.event = content.ToUTF8();
    if (is_category) current.categories.push_back(content);
  }
  // The last application has no '|' after it. An empty text therefore gives one application
  // without an event and still counts as complete; WriteConfiguration leaves such applications
  // out.
  applications.items.push_back(std::move(current));
  applications.complete = keywords % 3 == 0;
  return applications;
}
