/*
 * Keeps a list of settings for each saved state while a content stream is read, and writes them
 * out again as operators. Follow opens a level at q, drops it at Q and otherwise replaces the
 * setting that has the same key, while clips pile up beside these. GetOperators goes through the
 * levels from the outermost and moves the matrix to where a setting needs it.
 */
#include "report/content/writing/state_replay.h"

#include <algorithm>

#include "dc/pdf/content.h"

namespace {

struct ReplayRow {
  std::string_view name;
  std::string_view key;
  std::string_view ends = {};  // the key of a setting that means nothing after this one
};
// Operators that set the same thing share a key. After cs, scn and g only g is left: it forgets
// the colour under sc and takes the place of the space under cs.
constexpr ReplayRow replay_rows[] = {
    {"g", "cs", "sc"}, {"rg", "cs", "sc"}, {"k", "cs", "sc"}, {"cs", "cs", "sc"},
    {"G", "CS", "SC"}, {"RG", "CS", "SC"}, {"K", "CS", "SC"}, {"CS", "CS", "SC"},
    {"sc", "sc"},      {"scn", "sc"},      {"SC", "SC"},      {"SCN", "SC"},
    {"w", "w"},        {"J", "J"},         {"j", "j"},        {"M", "M"},
    {"d", "d"},        {"ri", "ri"},       {"i", "i"},        {"Tc", "Tc"},
    {"Tw", "Tw"},      {"Tz", "Tz"},       {"TL", "TL"},      {"Tf", "Tf"},
    {"Tr", "Tr"},      {"Ts", "Ts"},
};

std::string PathOperators(const qvPath& path) {
  std::string text;
  auto point = path.Points().begin();
  const auto add = [&](int count, std::string_view name) {
    for (; count > 0; --count, ++point)
      text += qvExactOperator({point->x, point->y}, "");
    text.append(name).append("\n");
  };
  for (const qvPath::Verb verb : path.Verbs()) {
    using enum qvPath::Verb;
    verb == MoveTo    ? add(1, "m")
    : verb == LineTo  ? add(1, "l")
    : verb == CurveTo ? add(3, "c")
                      : add(0, "h");
  }
  return text;
}

}  // namespace

// The bytes have to end with the name. For gs the key begins at the slash, so /A gs and /B gs are
// both kept, while a second /A gs replaces the first.
void qvStateReplay::Follow(std::string_view name, std::string_view bytes,
                           const qvContentState& state) {
  if (name == "q") {
    levels_.push_back({state.ctm, {}});
  } else if (name == "Q") {
    // A Q without its q is ignored, so the first level stays and levels_.back() is valid.
    if (GetDepth() > 0) levels_.pop_back();
  } else if (name == "cm") {
    levels_.back().ctm = state.ctm;
  } else if (name == "gs") {
    // It may hold a mask, which lies where the matrix says now.
    Set(bytes.substr(std::min(bytes.find('/'), bytes.size() - name.size())), bytes, state.ctm);
  } else if (name == "TD") {
    Set("TL", qvExactOperator({state.leading}, "TL"));
  } else if (name == "\"") {
    Set("Tw", qvExactOperator({state.word_spacing}, "Tw"));
    Set("Tc", qvExactOperator({state.character_spacing}, "Tc"));
  } else if (const ReplayRow* row = std::ranges::find(replay_rows, name, &ReplayRow::name);
             row != std::end(replay_rows)) {
    if (!row->ends.empty()) Forget(row->ends);
    Set(row->key, bytes);
  }
}

void qvStateReplay::Forget(std::string_view key) {
  std::vector<Setting>& settings = levels_.back().settings;
  const auto former = std::ranges::find(settings.rbegin(), settings.rend(), key, &Setting::key);
  // The base of a reverse iterator lies one past its element, hence the step before taking it.
  if (former != settings.rend()) settings.erase(std::next(former).base());
}

void qvStateReplay::Set(std::string_view key, std::string_view operators,
                        std::optional<qvMatrix> ctm) {
  // The new setting goes to the end even when it replaces one, so that a colour still follows its
  // colour space.
  Forget(key);
  levels_.back().settings.push_back({std::string(key), std::string(operators), ctm});
}

void qvStateReplay::AddClip(std::string operators, const qvMatrix& ctm) {
  // Clips intersect, so each one is kept and none takes the place of another.
  levels_.back().settings.push_back({{}, std::move(operators), ctm});
}

std::string qvStateReplay::AddClipOf(const qvContentState& state) {
  const auto to_user = state.ctm.Inverse();
  if (!to_user || !state.clip) return {};
  qvPathBuilder outline;
  if (const qvPathRef& path = state.clip->GetPath()) {
    outline.Append(*path);
  } else {
    outline.AddRectangle(state.clip->GetRectangle());
  }
  // The inverse matrix takes the outline back to the coordinates in which operators are written; n
  // ends the path without painting it.
  std::string operators = PathOperators(*outline.Finish()->Transformed(*to_user)) + "W n";
  AddClip(operators, state.ctm);
  return operators;
}

std::string qvStateReplay::GetOperators() const {
  std::string text;
  qvMatrix now = start_;
  const auto go_to = [&](const qvMatrix& ctm) {
    // Writes the step from now to ctm: from a scale of 2 to one of 6 it is a scale of 3.
    if (const auto back = now.Inverse()) text += qvExactConcatenation(ctm.Then(*back));
    now = ctm;
  };
  for (const Level& level : levels_) {
    if (&level != &levels_.front()) text += "q\n";
    for (const Setting& setting : level.settings) {
      if (setting.ctm) go_to(*setting.ctm);
      text.append(setting.operators).append("\n");
    }
    // This has to come before the q of the next level, so that a later Q returns to this matrix.
    go_to(level.ctm);
  }
  return text;
}
