/*
 * Describes the dictionaries of PDF layers as key tables and decides whether content is shown.
 * IsVisible hands IsOn to the properties as a callback; a group asks it about itself, and a
 * membership dictionary combines the answers for its groups, by its VE expression or else by P.
 * Expressions are loaded first, with objects in place of references, and then evaluated. Groups
 * are told apart by their address, so configuration and content must lead to the same object.
 */
#include "pdf/document/layers/optional_content.h"

#include <array>

#include "pdf/syntax/reading/source.h"

std::span<const DictionaryEntries> qvPDFOptionalContentUsageDictionary::GetKeyTable() const {
  using enum KeyType;
  // Static, because the returned span still points into the table after the call.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Object, &qvPDFOptionalContentUsageDictionary::CreatorInfo>(
          1, "CreatorInfo", {.object_type = "CreatorInfo", .since = 15, .help = u"Who made it"}),
      Key<Object, &qvPDFOptionalContentUsageDictionary::Language>(
          2, "Language", {.object_type = "Language", .since = 15, .help = u"Language"}),
      Key<Object, &qvPDFOptionalContentUsageDictionary::Export>(
          3, "Export", {.object_type = "Export", .since = 15, .help = u"In exports"}),
      Key<Object, &qvPDFOptionalContentUsageDictionary::Zoom>(
          4, "Zoom", {.object_type = "Zoom", .since = 15, .help = u"By zoom"}),
      Key<Object, &qvPDFOptionalContentUsageDictionary::Print>(
          5, "Print", {.object_type = "Print", .since = 15, .help = u"On paper"}),
      Key<Object, &qvPDFOptionalContentUsageDictionary::View>(
          6, "View", {.object_type = "View", .since = 15, .help = u"On screens"}),
      Key<Object, &qvPDFOptionalContentUsageDictionary::User>(
          7, "User", {.object_type = "User", .since = 15, .help = u"For whom it is"}),
      Key<Object, &qvPDFOptionalContentUsageDictionary::PageElement>(
          8, "PageElement",
          {.object_type = "PageElement", .since = 15, .help = u"Part of the page"}),
  };
  return keys;
}

// The table depends on P at the time of the call, so ask again after P changes. A single group
// keeps its brackets with AnyOff, while AnyOn or an empty P lets it stand bare. Both tables have
// the same keys in the same order.
std::span<const DictionaryEntries> qvPDFProperties::GetKeyTable() const {
  using enum KeyType;
  // In this function a plain Name is the kind of value from KeyType. It hides the member Name,
  // which therefore needs its class in front.
  static constexpr auto make_keys = [](bool bare_single) {
    return std::array{
        ObjectIdKey(),
        Key<Name, &qvPDFProperties::Type>(1, "Type", {.since = 12, .help = u"Type"}),
        Key<String, &qvPDFProperties::Name>(2, "Name", {.since = 15, .help = u"Name"}),
        Key<Names, &qvPDFProperties::Intent>(3, "Intent", {.since = 15, .help = u"View or Design"}),
        Key<Object, &qvPDFProperties::Usage>(
            4, "Usage", {.object_type = "OCUsage", .since = 15, .help = u"What it is for"}),
        Key<Objects, &qvPDFProperties::OCGs>(5, "OCGs",
                                             {.object_type = "OCG",
                                              .bare_single = bare_single,
                                              .since = 15,
                                              .help = u"Layers that decide"}),
        Key<Name, &qvPDFProperties::P>(6, "P", {.since = 15, .help = u"How they decide"}),
        Key<Values, &qvPDFProperties::VE>(7, "VE", {.since = 16, .help = u"Expression"}),
    };
  };
  // Some readers hide what belongs to a single layer in brackets that the catalog doesn't list, and
  // look at P only where there are brackets.
  static constexpr auto bare = make_keys(true), bracketed = make_keys(false);
  return P == "AllOff" || P == "AnyOff" ? bracketed : bare;
}

std::span<const DictionaryEntries> qvPDFUsageApplicationDictionary::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFUsageApplicationDictionary::Event>(1, "Event",
                                                         {.since = 15, .help = u"When"}),
      Key<Objects, &qvPDFUsageApplicationDictionary::OCGs>(
          2, "OCGs", {.object_type = "OCG", .since = 15, .help = u"Layers"}),
      Key<Names, &qvPDFUsageApplicationDictionary::Category>(
          3, "Category", {.since = 15, .help = u"Entries that decide"}),
  };
  return keys;
}

