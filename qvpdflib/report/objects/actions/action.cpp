#include "report/objects/actions/action.h"

#include <algorithm>
#include <ranges>

#include "pdf/document/forms/acro_form.h"
#include "pdf/document/metadata/file_specification.h"
#include "pdf/document/pages/page.h"
#include "platform/text.h"
#include "report/document/engine_state.h"
#include "report/document/navigation/link_target.h"
#include "report/document/report_doc.h"
#include "report/model/object_rows.h"
#include "report/model/records/record.h"

namespace {

using enum Varkel::Folvane::IqvActionCategoriesConstants;

// An action may change a value whose own action runs this one again.
constexpr int most_nested_runs = 10;

struct Kind {
  std::string_view name;
  ObjectTypeConstants type;
  qvAction::Categories category;
};
constexpr Kind kinds[] = {
    {"GoTo", qvObjectTypeActionGoTo, qvActionCategoryGoTo},
    {"GoToR", qvObjectTypeActionGoTo, qvActionCategoryGoTo},
    {"GoToE", qvObjectTypeActionGoTo, qvActionCategoryGoTo},
    {"Named", qvObjectTypeActionGoTo, qvActionCategoryGoTo},
    {"Launch", qvObjectTypeActionLaunch, qvActionCategoryLaunch},
    {"Thread", qvObjectTypeActionThread, qvActionCategoryThread},
    {"URI", qvObjectTypeActionURI, qvActionCategoryURI},
    {"Hide", qvObjectTypeActionHide, qvActionCategoryShowHide},
    {"SetOCGState", qvObjectTypeActionOCGState, qvActionCategoryOCGState},
    {"JavaScript", qvObjectTypeActionJavaScript, qvActionCategoryJavaScript},
    {"SubmitForm", qvObjectTypeActionForm, qvActionCategoryForm},
    {"ResetForm", qvObjectTypeActionForm, qvActionCategoryForm},
    {"ImportData", qvObjectTypeActionForm, qvActionCategoryForm},
};
constexpr Kind other_kind{{}, qvObjectTypeUnknown, qvActionCategoryNone};

const Kind& KindOf(const qvPDFAction& action) {
  const auto kind = std::ranges::find(kinds, action.S.View(), &Kind::name);
  return kind != std::end(kinds) ? *kind : other_kind;
}

qvRef<qvAction> Wrap(const qvRef<qvPDFAction>& action, qvReportDoc* document) {
  qvPDFAction* const plain = action.get();
  if (dynamic_cast<qvPDFActionGoTo*>(plain)) return qvMakeRef<qvGotoAction>(document, action);
  if (dynamic_cast<qvPDFActionForm*>(plain)) return qvMakeRef<qvFormAction>(document, action);
  if (dynamic_cast<qvPDFActionHide*>(plain)) {
    return qvMakeRef<qvShowHideAnnotationAction>(document, action);
  }
  if (dynamic_cast<qvPDFActionJavascript*>(plain)) {
    return qvMakeRef<qvJavaScriptAction>(document, action);
  }
  return qvMakeRef<qvAction>(document, action);
}

qvRef<qvPDFAction> MakeEmpty(ObjectTypeConstants type) {
  if (type == qvObjectTypeActionGoTo) return qvMakeRef<qvPDFActionGoTo>();
  if (type == qvObjectTypeActionHide) return qvMakeRef<qvPDFActionHide>();
  if (type == qvObjectTypeActionJavaScript) return qvMakeRef<qvPDFActionJavascript>();
  if (type == qvObjectTypeActionForm) return qvMakeRef<qvPDFActionForm>("ResetForm");
  return nullptr;
}

bool LeadsTo(qvPDFAction& from, const qvPDFAction* to) {
  const std::vector<qvPDFAction*> chain = from.GetChain();
  return std::ranges::find(chain, to) != chain.end();
}

}  // namespace

qvRef<qvAction> qvAction::CreateByType(ObjectTypeConstants type, qvReportDoc* document) {
  return CreateFromPDFAction(MakeEmpty(type).get(), document);
}

qvRef<qvAction> qvAction::CreateFromPDFAction(qvPDFAction* action, qvReportDoc* document) {
  if (!action) return nullptr;
  qvRef<qvAction> object = Wrap(qvRef<qvPDFAction>(action), document);
  if (document) object->SetSharedObjects(&document->GetSharedObjects());
  return object;
}

qvAction::qvAction(qvReportDoc* document, qvRef<qvPDFAction> action)
    : qvObject(KindOf(*action).type, document), action_(std::move(action)) {}

