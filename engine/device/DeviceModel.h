#pragma once
#include <filesystem>
#include <string>

namespace engine {

/// What the maker calls this machine; "PC" where nobody says.
std::string DeviceModel();
/// Tells machines of one model apart, and nothing more about them. Empty where the system has no id of its own, or
/// hides it.
std::string MachineMark(const std::filesystem::path& idFile = "/etc/machine-id");

}  // namespace engine
