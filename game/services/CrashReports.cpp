#include "game/services/CrashReports.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <csignal>
#include <cstring>
#include <execinfo.h>
#include <fcntl.h>
#include <map>
#include <mutex>
#include <unistd.h>

#include "engine/base/Log.h"
#include "engine/storage/Files.h"
#include "game/lib/AppVersion.h"

namespace game {
namespace {

constexpr size_t kBytesOfLines = 1 << 15;

/// The last bytes of all that was written to it. A signal may read it at any moment: it is always there and never
/// moves.
class Tail {
public:
    void Add(std::string_view text) {
        for (const char c : text) bytes_[end_++ % kBytesOfLines] = c;
    }
    /// The older part and the newer one.
    std::pair<std::string_view, std::string_view> Parts() const {
        const size_t cut = end_ % kBytesOfLines;
        if (end_ < kBytesOfLines) return {{}, {bytes_.data(), cut}};
        return {{bytes_.data() + cut, kBytesOfLines - cut}, {bytes_.data(), cut}};
    }

private:
    std::array<char, kBytesOfLines> bytes_;
    size_t end_ = 0;
};

struct Reporter {
    std::mutex mutex;
    Tail lines;
    std::map<std::string, std::string, std::less<>> keys;
    std::array<char, 1024> keysText{};  // for the signal
    std::filesystem::path file;
    int survived = 0;
};

Reporter& TheReporter() {
    static Reporter& reporter = *new Reporter;  // crashes come until the very end
    return reporter;
}

int openFile = -1;

// Only what a signal may call.
void Put(std::string_view text) { [[maybe_unused]] const ssize_t written = write(openFile, text.data(), text.size()); }
void Put(int64_t number) {
    char digits[20];
    Put({digits, std::to_chars(std::begin(digits), std::end(digits), number).ptr});
}

constexpr std::string_view kHead = "\n==== ", kCrash = "Crash", kSurvived = "Survived";
constexpr std::string_view kTold = "\n==== The player was told of those above.\n";

void PutHeader(std::string_view what) {
    Put(kHead);
    Put(what);
    Put(", version ");
    Put(kAppVersion);
    Put(", Unix time ");
    Put(int64_t{time(nullptr)});
    Put("\n");
    Put(TheReporter().keysText.data());
}

void PutLines() {
    const auto [older, newer] = TheReporter().lines.Parts();
    Put("-- the log before it\n");
    Put(older);
    Put(newer);
}

/// The signal then ends the program as it would have done.
void ReportCrash(int signal) {
    PutHeader(kCrash);
    Put("signal ");
    Put(int64_t{signal});
    Put("\n-- where it was\n");
    void* calls[64];
    backtrace_symbols_fd(calls, backtrace(calls, std::size(calls)), openFile);
    PutLines();
    raise(signal);
}

void HeedCrashes() {
    static std::array<char, 1 << 16> stack;  // the program's own may be what is full
    const stack_t other{.ss_sp = stack.data(), .ss_flags = 0, .ss_size = stack.size()};
    sigaltstack(&other, nullptr);
    void* call;
    backtrace(&call, 1);  // the first call loads a library
    struct sigaction action {};
    action.sa_handler = ReportCrash;
    action.sa_flags = static_cast<int>(SA_RESETHAND | SA_ONSTACK);
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) sigaction(signal, &action, nullptr);
}

/// Drops the older half when another report might not fit.
void MakeRoom(const std::filesystem::path& file) {
    constexpr size_t kLargestReport = 4 * kBytesOfLines;
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(file, error);
    if (error || size + kLargestReport <= CrashReports::kMostBytes) return;
    const std::string text = engine::Files::Read(file).value_or("");
    const size_t report = text.find("\n====", text.size() - std::min(text.size(), CrashReports::kMostBytes / 2));
    engine::Files::Write(file, report == text.npos ? std::string_view() : std::string_view(text).substr(report));
}

bool HasNews(const std::filesystem::path& file) {
    const std::string text = engine::Files::Read(file).value_or("");
    const size_t told = text.rfind(kTold), begin = told == text.npos ? 0 : told + kTold.size();
    return std::ranges::any_of(std::array{kCrash, kSurvived}, [&](std::string_view kind) {
        return text.find(std::string(kHead).append(kind), begin) != text.npos;
    });
}

void Open(const std::filesystem::path& file) {
    if (openFile >= 0) close(openFile);
    openFile = open(file.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
}

}  // namespace

void CrashReports::Begin(const std::filesystem::path& file) {
    const bool hasNews = HasNews(file);
    if (hasNews) engine::Log::Warning("Something went wrong before; the reports are in " + file.string());
    TheReporter().file = file;
    MakeRoom(file);
    Open(file);
    if (openFile < 0) return;
    if (hasNews) Put(kTold);
    HeedCrashes();
}

void CrashReports::AddLine(std::string_view line) {
    constexpr size_t kLongest = 2000;
    Reporter& reporter = TheReporter();
    const std::lock_guard lock(reporter.mutex);
    reporter.lines.Add(line.substr(0, kLongest));
    reporter.lines.Add("\n");
}

void CrashReports::SetKey(std::string_view key, std::string_view value) {
    Reporter& reporter = TheReporter();
    const std::lock_guard lock(reporter.mutex);
    reporter.keys[std::string(key)] = value;
    std::string text;
    for (const auto& [name, known] : reporter.keys) text += name + ": " + known + "\n";
    text.resize(std::min(text.size(), reporter.keysText.size() - 1));
    std::strcpy(reporter.keysText.data(), text.c_str());
}

std::string CrashReports::LastLines() {
    Reporter& reporter = TheReporter();
    const std::lock_guard lock(reporter.mutex);
    const auto [older, newer] = reporter.lines.Parts();
    return std::string(older).append(newer);
}

void CrashReports::ReportSurvived(std::string_view details) {
    constexpr int kMostInOneRun = 100;
    constexpr size_t kLongest = 1 << 14;
    Reporter& reporter = TheReporter();
    const std::lock_guard lock(reporter.mutex);
    if (openFile < 0 || ++reporter.survived > kMostInOneRun) return;
    MakeRoom(reporter.file);
    Open(reporter.file);
    PutHeader(details.ends_with(kUserReport) ? kUserReport : kSurvived);
    Put(details.substr(0, kLongest));
    Put("\n");
    PutLines();
}

}  // namespace game