// Those that follow stand behind the record, all in one row: chains may branch and meet again.
void qvAction::Save(qvRecordWriter& writer) {
  qvObject::Save(writer);
  // A reader passes over the record of a type that it can't make, and over nothing else.
  if (!MakeEmpty(GetType())) return;
  std::vector<qvRef<qvAction>> following;
  for (qvPDFAction* const action : action_->GetChain() | std::views::drop(1)) {
    const qvRef<qvAction> next = Wrap(qvRef<qvPDFAction>(action), GetDocument());
    if (typeid(*next) != typeid(qvAction)) following.push_back(next);
  }
  writer.Write(static_cast<std::uint32_t>(following.size()));
  for (const qvRef<qvAction>& next : following) {
    writer.Write(static_cast<std::int16_t>(next->GetType()));
    next->qvObject::Save(writer);
  }
}

bool qvAction::Load(qvRecordReader& reader) {
  std::uint32_t count = 0;
  if (!qvObject::Load(reader) || !reader.Read(count)) return false;
  AttributeValue::Objects following;
  for (std::int16_t type = 0; count > 0; --count) {
    const qvRef<qvAction> next =
        reader.Read(type) ? CreateByType(ObjectTypeConstants{type}, GetDocument()) : nullptr;
    if (!next || !next->qvObject::Load(reader)) return false;
    following.emplace_back(next);
  }
  SetNext(following);
  return true;
}

bool qvAction::CopyFrom(qvObject& source) {
  const auto* const other = dynamic_cast<qvAction*>(&source);
  if (!other || typeid(*other->action_) != typeid(*action_)) return false;
  SetName(source.GetName());
  CopyAddedAttributes(source);
  return other->action_ == action_ || action_->CopyFrom(*other->action_);
}

// ---- Running ----

bool qvAction::CanRun(const qvPDFAction& action) const {
  const qvReportDoc* const document = GetDocument();
  if (!document || document->GetReportState() == qvReportDoc::ReportState::qvReportStateDesign) {
    return false;
  }
  const Categories category = KindOf(action).category;
  if (category == qvActionCategoryJavaScript && !qvEngineState().allow_javascript) return false;
  return Has(document->GetAllowedActions(), category);
}

// Whoever has filled a form must not believe that it is on its way.
void qvAction::TellUnsentForm(const std::vector<qvRef<qvPDFAction>>& chain) const {
  const auto is_unsent = [this](const qvRef<qvPDFAction>& action) {
    return action->S == "SubmitForm" && CanRun(*action);
  };
  const auto found = std::ranges::find_if(chain, is_unsent);
  IqvControlContainer* const host =
      found == chain.end() ? nullptr : GetDocument()->GetContainer().Get();
  if (!host) return;
  const auto* const form = dynamic_cast<const qvPDFActionForm*>(found->get());
  const qvPDFFileSpecification* const target = form ? form->F.Get() : nullptr;
  constexpr int warning = 1, only_ok = 0, confirmed = 1;
  host->Fire_Alert(
      "The form was not sent" + (target ? " to " + target->GetFileName().ToUTF8() : std::string()),
      warning, only_ok, "", confirmed);
}

bool qvAction::Run(qvObject* target, const char* event, Refresh refresh,
                   const ScriptRunner& run_script) {
  if (running_ >= most_nested_runs || !CanRun()) return false;
  // What runs may let go of any of these.
  const qvRef<qvAction> alive(this);
  const qvRef<qvObject> held_target(target);
  const qvRef<qvReportDoc> document(&GetDocument()->topDocument());
  std::vector<qvRef<qvPDFAction>> chain;
  for (qvPDFAction* const action : action_->GetChain())
    chain.emplace_back(action);

  ++running_;
  bool done = true;
  for (const qvRef<qvPDFAction>& action : chain) {
    const auto* const script = dynamic_cast<qvPDFActionJavascript*>(action.get());
    if (!CanRun(*action)) {
      done = false;
    } else if (!script) {
      done &= document->PerformAction(*action, target);
    } else if (const qvString text = script->GetScript(); !text.IsEmpty()) {
      done &=
          run_script ? run_script(*document, text) : document->ExecuteScript(text, target, event);
    }
  }
  const std::string_view cause = event ? event : "";
  if (cause == "Mouse Up" || cause == "Mouse Down") TellUnsentForm(chain);
  --running_;
  if (done && refresh == Refresh::Yes) {
    document->Invalidate(qvReportDoc::Reason::qvRefreshReasonUnknown);
  }
  return done;
}

// ---- Those that follow ----

AttributeValue::Objects qvAction::GetNext() const {
  AttributeValue::Objects actions;
  for (std::size_t i = 0; i < action_->Next.GetCount(); ++i) {
    qvPDFAction* const next = action_->Next.Get(i);
    if (next && !LeadsTo(*next, action_.get())) {
      actions.emplace_back(CreateFromPDFAction(next, GetDocument()));
    }
  }
  return actions;
}

