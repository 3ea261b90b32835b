// What is asked about files: which to open, under which name to save, and what is to become of
// changes, of signatures and of what others have written.
#pragma once

#include <QWidget>
#include <filesystem>
#include <optional>

std::optional<std::filesystem::path> AskForDocument(QWidget* parent,
                                                    const std::filesystem::path& folder);
// For a new PDF file. The user has agreed when one of that name is there.
std::optional<std::filesystem::path> AskForNewName(QWidget* parent, const char* title,
                                                   std::filesystem::path proposal);

enum class ChangesAnswer { Save, Discard, Cancel };
ChangesAnswer AskAboutChanges(QWidget* parent, const std::filesystem::path& file);

// Before a save that would take something away for good.
enum class SaveAnswer { Save, SaveAs, Cancel };
SaveAnswer AskAboutSignature(QWidget* parent, const std::string& signer);
SaveAnswer AskAboutOtherVersion(QWidget* parent, const std::filesystem::path& file);
// After one that has failed. True when the user wants to try another name.
bool OfferAnotherName(QWidget* parent, const std::string& failure);

// By its content: a name says little.
bool IsPdfFile(const std::filesystem::path& file);
