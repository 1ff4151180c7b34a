#include "engine/storage/Files.h"

#include <atomic>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <mutex>
#include <set>
#include <system_error>
#include <unistd.h>

#include "engine/base/Log.h"

namespace engine {
namespace {

namespace fs = std::filesystem;

/// An open file that is closed at the end of the block.
class Descriptor {
public:
    Descriptor(const fs::path& file, int flags, mode_t mode = 0666)
        : number_(open(file.c_str(), flags | O_CLOEXEC, mode)) {}
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    ~Descriptor() {
        if (number_ >= 0) close(number_);
    }
    int Number() const { return number_; }

private:
    int number_;
};

bool WriteAll(int descriptor, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t written = write(descriptor, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        bytes.remove_prefix(static_cast<size_t>(written));
    }
    return true;
}

bool WriteAndSync(const fs::path& file, std::string_view bytes, Files::Readers readers) {
    const Descriptor target(file, O_WRONLY | O_CREAT | O_TRUNC, readers == Files::Readers::All ? 0666 : 0600);
    return target.Number() >= 0 && WriteAll(target.Number(), bytes) && fsync(target.Number()) == 0;
}

void Sync(const fs::path& place) {
    const Descriptor opened(place, O_RDONLY);
    if (opened.Number() >= 0) fsync(opened.Number());
}

/// Answers whether all of the copy is on the disk. Without fs::copy_file, which fails on a USB stick that others own:
/// it sets the mode, too.
bool Copy(const fs::path& file, const fs::path& other) try {
    const auto bytes = Files::Read(file);
    return bytes && WriteAndSync(other, *bytes, Files::Readers::OwnerAlone);
} catch (const std::exception&) {
    return false;
}

fs::path Beside(fs::path file, const char* ending) { return file += ending; }

/// A device or a pipe, which would be gone with a file in its place. So would /dev/stdout, a link into /proc that may
/// lead to a file.
bool IsNoPlaceForFiles(const fs::path& file) {
    std::error_code error;
    const bool leadsToProcess = fs::read_symlink(file, error).native().starts_with("/proc/");
    if (!leadsToProcess && !fs::is_other(fs::status(file, error))) return false;
    errno = EINVAL;
    return true;
}

/// Whether the log has not told yet how the writes of this file go. Many of those that fail are soon tried again.
bool IsNews(const fs::path& file, bool done) {
    static std::mutex mutex;
    static std::set<fs::path> failing;
    const std::lock_guard lock(mutex);
    return done ? failing.erase(file) > 0 : failing.insert(file).second;
}

/// A folder for processes that were given none, such as tests.
struct TemporaryFolder {
    fs::path path;
    TemporaryFolder() {
        std::string name = (fs::temp_directory_path() / "wainwright-XXXXXX").string();
        if (!mkdtemp(name.data())) throw std::system_error(errno, std::generic_category(), "Could not make " + name);
        path = name;
    }
    ~TemporaryFolder() {
        std::error_code ignored;
        fs::remove_all(path, ignored);
    }
};

fs::path& ChosenFolder() {
    static fs::path folder;
    return folder;
}

}  // namespace

const fs::path& Files::DataFolder() {
    if (!ChosenFolder().empty()) return ChosenFolder();
    static const TemporaryFolder temporary;
    return temporary.path;
}

void Files::SetDataFolder(fs::path folder) { ChosenFolder() = std::move(folder); }

bool Files::IsDataKept() { return !ChosenFolder().empty(); }

std::optional<std::string> Files::Read(const fs::path& file) {
    const auto fail = [&file] {
        throw std::system_error(errno, std::generic_category(), "Could not read " + file.string());
    };
    const Descriptor source(file, O_RDONLY);
    if (source.Number() < 0) {
        if (errno != ENOENT && errno != ENOTDIR) fail();
        return {};
    }
    std::error_code unknown;
    const auto size = fs::file_size(file, unknown);
    std::string bytes(unknown ? 0 : size, '\0');
    size_t count = 0;
    for (;;) {
        if (count == bytes.size()) bytes.resize(std::max<size_t>(bytes.size() * 2, 4096));
        const ssize_t piece = read(source.Number(), bytes.data() + count, bytes.size() - count);
        if (piece < 0 && errno == EINTR) continue;
        if (piece < 0) fail();
        if (piece == 0) break;
        count += static_cast<size_t>(piece);
    }
    bytes.resize(count);
    return bytes;
}

bool Files::Write(const fs::path& file, std::string_view bytes) { return WriteKeepingOld(file, bytes, {}); }

bool Files::WriteKeepingOld(const fs::path& file, std::string_view bytes, const fs::path& old, Readers readers) {
    std::error_code error;
    if (file.has_parent_path()) fs::create_directories(file.parent_path(), error);
    static std::atomic<int> number = 0;
    const std::string ending = "." + std::to_string(getpid()) + "-" + std::to_string(++number) + kUnfinished;
    const fs::path fresh = Beside(file, ending.c_str());
    const Descriptor before(file, O_PATH);  // while it is open, nothing else gets its place on the disk
    bool done = !IsNoPlaceForFiles(file) && WriteAndSync(fresh, bytes, readers);
    if (done && !old.empty()) KeepAs(file, old);
    done = done && rename(fresh.c_str(), file.c_str()) == 0;
    if (!done) {
        const std::string reason = strerror(errno);
        if (IsNews(file, false)) Log::Error("Could not write " + file.string() + ": " + reason);
        fs::remove(fresh, error);
        return false;
    }
    if (IsNews(file, true)) Log::Information("Could write " + file.string() + " again");
    Sync(file.has_parent_path() ? file.parent_path() : fs::path("."));
    Sync(file);  // on a USB stick its name leads to the file before until then
    return true;
}

void Files::KeepAs(const fs::path& file, const fs::path& other) {
    std::error_code error;
    fs::remove(other, error);
    if (error) return;  // it may be the file itself under its other name
    fs::create_hard_link(file, other, error);
    if (!error) return;
    // On many USB sticks a file has one name only. Half a copy helps nobody.
    if (!Copy(file, other)) fs::remove(other, error);
}

bool Files::Delete(const fs::path& file) {
    std::error_code error;
    return fs::remove(file, error);
}

void Files::DeleteUnfinished(const fs::path& folder) {
    Sync(folder / "..");  // on a USB stick, syncing a new folder itself has an effect only after this
    std::error_code error;
    std::vector<fs::path> unfinished;
    for (fs::directory_iterator place(folder, error), end; !error && place != end; place.increment(error)) {
        if (place->path().extension() == kUnfinished) unfinished.push_back(place->path());
    }
    for (const fs::path& file : unfinished) fs::remove(file, error);
}

}  // namespace engine