void qvAction::SetNext(const AttributeValue::Objects& actions) {
  action_->Next.RemoveAll();
  for (const qvRef<qvObject>& object : actions) {
    const auto* const next = dynamic_cast<qvAction*>(object.get());
    if (next && !LeadsTo(*next->action_, action_.get())) action_->Next.Add(next->action_);
  }
}

// Each reading makes other objects for the actions that follow.
bool qvAction::KeepsValue(const Attribute& row, const AttributeValue& value) {
  const auto* const given = value.As<AttributeValue::Objects>();
  if (!given) return qvObject::KeepsValue(row, value);
  const auto is_same = [](const qvRef<qvObject>& own, const qvRef<qvObject>& other) {
    const auto* const next = dynamic_cast<const qvAction*>(other.get());
    return next && !next->WasSet() && static_cast<const qvAction&>(*own).action_ == next->action_;
  };
  return std::ranges::equal(GetNext(), *given, is_same);
}

// ---- Attributes ----

namespace {

constexpr Attribute next_row{
    .Id = 1,
    .Name = u"Next",
    .Type = AttributeType::ObjArray,
    .Options = AttributeHasNoDefault | AttributeIsNotSaved,
    .HelpString = u"Actions to take after this one",
    .Access = qvAccess<qvAction>([](const qvAction& action) { return action.GetNext(); },
                                 [](qvAction& action, AttributeValue&& value) {
                                   action.SetNext(value.Take<AttributeValue::Objects>());
                                 })};

constexpr Attribute Row(std::uint16_t id, std::u16string_view name, AttributeType type,
                        std::u16string_view help, AttributeAccess access,
                        AttributeDefault usual = 0) {
  return {.Id = id,
          .Category = '*',
          .Name = name,
          .Type = type,
          .Default = usual,
          .HelpString = help,
          .Access = access};
}

CVariantArray ToTexts(AttributeValue&& value) {
  CVariantArray texts;
  for (const qvString& text : value.Take<AttributeValue::Strings>())
    texts.Add(qvVariant::WideText(text.ToWide()));
  return texts;
}

}  // namespace

std::int32_t qvGotoAction::GetPage() const {
  const qvPDFDestination* const destination = As<qvPDFActionGoTo>().GetDestination();
  const qvPDFPage* const page = destination ? destination->GetPage() : nullptr;
  if (!page || !GetDocument()) return -1;
  return static_cast<std::int32_t>(GetDocument()->Pdf().GetPageIndex(page));
}

// Others may lead to the former destination too.
void qvGotoAction::SetPage(std::int32_t page) {
  qvPDFPage* const target =
      GetDocument() ? GetDocument()->Pdf().GetPagePtr(static_cast<std::size_t>(page)) : nullptr;
  if (!target) return;
  auto destination = qvMakeRef<qvPDFDestination>();
  destination->Set(target, "XYZ", {std::nullopt, std::nullopt, std::nullopt});
  auto& go = As<qvPDFActionGoTo>();
  go.S = "GoTo";
  go.F.Clear();
  go.D.Set(std::move(destination));
}

qvString qvGotoAction::GetView() const {
  const qvPDFDestination* const destination = As<qvPDFActionGoTo>().GetDestination();
  return destination && GetPage() >= 0 ? qvDescribeView(*destination) : qvString();
}

void qvGotoAction::SetView(const qvString& text) {
  auto& go = As<qvPDFActionGoTo>();
  const qvPDFDestination* const former = go.GetDestination();
  qvPDFPage* const page = former ? former->GetPage() : nullptr;
  if (qvRef<qvPDFDestination> now = page ? qvMakeDestination(*page, text) : nullptr)
    go.D.Set(std::move(now));
}

const AttributeTable& qvGotoAction::GetAttributeTable() const {
  using This = qvGotoAction;
  static constexpr Attribute rows[] = {
      qvObjectRows::Name,
      qvObjectRows::ObjectType,
      next_row,
      Row(2, u"Page", AttributeType::Int32, u"Page to go to",
          qvAccess<This>([](const This& go) { return go.GetPage(); },
                         [](This& go, AttributeValue&& value) { go.SetPage(value.ToInteger()); }),
          -1),
      {.Id = 3,
       .Name = u"View",
       .Type = AttributeType::QVString,
       .Options = AttributeIsHidden | AttributeHasNoDefault,
       .HelpString = u"How the page is shown: XYZ 30 200 null",
       .Access =
           qvAccess<This>([](const This& go) { return go.GetView(); },
                          [](This& go, AttributeValue&& value) { go.SetView(value.ToString()); })}};
  static const AttributeTable table(rows);
  return table;
}

