#include "engine/device/DeviceModel.h"

#include "engine/storage/Encoding.h"
#include "engine/storage/Files.h"

namespace engine {
namespace {

/// Some systems hide what others tell.
std::string ReadIfShown(const std::filesystem::path& file) {
    try {
        return Files::Read(file).value_or("");
    } catch (const std::system_error&) {
        return "";
    }
}

}  // namespace

std::string DeviceModel() {
    std::string name = ReadIfShown("/sys/devices/virtual/dmi/id/product_name");
    name.erase(name.find_last_not_of(" \n") + 1);
    return name.empty() ? "PC" : name;
}

std::string MachineMark(const std::filesystem::path& idFile) {
    const std::string id = ReadIfShown(idFile);
    return id.empty() ? "" : ToBase64(Sha256("Wainwright/" + id)).substr(0, 8);
}

}  // namespace engine