// Order and RBGroups stay plain values because their arrays nest, while ON, OFF and Locked are
// flat lists of groups.
std::span<const DictionaryEntries> qvPDFOptionalContentConfigurationDictionary::GetKeyTable()
    const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<String, &qvPDFOptionalContentConfigurationDictionary::Name>(
          1, "Name", {.since = 15, .help = u"Name"}),
      Key<String, &qvPDFOptionalContentConfigurationDictionary::Creator>(
          2, "Creator", {.since = 15, .help = u"Who made it"}),
      Key<Name, &qvPDFOptionalContentConfigurationDictionary::BaseState>(
          3, "BaseState", {.since = 15, .help = u"State of all layers"}),
      Key<Objects, &qvPDFOptionalContentConfigurationDictionary::ON>(
          4, "ON", {.object_type = "OCG", .since = 15, .help = u"Those that are on"}),
      Key<Objects, &qvPDFOptionalContentConfigurationDictionary::OFF>(
          5, "OFF", {.object_type = "OCG", .since = 15, .help = u"Those that are off"}),
      Key<Names, &qvPDFOptionalContentConfigurationDictionary::Intent>(
          6, "Intent", {.since = 15, .help = u"View or Design"}),
      Key<Objects, &qvPDFOptionalContentConfigurationDictionary::AS>(
          7, "AS", {.object_type = "AS", .since = 15, .help = u"Switched by usage"}),
      Key<Values, &qvPDFOptionalContentConfigurationDictionary::Order>(
          8, "Order", {.since = 15, .help = u"The list of layers"}),
      Key<Name, &qvPDFOptionalContentConfigurationDictionary::ListMode>(
          9, "ListMode", {.since = 15, .help = u"Which are listed"}),
      Key<Values, &qvPDFOptionalContentConfigurationDictionary::RBGroups>(
          10, "RBGroups", {.since = 15, .help = u"Only one is on"}),
      Key<Objects, &qvPDFOptionalContentConfigurationDictionary::Locked>(
          11, "Locked", {.object_type = "OCG", .since = 16, .help = u"Stay as they are"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFOptionalContentPropertiesDictionary::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Objects, &qvPDFOptionalContentPropertiesDictionary::OCGs>(
          1, "OCGs", {.object_type = "OCG", .always = true, .since = 15, .help = u"All layers"}),
      Key<Object, &qvPDFOptionalContentPropertiesDictionary::D>(
          2, "D",
          {.object_type = "OCConfigurationDictionary",
           .since = 15,
           .help = u"Default configuration"}),
      Key<Objects, &qvPDFOptionalContentPropertiesDictionary::Configs>(
          3, "Configs",
          {.object_type = "OCConfigurationDictionary", .since = 15, .help = u"Others"}),
  };
  return keys;
}
// ---- What is shown ---------------------------------------------------------------------

qvPDFOptionalContentConfigurationDictionary&
qvPDFOptionalContentPropertiesDictionary::GetConfiguration() {
  // Asking for the configuration can therefore change the document. IsOn reads D itself and leaves
  // a missing one missing.
  if (!D.Get()) D.Set(qvMakeRef<qvPDFOptionalContentConfigurationDictionary>());
  return *D.Get();
}

bool qvPDFOptionalContentPropertiesDictionary::IsOn(const qvPDFOptionalContentGroup& group) const {
  const qvPDFOptionalContentConfigurationDictionary* const configuration = D.Get();
  if (!configuration) return true;
  const auto has = [&](const qvPDFObjArray<qvPDFOptionalContentGroup>& groups) {
    for (std::size_t i = 0; i < groups.GetCount(); ++i) {
      if (groups.Get(i) == &group) return true;
    }
    return false;
  };
  // With BaseState OFF, a group is on only if ON lists it, and OFF isn't looked at. With another
  // value, such as Unchanged or none, it is on unless OFF lists it, and ON isn't looked at.
  return configuration->BaseState == "OFF" ? has(configuration->ON) : !has(configuration->OFF);
}

// Without a configuration each group counts as on, which can still hide content: a membership with
// P AllOff and one group is then not shown.
bool qvPDFOptionalContentPropertiesDictionary::IsVisible(const qvPDFProperties& properties) const {
  return properties.IsShown([&](const qvPDFProperties& group) { return IsOn(group); });
}

qvRef<qvPDFProperties> qvLoadOptionalContent(const qvVariant& value, qvPDFSource* source) {
  if (value.IsEmpty()) return nullptr;
  qvPDFLink<qvPDFProperties> link;
  // The same type is asked for when the value is a membership dictionary, since one class holds
  // both.
  link.SetOrigin(source, "OCG");
  link.SetValue(value);
  return qvRef<qvPDFProperties>(link.Get());
}

