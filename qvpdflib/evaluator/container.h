// The objects that formulas know by name, in exactly that spelling. What a container lacks may be
// found in an outer one, which it doesn't keep alive.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "platform/com.h"

class qvContainer : public qvWeakTarget {
 public:
  // Finds an object that nobody has added; null when there is none.
  using Finder = std::function<qvRef<IDispatch>(std::u16string_view name)>;
  // What makes an object, by the name of its class.
  using Factories = std::map<std::u16string, std::function<qvRef<IDispatch>()>, std::less<>>;

  explicit qvContainer(Finder finder = {}, Factories factories = {})
      : finder_(std::move(finder)), factories_(std::move(factories)) {}

  qvContainer* GetOuterContainer() const { return outer_.get(); }
  void SetOuterContainer(qvContainer* outer) { outer_ = outer; }

  // Both in place of an object of that name. E_POINTER without an object, E_INVALIDARG for a class
  // that has no factory.
  HRESULT AddNamedObject(std::u16string_view name, qvRef<IDispatch> object);
  HRESULT CreateNamedObject(std::u16string_view name, std::u16string_view class_name);

  // Both answer S_FALSE when there is none.
  enum class Search { Own, Outer };
  HRESULT LookupNamedObject(std::u16string_view name, Search search, qvRef<IDispatch>& object);
  HRESULT RemoveNamedObject(std::u16string_view name);
  void RemoveAllNamedObjects() { objects_.clear(); }

 private:
  qvRef<IDispatch> FindOwn(std::u16string_view name) const;

  Finder finder_;
  Factories factories_;
  qvWeak<qvContainer> outer_;
  std::map<std::u16string, qvRef<IDispatch>, std::less<>> objects_;
};
