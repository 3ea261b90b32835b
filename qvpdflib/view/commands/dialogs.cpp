#include "view/commands/dialogs.h"

#include <algorithm>

#include "core/text/font_names.h"
#include "platform/text.h"
#include "platform/window.h"

std::optional<std::u16string> qvFontDialog(const qvWindow& owner, std::u16string_view font_key) {
  constexpr double per_point = 10000, largest = 10000;
  qvFontRecord font = qvParseFontKey(font_key).value_or(qvFontRecord());
  Varkel::Folvane::IqvFontChoice choice{WideToUTF8(font.face_name), font.size / per_point,
                                        font.weight, font.italic != 0, font.strike_out != 0};
  if (!owner.GetHooks().ChooseFont(choice) || !(choice.points > 0)) return std::nullopt;
  // Some fonts of files have no name, and may keep that.
  if (choice.face.empty() && !font.face_name.empty()) return std::nullopt;
  font.face_name = UTF8ToWide(choice.face);
  font.size = static_cast<std::int32_t>(std::lround(std::min(choice.points, largest) * per_point));
  font.weight = choice.weight;
  font.italic = choice.italic;
  font.strike_out = choice.strike_out;
  return qvMakeFontKey(font);
}

std::optional<std::filesystem::path> qvFileOpenDialog(const qvWindow& owner,
                                                      const std::string& title,
                                                      const std::filesystem::path& folder,
                                                      const std::string& filter) {
  Varkel::Folvane::IqvFileChoice choice{title, folder.string(), filter, {}};
  if (!owner.GetHooks().ChooseFile(choice) || choice.path.empty()) return std::nullopt;
  return choice.path;
}
