/*
 * Keeps automation objects by exact name and answers lookups from its own map, then from the
 * finder, then from the outer containers.
 */
#include "evaluator/container.h"

#include <set>

HRESULT qvContainer::AddNamedObject(std::u16string_view name, qvRef<IDispatch> object) {
  if (!object) return E_POINTER;
  objects_[std::u16string(name)] = std::move(object);
  return S_OK;
}

HRESULT qvContainer::CreateNamedObject(std::u16string_view name, std::u16string_view class_name) {
  const auto factory = factories_.find(class_name);
  // A factory that returns null ends in E_POINTER, through AddNamedObject.
  return factory == factories_.end() ? E_INVALIDARG : AddNamedObject(name, factory->second());
}

qvRef<IDispatch> qvContainer::FindOwn(std::u16string_view name) const {
  if (const auto found = objects_.find(name); found != objects_.end()) return found->second;
  // What the finder returns isn't stored, so it is asked again at the next lookup.
  return finder_ ? finder_(name) : nullptr;
}

HRESULT qvContainer::LookupNamedObject(std::u16string_view name, Search search,
                                       qvRef<IDispatch>& object) {
  std::set<const qvContainer*> asked;  // the outer ones may form a ring
  // Inserting a container a second time fails, which ends the walk around a ring with S_FALSE.
  for (const qvContainer* next = this; next && asked.insert(next).second;) {
    object = next->FindOwn(name);
    if (object) return S_OK;
    next = search == Search::Outer ? next->GetOuterContainer() : nullptr;
  }
  return S_FALSE;
}

HRESULT qvContainer::RemoveNamedObject(std::u16string_view name) {
  return objects_.erase(std::u16string(name)) != 0 ? S_OK : S_FALSE;
}
