/*
 * Sorts operators by name alone, so that a follower can tell path, clip and text operators apart
 * without reading operands.
 */
#include "report/content/reading/content_operator.h"

qvContentOperator::Kind qvContentOperator::GetKind() const {
  if (name.empty() || name.size() > 2) return Kind::Other;
  const auto begins_with = [this](std::string_view letters) {
    return letters.find(name[0]) != std::string_view::npos;
  };
  if (name.size() == 1) {
    if (begins_with("mlcvyh")) return Kind::BuildsPath;
    if (begins_with("nsSfFbB")) return Kind::EndsPath;
    if (begins_with("'\"")) return Kind::ShowsText;
    return name == "W" ? Kind::ClipsToPath : Kind::Other;
  }
  if (name == "re") return Kind::BuildsPath;
  if (name == "Tj" || name == "TJ") return Kind::ShowsText;
  if (name == "W*") return Kind::ClipsToPath;
  // f*, b* and B* end a path; T*, though it ends in a star too, remains Other.
  return name[1] == '*' && begins_with("fbB") ? Kind::EndsPath : Kind::Other;
}