namespace {

// [/And a b], [/Or a b], [/Not a], where each part is a group or another expression. Empty when
// the value is neither. Steps are counted, because expressions may lead back into themselves.
qvVariant LoadExpression(const qvVariant& expression, qvPDFSource* source, int& steps) {
  // Has to live as long as parts, which may point into it.
  qvVariant room;
  const CVariantArray* const parts =
      (source ? source->Resolve(expression, room) : expression).GetArray();
  if (!parts) {
    const qvRef<qvPDFProperties> group = qvLoadOptionalContent(expression, source);
    return group ? qvVariant::Object(group) : qvVariant();
  }
  if (parts->IsEmpty()) return {};
  CVariantArray loaded;
  loaded.Add((*parts)[0]);
  // All levels share the count: [/Or a [/Not b]] takes 3 steps, one for a, one for the inner array
  // and one for b. At 0 the remaining parts are left out, which also limits how deep the calls go.
  for (std::size_t i = 1; i < parts->GetCount() && steps-- > 0; ++i) {
    qvVariant part = LoadExpression((*parts)[i], source, steps);
    if (!part.IsEmpty()) loaded.Add(std::move(part));
  }
  // An operator without parts becomes empty, so that Evaluate finds at least one part behind each
  // operator.
  return loaded.GetCount() > 1 ? qvVariant::Array(std::move(loaded)) : qvVariant();
}

qvVariant ExpressionOfMembership(const qvPDFProperties& membership) {
  // A VE that can't be loaded gives an empty value, which counts as shown; P isn't used in its
  // place.
  if (!membership.VE.IsEmpty()) {
    int steps = 1000;
    return LoadExpression(qvVariant::Array(membership.VE), membership.GetSource(), steps);
  }
  // All are off when not any is on, and any is off when not all are on.
  const qvName& policy = membership.P;
  CVariantArray parts;
  // For groups a and b, AllOn gives [/And a b], AnyOff [/Not [/And a b]] and AllOff [/Not [/Or a
  // b]]. AnyOn, an empty P and unknown names give [/Or a b].
  parts.Add(qvVariant::Name(policy == "AllOn" || policy == "AnyOff" ? "And" : "Or"));
  for (std::size_t i = 0; i < membership.OCGs.GetCount(); ++i) {
    if (qvPDFProperties* const group = membership.OCGs.Get(i))
      parts.Add(qvVariant::Object(qvRef<qvPDFProperties>(group)));
  }
  // Only the operator is there: without groups there is no condition.
  if (parts.GetCount() == 1) return {};
  if (policy != "AllOff" && policy != "AnyOff") return qvVariant::Array(std::move(parts));
  CVariantArray negated;
  negated.Add(qvVariant::Name("Not"));
  negated.Add(qvVariant::Array(std::move(parts)));
  return qvVariant::Array(std::move(negated));
}

// Expects what LoadExpression or ExpressionOfMembership made, where an array holds an operator and
// at least one part. A value that is neither an array nor a group counts as true.
bool Evaluate(const qvVariant& expression, const qvPDFProperties::IsOn& is_on) {
  const CVariantArray* const parts = expression.GetArray();
  if (!parts) {
    const auto* const group = dynamic_cast<qvPDFProperties*>(expression.GetObject());
    return !group || is_on(*group);
  }
  if ((*parts)[0].IsName("Not")) return !Evaluate((*parts)[1], is_on);
  // An operator other than Not and And is evaluated as Or.
  const bool is_and = (*parts)[0].IsName("And");
  for (std::size_t i = 1; i < parts->GetCount(); ++i) {
    // The first part that settles it ends the loop: a false one makes And false, a true one makes
    // Or true.
    if (Evaluate((*parts)[i], is_on) != is_and) return !is_and;
  }
  return is_and;
}

// The same as its expression says, without making that for each piece of content.
bool EvaluateMembers(const qvPDFProperties& membership, const qvPDFProperties::IsOn& is_on) {
  const qvName& policy = membership.P;
  const bool is_and = policy == "AllOn" || policy == "AnyOff";
  const bool is_negated = policy == "AllOff" || policy == "AnyOff";
  bool has_groups = false;
  for (std::size_t i = 0; i < membership.OCGs.GetCount(); ++i) {
    const qvPDFProperties* const group = membership.OCGs.Get(i);
    // For AnyOff with a on and b off, a passes and b differs from is_and, so true == true shows
    // the content. With both on, the loop runs out and true != true hides it.
    if (group && is_on(*group) != is_and) return is_negated == is_and;
    has_groups |= group != nullptr;
  }
  // Null entries don't count as groups. If there are no others, the content is shown, as with an
  // empty expression.
  return !has_groups || is_negated != is_and;
}

}  // namespace

// Properties that are neither a group nor a membership have no condition and are shown. A VE is
// loaded anew at each call.
bool qvPDFProperties::IsShown(const IsOn& is_on) const {
  if (IsGroup()) return is_on(*this);
  if (IsMembership() && VE.IsEmpty()) return EvaluateMembers(*this, is_on);
  return !IsMembership() || Evaluate(ExpressionOfMembership(*this), is_on);
}

// Other properties give an empty value. It isn't const because a group's expression holds a
// reference to the group itself.
qvVariant qvPDFProperties::ToExpression() {
  if (IsGroup()) return qvVariant::Object(qvRef<qvPDFProperties>(this));
  return IsMembership() ? ExpressionOfMembership(*this) : qvVariant();
}
