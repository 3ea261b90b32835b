/*
 * Makes a copy of the layer list in which only the groups that pass the test are left: in the list
 * of all groups, in the default configuration and in the other ones. Flat lists go through
 * KeepGroups, nested ones through KeepInList. A dictionary is copied with CopyFrom before its
 * lists are filtered.
 */
#include "pdf/document/saving/lost_layers.h"

#include "pdf/syntax/reading/source.h"

namespace {

using Groups = qvPDFObjArray<qvPDFOptionalContentGroup>;
using Configuration = qvPDFOptionalContentConfigurationDictionary;

void KeepGroups(Groups& groups, const qvLayerTest& is_used) {
  CVariantArray kept;
  for (std::size_t i = 0; i < groups.GetCount(); ++i) {
    qvPDFOptionalContentGroup* const group = groups.Get(i);
    // The value from the list is kept and not the loaded group, so a reference stays a reference.
    // An entry that gives no group is dropped.
    if (group && is_used(*group)) kept.Add(groups.GetValues()[i]);
  }
  groups.SetValues(std::move(kept));
}

// Groups, titles, and arrays of these. What is below a group that goes takes its place, and a list
// without any group goes with its title.
CVariantArray KeepInList(const CVariantArray& list, qvPDFSource* source, const qvLayerTest& is_used,
                         int level = 0) {
  constexpr int deepest = 32;
  CVariantArray kept;
  // The second flag says that the member just before was a group that goes, so an array right
  // behind it holds what was below that group. With A unused, [A [B C] D] becomes [B C D]; with A
  // used it stays as it is.
  bool has_groups = false, lost_holder = false;
  for (const qvVariant& member : list) {
    const qvVariant value = source ? source->Resolve(member) : member;
    if (const CVariantArray* const below = value.GetArray()) {
      // The limit also ends the walk through an array that leads back to itself.
      CVariantArray inner =
          level < deepest ? KeepInList(*below, source, is_used, level + 1) : CVariantArray();
      has_groups |= !inner.IsEmpty();
      if (!lost_holder && !inner.IsEmpty()) kept.Add(qvVariant::Array(std::move(inner)));
      for (std::size_t i = 0; lost_holder && i < inner.GetCount(); ++i)
        kept.Add(inner[i]);
      lost_holder = false;
      continue;
    }
    const qvRef<qvPDFProperties> group =
        value.IsString() ? nullptr : qvLoadOptionalContent(member, source);
    lost_holder = group && !is_used(*group);
    has_groups |= group && !lost_holder;
    if (!lost_holder) kept.Add(member);
  }
  // [(Title) A] without A comes back empty, and the list above then does not count it as having
  // groups.
  return has_groups ? kept : CVariantArray();
}

qvRef<Configuration> KeepInConfiguration(Configuration& whole, const qvLayerTest& is_used) {
  const auto part = qvMakeRef<Configuration>();
  part->CopyFrom(whole);
  for (Groups* const groups : {&part->ON, &part->OFF, &part->Locked})
    KeepGroups(*groups, is_used);
  part->Order = KeepInList(part->Order, whole.GetSource(), is_used);
  part->RBGroups = KeepInList(part->RBGroups, whole.GetSource(), is_used);
  qvPDFObjArray<qvPDFUsageApplicationDictionary> usages;
  for (std::size_t i = 0; i < part->AS.GetCount(); ++i) {
    if (!part->AS.Get(i)) continue;
    // Gets a copy of its own, so that the filter does not reach the dictionary that the list leads
    // to.
    const auto usage = qvMakeRef<qvPDFUsageApplicationDictionary>();
    usage->CopyFrom(*part->AS.Get(i));
    KeepGroups(usage->OCGs, is_used);
    if (!usage->OCGs.IsEmpty()) usages.Add(usage);
  }
  part->AS.SetValues(usages.GetValues());
  return part;
}

}  // namespace

qvRef<qvPDFOptionalContentPropertiesDictionary> qvKeepLayers(
    qvPDFOptionalContentPropertiesDictionary& layers, const qvLayerTest& is_used) {
  auto part = qvMakeRef<qvPDFOptionalContentPropertiesDictionary>();
  part->CopyFrom(layers);
  KeepGroups(part->OCGs, is_used);
  if (part->D.Get()) part->D.Set(KeepInConfiguration(*part->D.Get(), is_used));
  qvPDFObjArray<Configuration> others;
  for (std::size_t i = 0; i < part->Configs.GetCount(); ++i) {
    if (part->Configs.Get(i)) others.Add(KeepInConfiguration(*part->Configs.Get(i), is_used));
  }
  part->Configs.SetValues(others.GetValues());
  return part;
}
