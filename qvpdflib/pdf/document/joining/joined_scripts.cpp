/*
 * Joins the scripts of two documents so that both still find their functions. A small scan finds
 * the functions defined at the outermost level; where the documents define one differently,
 * FunctionRenaming picks a new name and rewrites the calls in the other document. Only then are
 * texts compared and doubles left out. Call qvJoinNamedScripts before qvJoinDocumentActions:
 * otherwise an action of the other that calls a function still to be renamed may look like the own
 * one and be dropped.
 */
#include "pdf/document/joining/joined_scripts.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <unordered_set>
#include <vector>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/joining/new_name.h"
#include "pdf/document/navigation/place_links.h"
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
  // A backslash takes the next character along, so "a\"b" is one text. If the line or script ends
  // before the quote comes again, only the opening quote is skipped.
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
  // Texts and comments are jumped over first, so braces in them don't count. "function twice(n) {
  // return 2 * n; }" gives the key "twice" and the value "twice(n) { return 2 * n; }". A function
  // inside another is only part of that one's body, as depth isn't 0 there.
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
    // Clearing the name keeps a later block at this level, such as that of an if, from being
    // recorded. If a script defines a name twice, the last one counts, as in JavaScript.
    if (ends && !name.empty())
      functions.insert_or_assign(std::exchange(name, {}), script.substr(start, place - start));
  }
  return functions;
}

// Empty for null and for actions of another kind, so two empty texts don't mean the same script.
std::string TextOf(qvPDFCoreObject* script) {
  auto* const action = dynamic_cast<qvPDFActionJavascript*>(script);
  return action ? action->GetScript().ToUTF8() : std::string();
}

}  // namespace

// ---- Functions with new names ------------------------------------------------------------

namespace {

// Made from the functions of both documents, then led through the scripts of the other, and asked
// for its log last: the unsure calls are only found while scripts are rewritten.
class FunctionRenaming {
 public:
  using Functions = std::map<std::string, std::string>;

  // Of both documents, with their bodies.
  FunctionRenaming(const Functions& own, const Functions& other) {
    for (const auto& [name, body] : other) {
      const auto clash = own.find(name);
      // Bodies are compared as text, parameters and blanks included: the same function in another
      // layout gets a new name too.
      if (clash == own.end() || clash->second == body) continue;
      new_names_[name] = qvMakeNewName(name, [&](const std::string& taken) {
        return own.contains(taken) || other.contains(taken);
      });
    }
  }

  bool IsEmpty() const { return new_names_.empty(); }

  // Reaches the scripts in actions of the catalog, the fields, the annotations and the pages. The
  // named ones aren't among them; qvJoinNamedScripts passes those one by one.
  void Follow(qvPDFDocument& document) {
    qvPDFCatalog& catalog = document.GetCatalog();
    Follow(catalog.AA.Get());
    if (const auto* const form = catalog.AcroForm.Get())
      qvForEachField(form->Fields, [&](qvPDFAcroFormField& field) { Follow(field); });
    for (std::size_t index = 0; qvPDFPage* const page = document.GetPagePtr(index); ++index) {
      for (std::size_t i = 0; i < page->GetAnnotCount(); ++i) {
        if (qvPDFAnnot* const annotation = page->GetAnnot(i)) Follow(*annotation);
      }
      Follow(qvFindPageActions(*page).get());
    }
  }

  void Follow(qvPDFAction* first) {
    if (!first) return;
    for (qvPDFAction* const action : first->GetChain()) {
      auto* const script = dynamic_cast<qvPDFActionJavascript*>(action);
      if (!script || !done_.insert(script).second) continue;
      const std::string before = TextOf(script);
      const std::string now = RenameIn(before);
      if (now != before) script->SetScript(qvString::FromUTF8(now));
    }
  }

  std::string Describe() const {
    std::string log;
    for (const auto& [name, new_name] : new_names_) {
      log += "Both documents have a script function \"" + name +
             "\", and not the same one: that of the other is \"" + new_name + "\" now\n";
      if (unsure_.contains(name))
        log += "A script may still call \"" + name + "\" and mean \"" + new_name + "\"\n";
    }
    return log;
  }

 private:
  void Follow(qvPDFAnnot& annotation) {
    Follow(annotation.A.Get());
    Follow(annotation.AA.Get());
  }
  void Follow(qvPDFAdditionalActions* actions) {
    if (!actions) return;
    for (const std::string& event : actions->GetEvents())
      Follow(actions->GetAction(event));
  }

