#pragma once
#include <filesystem>

namespace engine::Folders {

/// The assets lie beside the program or beside one of the folders above it.
std::filesystem::path FindAssets();

/// Nobody else may use `Files::DataFolder()` while this process runs: two programs would overwrite each other's saves.
/// Waits a moment for one that is about to end. Throws when somebody goes on using it.
void LockData();

}  // namespace engine::Folders
