// What the metadata of a document say beside its title and its dates: that it is an invoice, which
// rights there are, where it comes from. An archive has new metadata, and goes on saying that.
#pragma once

#include <span>
#include <string>
#include <string_view>

// Adds to the new packet each property of the former one that it lacks. With a part of PDF/A, only
// those that this knows or that the former packet itself declares. `gone` are names like "dc:title"
// of properties that nobody wants any more.
std::string qvKeepProperties(std::string packet, std::string_view former,
                             std::span<const std::string_view> gone, int part);