  // A member of some object, or a key, may only happen to have the name.
  static bool MeansFunction(std::string_view before, std::string_view behind) {
    const auto trimmed = [](std::string_view text) {
      return text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
    };
    // If twice has a new name, "this.twice(2)" follows but "list.twice(2)" doesn't. In "{twice:
    // 1}" it is a key, while in "x ? twice : 0" the question mark shows that the colon belongs to
    // a choice.
    before = trimmed(before);
    if (before.ends_with('.'))
      return trimmed(before.substr(0, before.size() - 1)).ends_with("this");
    behind.remove_prefix(std::min(behind.find_first_not_of(" \t\r\n"), behind.size()));
    return !behind.starts_with(':') || before.ends_with('?');
  }

  std::string RenameIn(std::string_view script) {
    std::string renamed;
    // Cuts the script into texts or comments, whole words and single other characters, and puts
    // them together again. Only a whole piece is looked up, so "twice2" isn't taken for "twice".
    for (std::size_t place = 0; place < script.size();) {
      std::size_t end = SkipText(script, place);
      const bool is_text = end != place;
      if (!is_text && IsOfName(script[place])) {
        while (end < script.size() && IsOfName(script[end]))
          ++end;
      }
      end = std::max(end, place + 1);
      const std::string word(script.substr(place, end - place));
      const auto found = new_names_.find(word);
      const bool is_called =
          found != new_names_.end() && MeansFunction(script.substr(0, place), script.substr(end));
      renamed += is_called ? found->second : word;
      // As for  eval("twice(2)").
      for (const auto& [name, new_name] : new_names_) {
        // The text itself stays; the name is only noted for the log. Comments begin with a slash
        // and call nothing.
        if (is_text && !word.starts_with('/') && word.find(name + '(') != word.npos)
          unsure_.insert(name);
      }
      place = end;
    }
    return renamed;
  }

  std::map<std::string, std::string> new_names_;
  std::unordered_set<std::string> unsure_;
  std::unordered_set<const qvPDFAction*> done_;  // several may share one
};

}  // namespace

// Each once: many names may lead to one.
static std::vector<qvRef<qvPDFCoreObject>> ListScripts(qvPDFTree& names) {
  std::vector<qvRef<qvPDFCoreObject>> scripts;
  std::unordered_set<const qvPDFCoreObject*> listed;
  for (const qvPDFTree::Key& key : names.GetKeys()) {
    qvRef<qvPDFCoreObject> script = names.Load(key);
    if (script && listed.insert(script.get()).second) scripts.push_back(std::move(script));
  }
  return scripts;
}

void qvJoinNamedScripts(qvPDFCatalog& own, qvPDFDocument& other, std::string& log) {
  qvPDFNamesDict* const names = other.GetCatalog().Names.Get();
  // Without named scripts the other document brings no functions that could clash, and the own one
  // needs no names dictionary for them.
  if (!names || !names->JavaScript.Get()) return;
  if (!own.Names.Get()) own.Names.Set(qvMakeRef<qvPDFNamesDict>());
  qvPDFTree& scripts = own.Names->GetJavaScript();
  qvPDFTree& others = names->GetJavaScript();
  std::unordered_set<std::string> known;
  FunctionRenaming::Functions functions, other_functions;
  for (const qvRef<qvPDFCoreObject>& script : ListScripts(scripts)) {
    const std::string text = TextOf(script.get());
    functions.merge(FindFunctions(text));
    known.insert(text);
  }
  const std::vector<qvRef<qvPDFCoreObject>> new_scripts = ListScripts(others);
  for (const qvRef<qvPDFCoreObject>& script : new_scripts)
    other_functions.merge(FindFunctions(TextOf(script.get())));
  FunctionRenaming renaming(functions, other_functions);
  if (!renaming.IsEmpty()) renaming.Follow(other);
  std::unordered_set<const qvPDFCoreObject*> unneeded;
  for (const qvRef<qvPDFCoreObject>& script : new_scripts) {
    // Renamed before comparing: where both have a script "twice(2);" but define twice differently,
    // the other's now calls the new name and no longer equals the own one. Compared earlier, it
    // would be left out and its call lost.
    if (!renaming.IsEmpty()) renaming.Follow(dynamic_cast<qvPDFAction*>(script.get()));
    const std::string text = TextOf(script.get());
    if (!text.empty() && known.contains(text)) unneeded.insert(script.get());
  }
  qvTakenNames taken(scripts);
  for (const qvPDFTree::Key& key : others.GetKeys()) {
    const qvRef<qvPDFCoreObject> script = others.Load(key);
    if (!script || unneeded.contains(script.get())) continue;
    scripts.Set(std::string_view(taken.Take(key.name)), qvVariant::Object(script));
  }
  log += renaming.Describe();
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
      // Both are kept, the other's chained behind the own one. An action without script text can't
      // be compared and is added too.
      first->Next.Add(action);
    }
  }
}