const AttributeTable& qvShowHideAnnotationAction::GetAttributeTable() const {
  using This = qvShowHideAnnotationAction;
  using Hide = qvPDFActionHide;
  static constexpr Attribute rows[] = {
      qvObjectRows::Name, qvObjectRows::ObjectType, next_row,
      Row(2, u"Fields", AttributeType::StringArray, u"Full names of the fields to show or hide",
          qvAccess<This>(
              [](const This& action) {
                return qvActionTargets(action.As<Hide>().T, action.As<Hide>().GetSource()).fields;
              },
              [](This& action, AttributeValue&& value) {
                action.As<Hide>().T = qvVariant::Array(ToTexts(std::move(value)));
              })),
      Row(3, u"Hide", AttributeType::Boolean, u"Hide them, or show them",
          qvAccess<This>([](const This& action) { return action.As<Hide>().H; },
                         [](This& action, AttributeValue&& value) {
                           action.As<Hide>().H = value.ToInteger();
                         }),
          1)};
  static const AttributeTable table(rows);
  return table;
}

const AttributeTable& qvJavaScriptAction::GetAttributeTable() const {
  using This = qvJavaScriptAction;
  static constexpr Attribute rows[] = {
      qvObjectRows::Name, qvObjectRows::ObjectType, next_row,
      Row(2, u"Script", AttributeType::QVString, u"Text of the script",
          qvAccess<This>(
              [](const This& action) { return action.GetScript(); },
              [](This& action, AttributeValue&& value) { action.SetScript(value.ToString()); }))};
  static const AttributeTable table(rows);
  return table;
}

const AttributeTable& qvFormAction::GetAttributeTable() const {
  using This = qvFormAction;
  using Form = qvPDFActionForm;
  static constexpr Attribute rows[] = {
      qvObjectRows::Name,
      qvObjectRows::ObjectType,
      next_row,
      Row(2, u"URL", AttributeType::QVString, u"Where the values are sent; none resets them",
          qvAccess<This>(
              [](const This& action) {
                const qvPDFFileSpecification* const file = action.As<Form>().F.Get();
                return file ? file->GetFileName() : qvString();
              },
              [](This& action, AttributeValue&& value) {
                Form& form = action.As<Form>();
                const std::string url = value.ToString().ToUTF8();
                form.S = url.empty() ? "ResetForm" : "SubmitForm";
                form.F.Clear();
                if (url.empty()) return;
                const auto file = qvMakeRef<qvPDFFileSpecification>();
                file->ReadValue(qvVariant::Dictionary(
                    {{"FS", qvVariant::Name("URL")}, {"F", qvVariant::ByteString(url)}}));
                form.F.Set(file);
              })),
      Row(3, u"Fields", AttributeType::StringArray, u"Full names of the fields; none means all",
          qvAccess<This>(
              [](const This& action) {
                const Form& form = action.As<Form>();
                return qvActionTargets(qvVariant::Array(form.Fields), form.GetSource()).fields;
              },
              [](This& action, AttributeValue&& value) {
                action.As<Form>().Fields = ToTexts(std::move(value));
              })),
      Row(4, u"Flags", AttributeType::Int32, u"1: all fields but the named ones",
          qvAccess<This>([](const This& action) { return action.As<Form>().Flags; },
                         [](This& action, AttributeValue&& value) {
                           action.As<Form>().Flags = value.ToInteger();
                         }))};
  static const AttributeTable table(rows);
  return table;
}

// ---- What actions refer to ----

qvActionTargets::qvActionTargets(const qvVariant& value, qvPDFSource* source, Widgets widgets) {
  const auto resolve = [&](const qvVariant& item) { return source ? source->Resolve(item) : item; };
  const qvVariant list = resolve(value);
  for (qvVariant item : list.GetArray() ? *list.GetArray() : CVariantArray{value}) {
    const qvVariant direct = resolve(item);
    if (direct.IsString()) {
      fields.push_back(direct.PDFText());
      continue;
    }
    // A field that is no widget has no subtype.
    const qvDictionary* const keys = direct.GetDictionary();
    const bool is_field = keys && !keys->Find("Subtype") && item.IsReference();
    const qvRef<qvPDFAnnot> annotation =
        is_field ? source->Load<qvPDFAnnot>(item.GetNumber(), "AcroFormField")
                 : qvRef<qvPDFAnnot>(qvLoadAnnot(item, source));
    const auto* const field = dynamic_cast<qvPDFAcroFormField*>(annotation.get());
    if (field && (is_field || widgets == Widgets::ByName)) {
      fields.push_back(field->GetFullName());
    } else if (annotation) {
      annotations.push_back(annotation);
    }
  }
}

qvRef<qvPDFAdditionalActions> qvCopyAdditionalActions(qvPDFAdditionalActions* actions) {
  auto copy = qvMakeRef<qvPDFAdditionalActions>();
  copy->ReadValue(actions ? actions->GetContent() : qvVariant::Dictionary({}),
                  actions ? actions->GetSource() : nullptr);
  return copy;
}
