#include "engine/base/Thread.h"

#include <pthread.h>
#include <sys/resource.h>
#include <time.h>
#include <unistd.h>

#include "engine/base/Guard.h"
#include "engine/base/Log.h"

namespace engine {

Thread::Thread(std::string name, Work work, Priority priority) : name_(std::move(name)) {
    thread_ = std::jthread([this, work = std::move(work), priority](const std::stop_token& stop) {
        static constexpr std::array kNiceness{10, 5, 0, -5, -10};
        pthread_setname_np(pthread_self(), name_.substr(0, 15).c_str());
        setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), kNiceness[static_cast<size_t>(priority)]);
        Guarded("the thread " + name_, [&] { work(stop); });
        ended_.Set();
    });
}

Thread::~Thread() {
    RequestStop();
    while (!WaitForEnd(std::chrono::seconds(5))) Log::Warning("Still waiting for the end of the thread " + name_);
}

double Thread::ProcessorSeconds() {
    clockid_t clock;
    timespec used{};
    if (pthread_getcpuclockid(thread_.native_handle(), &clock) != 0 || clock_gettime(clock, &used) != 0) return 0;
    return static_cast<double>(used.tv_sec) + static_cast<double>(used.tv_nsec) / 1e9;
}

}  // namespace engine
