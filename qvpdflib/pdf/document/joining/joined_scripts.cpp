#include "pdf/document/joining/joined_scripts.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <unordered_set>
#include <vector>

#include "pdf/document/catalog.h"
#include "pdf/document/joining/new_name.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/tree.h"

namespace {

bool IsOfName(char character) {
  return std::isalnum(static_cast<unsigned char>(character)) || character == '_' ||
         character == '$';
}

// Behind a text or a comment that begins at the place; the place itself where none does.
std::size_t SkipText(std::string_view script, std::size_t place) {
  const std::string_view rest = script.substr(place);
  const auto behind = [&](std::string_view end) {
    const std::size_t found = rest.find(end, 2);
    return found == rest.npos ? script.size() : place + found + end.size();
  };
  if (rest.starts_with("//")) return behind("\n");
  if (rest.starts_with("/*")) return behind("*/");
  if (!rest.starts_with('"') && !rest.starts_with('\'')) return place;
  for (std::size_t end = place + 1; end < script.size() && script[end] != '\n'; ++end) {
    if (script[end] == '\\')
      ++end;
    else if (script[end] == script[place])
      return end + 1;
  }
  return place + 1;
}

// The functions that a script defines for all others, each from its name to its last brace.
std::map<std::string, std::string> FindFunctions(std::string_view script) {
  constexpr std::string_view word = "function";
  std::map<std::string, std::string> functions;
  std::string name;
  std::size_t start = 0;
  int depth = 0;
  for (std::size_t place = 0; place < script.size();) {
    if (const std::size_t end = SkipText(script, place); end != place) {
      place = end;
      continue;
    }
    const bool is_word = depth == 0 && script.substr(place).starts_with(word) &&
                         (place == 0 || !IsOfName(script[place - 1]));
    if (is_word) {
      start = std::min(script.find_first_not_of(" \t\r\n", place + word.size()), script.size());
      place = start;
      while (place < script.size() && IsOfName(script[place]))
        ++place;
      name = script.substr(start, place - start);
      if (place == start) ++place;
      continue;
    }
    depth += script[place] == '{';
    depth -= script[place] == '}' && depth > 0;
    const bool ends = script[place++] == '}' && depth == 0;
    if (ends && !name.empty())
      functions.insert_or_assign(std::exchange(name, {}), script.substr(start, place - start));
  }
  return functions;
}

std::string TextOf(qvPDFCoreObject* script) {
  auto* const action = dynamic_cast<qvPDFActionJavascript*>(script);
  return action ? action->GetScript().ToUTF8() : std::string();
}

}  // namespace

void qvJoinNamedScripts(qvPDFCatalog& own, qvPDFCatalog& other, std::string& log) {
  qvPDFNamesDict* const names = other.Names.Get();
  if (!names || !names->JavaScript.Get()) return;
  if (!own.Names.Get()) own.Names.Set(qvMakeRef<qvPDFNamesDict>());
  qvPDFTree& scripts = own.Names->GetJavaScript();
  std::unordered_set<std::string> known;
  std::map<std::string, std::string> functions;
  for (const qvPDFTree::Key& key : scripts.GetKeys()) {
    const std::string text = TextOf(scripts.Load(key).get());
    functions.merge(FindFunctions(text));
    known.insert(text);
  }
  for (const qvPDFTree::Key& key : names->GetJavaScript().GetKeys()) {
    const qvRef<qvPDFCoreObject> script = names->GetJavaScript().Load(key);
    const std::string text = TextOf(script.get());
    if (!script || (!text.empty() && known.contains(text))) continue;
    for (const auto& [name, body] : FindFunctions(text)) {
      const auto clash = functions.find(name);
      if (clash == functions.end() || clash->second == body) continue;
      log += "Both documents have a script function \"" + name +
             "\", and not the same one: only one of them counts\n";
    }
    const std::string name = qvMakeNewName(
        key.name, [&](const std::string& taken) { return scripts.GetEntries().contains(taken); });
    scripts.Set(std::string_view(name), qvVariant::Object(script));
  }
}

void qvJoinDocumentActions(qvPDFCatalog& own, qvPDFCatalog& other) {
  qvPDFAdditionalActions* const others = other.AA.Get();
  if (!others) return;
  if (!own.AA.Get()) return own.AA.Set(qvRef<qvPDFAdditionalActions>(others));
  for (const std::string& event : others->GetEvents()) {
    const qvRef<qvPDFAction> action(others->GetAction(event));
    qvPDFAction* const first = own.AA->GetAction(event);
    if (!action) continue;
    if (!first) {
      own.AA->SetAction(event, action);
    } else if (const std::string text = TextOf(action.get());
               text.empty() || text != TextOf(first)) {
      first->Next.Add(action);
    }
  }
}
