#include "engine/device/DeviceModel.h"

#include "engine/storage/Encoding.h"
#include "engine/storage/Files.h"

namespace engine {

std::string DeviceModel() {
    std::string name = Files::Read("/sys/devices/virtual/dmi/id/product_name").value_or("");
    name.erase(name.find_last_not_of(" \n") + 1);
    return name.empty() ? "PC" : name;
}

std::string MachineMark() {
    const std::string id = Files::Read("/etc/machine-id").value_or("");
    return id.empty() ? "" : ToBase64(Sha256("Wainwright/" + id)).substr(0, 8);
}

}  // namespace engine
