// The words of a command line: files, and options with their values.
#pragma once

#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

class Arguments {
 public:
  // Options stand anywhere behind the command. IsValid is false for one that the command doesn't
  // have, or that lacks its value.
  Arguments(int argc, char** argv, std::initializer_list<std::string_view> options);

  bool IsValid() const { return is_valid_; }
  const std::vector<std::string>& Files() const { return files_; }
  // The value of an option, or the default.
  std::string Option(std::string_view name, std::string_view otherwise = "") const;
  // A whole number above 0; without the option it stays as it is. False for anything else.
  bool ReadNumber(std::string_view name, int& number) const;

 private:
  std::vector<std::string> files_;
  std::map<std::string, std::string, std::less<>> options_;
  bool is_valid_ = true;
};

// Says on standard error why a command failed; answers the program's exit status.
int Fail(std::string_view file, std::string_view reason);
