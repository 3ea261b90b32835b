/*
 * Lists the fields of a form and puts into words what they take. ListFields walks the FormFields
 * attribute and joins fields of one name into one entry; DescribeChoices and DescribeFields both
 * work from that list and share JoinChoices for the wording. The list is made anew at each call,
 * so it shows the values of that moment.
 */
#include "apps/folvane/fields.h"

#include <algorithm>
#include <sstream>
#include <unordered_map>
#include <unordered_set>

#include "apps/folvane/arguments.h"

using namespace Varkel::Folvane;

namespace {

std::string TextOf(const IqvObject& object, std::string_view attribute) {
  return object.Attribute(attribute).Value().ToString();
}

// Several widgets may stand for the same value.
std::vector<std::string> ListLines(const std::string& text) {
  std::vector<std::string> list;
  std::unordered_set<std::string> known;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    if (line.ends_with('\r')) line.pop_back();
    if (!line.empty() && known.insert(line).second) list.push_back(line);
  }
  return list;
}

// An empty list stands for any text, as for a text field or a box with EditBox set. "checkbox"
// ends with "box" too, so it has to be tested first. "Off" always goes last, and AddChoices relies
// on that.
std::vector<std::string> ListChoices(const IqvObject& field) {
  const std::string kind = TextOf(field, "JSType");
  std::vector<std::string> choices;
  if (kind == "checkbox" || kind == "radiobutton") {
    choices = ListLines(TextOf(field, "ExportValues"));
    choices.emplace_back("Off");
  } else if (kind.ends_with("box") && !field.Attribute("EditBox").Value().ToBool()) {
    choices = ListLines(TextOf(field, "Items"));
  }
  return choices;
}

// New choices go in before the last one, so that "Off" stays at the end: "Single, Off" and
// "Married, Off" give "Single, Married, Off".
void AddChoices(std::vector<std::string>& choices, const std::vector<std::string>& others) {
  for (const std::string& one : others) {
    if (std::ranges::count(choices, one) == 0) choices.insert(choices.end() - 1, one);
  }
}

std::string JoinChoices(const std::vector<std::string>& choices) {
  std::string text;
  for (const std::string& choice : choices) {
    // Compared by address, so only the last element itself gets the " or ".
    const bool is_last = &choice == &choices.back();
    text += (text.empty() ? "" : is_last ? " or " : ", ") + choice;
  }
  return text;
}

}  // namespace

// Buttons that are fields of one name are one group, as if they were widgets of one field.
std::vector<FormField> ListFields(const IqvDocument& document) {
  // Any number of fields can share one long value, or list of choices.
  constexpr std::size_t most_text = 50'000'000;
  std::size_t length = 0;
  std::vector<FormField> fields;
  std::unordered_map<std::string, std::size_t> places;
  for (const IqvObject& field : document.Attribute("FormFields").Value().ToObjects()) {
    const std::string kind = TextOf(field, "JSType");
    if (kind.empty() || kind == "button" || kind == "signature") continue;
    // fields.size() is the index that the entry pushed below will get. Skipped kinds must be left
    // out before this, or the indexes would be wrong. A later field of the same name adds only its
    // choices; the value is that of the first.
    const auto [place, is_new] = places.emplace(field.Name(), fields.size());
    if (!is_new) {
      AddChoices(fields[place->second].choices, ListChoices(field));
      continue;
    }
    fields.push_back({field.Name(), kind, TextOf(field, "Value"), ListChoices(field),
                      !field.Attribute("Editable").Value().ToBool()});
    length += fields.back().value.size();
    for (const std::string& choice : fields.back().choices)
      length += choice.size();
    if (length > most_text) throw Failure("the form", "its fields hold too much text to list");
  }
  return fields;
}

std::string DescribeChoices(const IqvDocument& document, const IqvObject& field) {
  const std::vector<FormField> fields = ListFields(document);
  // The listed entry has the choices of all fields of this name. A field that isn't listed, such
  // as a button, answers for itself.
  const auto listed = std::ranges::find(fields, field.Name(), &FormField::name);
  return JoinChoices(listed == fields.end() ? ListChoices(field) : listed->choices);
}

std::string DescribeFields(const IqvDocument& document) {
  std::string text;
  for (const FormField& field : ListFields(document)) {
    if (field.is_read_only) continue;
    text += "\n  " + field.name;
    if (!field.choices.empty()) text += ": " + JoinChoices(field.choices);
  }
  return text;
}
