// The operators that led to the graphics state at some place of a content stream, saved states
// included. A clip can only be left by restoring the state before it; with these the state is made
// again afterwards, in the content's own words, so that it also holds what no class here knows.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "report/content/reading/content_target.h"

class qvStateReplay {
 public:
  explicit qvStateReplay(const qvMatrix& start) : start_(start), levels_{{start, {}}} {}

  // After each operator but those of paths, with the state that it has led to.
  void Follow(std::string_view name, std::string_view bytes, const qvContentState& state);
  // A path with the operators that clip to it.
  void AddClip(std::string operators, const qvMatrix& ctm);
  // The innermost part of the state's clip. Answers the operators that make it.
  std::string AddClipOf(const qvContentState& state);

  // How many states are saved.
  std::size_t GetDepth() const { return levels_.size() - 1; }
  // What leads from the state of the beginning to the present one.
  std::string GetOperators() const;

 private:
  struct Setting {
    std::string key;  // a later setting with the same one takes its place; clips have none
    std::string operators;
    std::optional<qvMatrix> ctm;  // where that matters
  };
  struct Level {
    qvMatrix ctm;  // at its end
    std::vector<Setting> settings;
  };
  void Set(std::string_view key, std::string_view operators, std::optional<qvMatrix> ctm = {});
  void Forget(std::string_view key);

  qvMatrix start_;
  std::vector<Level> levels_;
};
