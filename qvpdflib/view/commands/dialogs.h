// The host's dialogs, in the engine's terms. Each answers nothing when the user cancels.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

class qvWindow;

// From a font key to the chosen one. Underlining isn't the dialog's matter, and stays.
std::optional<std::u16string> qvFontDialog(const qvWindow& owner, std::u16string_view font_key);
std::optional<std::filesystem::path> qvFileOpenDialog(const qvWindow& owner,
                                                      const std::string& title,
                                                      const std::filesystem::path& folder,
                                                      const std::string& filter);
