#include "engine/tween/Tween.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <utility>
#include <vector>

#include "engine/base/Guard.h"

namespace engine {
namespace {

constexpr uint32_t kNone = UINT32_MAX;
constexpr int kForEver = -1;

/// What a sequence holds: a tween, or a call, which takes no time.
struct Part {
    enum class State : uint8_t { Ahead, Running, Passed };
    double begin = 0, end = 0;
    uint32_t slot = kNone;
    std::function<void()> call;
    State state = State::Ahead;
};

struct Record {
    uint32_t serial = 1;
    bool used = false, knowsStart = false, relative = false, inSequence = false;
    Handle<Tracked> target, id;
    bool hasId = false;
    TweenedValue value;  // nothing to access in a sequence
    Course course;
    double duration = 0, delay = 0;
    float speed = 1;
    int loops = 1;  // negative: for ever
    Loop loop = Loop::Restart;
    double time = 0;  // since the start, the delay included
    std::function<void()> onComplete;

    // Of a sequence.
    std::vector<Part> parts;  // by their beginning
    double joinAt = 0;
    int round = 0;
    double playhead = 0;

    bool IsSequence() const { return !value.access; }
    double Length() const { return delay + duration * std::abs(loops); }
    bool IsOrphan() const { return !target || (hasId && !id); }
};

/// A tween that Step moves on. The addresses make searching quick; whether they still mean the same object, the
/// record's handles know.
struct Running {
    uint32_t slot, serial;
    const Tracked* target;
    const Tracked* id;
    bool isNew;  // the next Step ends the frame in which it was started
};

// A slot is used again once its tween has ended, with a new serial number, so that old names find nothing. Setters and
// callbacks may end any tween: whoever has called one looks his record up again.
std::deque<Record> records;
std::vector<uint32_t> freeSlots;
std::vector<Running> running;  // in the order of their start
uint32_t startedCount = 0;
bool isStepping = false;

Record* Find(uint32_t slot, uint32_t serial) {
    return slot < records.size() && records[slot].serial == serial && records[slot].used ? &records[slot] : nullptr;
}

uint32_t Take(Tracked* target, float duration) {
    if (freeSlots.empty()) {
        freeSlots.push_back(static_cast<uint32_t>(records.size()));
        records.emplace_back();
    }
    const uint32_t slot = freeSlots.back();
    freeSlots.pop_back();
    Record& record = records[slot];
    record.used = true;
    record.target = target;
    record.duration = std::max(duration, 0.0f);
    record.course.seed = ++startedCount;
    running.push_back({slot, record.serial, target, nullptr, !isStepping});
    return slot;
}

void Free(uint32_t slot) {
    Record& record = records[slot];
    for (const Part& part : record.parts)
        if (part.slot != kNone) Free(part.slot);
    std::vector<Part> parts = std::move(record.parts);
    parts.clear();
    const uint32_t serial = record.serial + 1;
    record = Record{};
    record.parts = std::move(parts);
    record.serial = serial;
    freeSlots.push_back(slot);
}

void Show(uint32_t slot, double time);

void AddPart(Record& sequence, Part part) {
    sequence.duration = std::max(sequence.duration, part.end);
    const auto later = std::upper_bound(sequence.parts.begin(), sequence.parts.end(), part.begin,
                                        [](double begin, const Part& other) { return begin < other.begin; });
    sequence.parts.insert(later, std::move(part));
}

/// Moves a sequence to a moment of its present round, forward or back, and its parts with it. False when it was ended
/// by one of them.
bool MoveParts(uint32_t slot, double to) {
    Record* sequence = &records[slot];
    const uint32_t serial = sequence->serial;
    const bool forward = to >= std::exchange(sequence->playhead, to);
    const size_t count = sequence->parts.size();
    for (size_t i = 0; i < count; ++i) {
        Part& part = sequence->parts[forward ? i : count - 1 - i];
        if (part.state == (forward ? Part::State::Passed : Part::State::Ahead)) continue;
        if (forward ? to < part.begin : to >= part.end) continue;

        const bool passed = forward && to >= part.end;
        part.state = passed ? Part::State::Passed : to > part.begin ? Part::State::Running : Part::State::Ahead;
        std::function<void()> call = passed ? part.call : nullptr;
        if (part.slot != kNone) {
            if (passed) call = records[part.slot].onComplete;
            Show(part.slot, passed ? records[part.slot].Length() : std::max(to - part.begin, 0.0));
        }
        if (call) Guarded("a sequence's callback", call);
        sequence = Find(slot, serial);
        if (!sequence) return false;
    }
    return true;
}

/// The round that runs at a moment after the delay, and the share of it that has passed.
std::pair<int, double> RoundAt(const Record& record, double time) {
    if (record.duration <= 0) return {0, 1};
    constexpr double kRounding = 1e-9;  // an end that rounding has moved a little is still an end
    const double rounds = time / record.duration;
    const double last = record.loops < 0 ? INT32_MAX : record.loops - 1;
    const double round = last == 0 ? 0 : std::min(std::floor(rounds + kRounding), last);
    const double share = rounds - round > 1 - kRounding ? 1 : std::max(rounds - round, 0.0);
    const bool goesBack = record.loop == Loop::Yoyo && static_cast<int>(round) % 2 == 1;
    return {static_cast<int>(round), goesBack ? 1 - share : share};
}

void ShowSequence(uint32_t slot, double time) {
    Record& sequence = records[slot];
    const auto [round, share] = RoundAt(sequence, time);
    while (sequence.round < round) {
        const bool wentBack = sequence.loop == Loop::Yoyo && sequence.round % 2 == 1;
        if (!MoveParts(slot, wentBack ? 0 : sequence.duration)) return;
        if (sequence.loop != Loop::Yoyo && !MoveParts(slot, 0)) return;
        ++sequence.round;
    }
    sequence.round = round;
    MoveParts(slot, share * sequence.duration);
}

void ReadStart(Record& record) {
    record.value.access(record.value.accessors.data(), record.course.start, false);
    if (record.relative) record.course.ResolveRelativeEnd();
}

/// Brings the value to where it is at a moment of the tween's own time, which begins with the delay.
void Show(uint32_t slot, double time) {
    Record& record = records[slot];
    time -= record.delay;
    if (record.IsOrphan() || (time < 0 && !record.knowsStart)) return;
    time = std::max(time, 0.0);
    if (!std::exchange(record.knowsStart, true) && !record.IsSequence()) ReadStart(record);
    if (record.IsSequence()) return ShowSequence(slot, time);

    const auto [round, share] = RoundAt(record, time);
    Course::Lanes value = record.course.At(static_cast<float>(share), record.loop == Loop::Incremental ? round : 0);
    record.value.access(record.value.accessors.data(), value, true);
}

void Finish(uint32_t slot) {
    const std::function<void()> call = std::move(records[slot].onComplete);
    Free(slot);
    if (call) Guarded("a tween's callback", call);
}

void Advance(uint32_t slot, float seconds) {
    Record& record = records[slot];
    if (record.IsOrphan()) return Free(slot);
    const uint32_t serial = record.serial;
    record.time += seconds * record.speed;
    const bool ended = record.time >= record.Length() && (record.loops > 0 || record.duration <= 0);
    Show(slot, ended ? record.Length() : record.time);
    if (ended && Find(slot, serial)) Finish(slot);
}

void JumpToEnd(uint32_t slot) {
    Record& record = records[slot];
    if (record.loops < 0 || record.IsOrphan()) return Free(slot);
    const uint32_t serial = record.serial;
    Show(slot, record.Length());
    if (Find(slot, serial)) Finish(slot);
}

float SwingsIn(double duration, float vibrato) {
    return std::max(std::floor(static_cast<float>(duration) * vibrato), 2.0f);
}

/// Visits the tweens that stand for themselves and have this target or id; not those that start meanwhile.
template <class Visit>
int ForEach(const Tracked* targetOrId, Visit&& visit) {
    if (!targetOrId) return 0;
    int found = 0;
    for (size_t i = 0, count = running.size(); i < count; ++i) {
        const Running entry = running[i];
        if (entry.target != targetOrId && entry.id != targetOrId) continue;
        const Record* record = Find(entry.slot, entry.serial);
        if (!record || record->inSequence || (record->target != targetOrId && record->id != targetOrId)) continue;
        ++found;
        visit(entry.slot);
    }
    return found;
}

}  // namespace

Tween Tween::Start(Tracked* target, const TweenedValue& value, const Course::Lanes& end, float duration) {
    Tween tween;
    tween.slot_ = Take(target, duration);
    Record& record = records[tween.slot_];
    tween.serial_ = record.serial;
    record.value = value;
    record.course.kind = value.kind;
    record.course.end = end;
    return tween;
}

Tween Tween::Ease(engine::Ease ease) const {
    if (Record* record = Find(slot_, serial_)) record->course.ease = ease;
    return *this;
}

Tween Tween::Delay(float seconds) const {
    if (Record* record = Find(slot_, serial_)) record->delay = std::max(seconds, 0.0f);
    return *this;
}

Tween Tween::Speed(float factor) const {
    if (Record* record = Find(slot_, serial_)) record->speed = factor;
    return *this;
}

Tween Tween::Loops(int count, Loop kind) const {
    if (Record* record = Find(slot_, serial_)) {
        record->loops = count == 0 ? 1 : std::max(count, kForEver);
        record->loop = kind;
    }
    return *this;
}

Tween Tween::Relative() const {
    if (Record* record = Find(slot_, serial_)) record->relative = true;
    return *this;
}

Tween Tween::From() const {
    Record* record = Find(slot_, serial_);
    if (!record || record->IsSequence()) return *this;
    ReadStart(*record);
    std::swap(record->course.start, record->course.end);
    record->knowsStart = true;
    record->value.access(record->value.accessors.data(), record->course.start, true);
    return *this;
}

Tween Tween::Jump(float height) const {
    if (Record* record = Find(slot_, serial_)) {
        record->course.path = Course::Path::Jump;
        record->course.height = height;
    }
    return *this;
}

Tween Tween::Punch(float vibrato, float elasticity) const {
    if (Record* record = Find(slot_, serial_)) {
        record->course.path = Course::Path::Punch;
        record->course.swings = SwingsIn(record->duration, vibrato);
        record->course.elasticity = elasticity;
    }
    return *this;
}

Tween Tween::Shake(float vibrato) const {
    if (Record* record = Find(slot_, serial_)) {
        record->course.path = Course::Path::Shake;
        record->course.swings = SwingsIn(record->duration, vibrato);
    }
    return *this;
}

Tween Tween::SetId(Tracked* id) const {
    Record* record = Find(slot_, serial_);
    if (!record || !id) return *this;
    record->id = id;
    record->hasId = true;
    const auto entry = std::find_if(running.rbegin(), running.rend(), [&](const Running& entry) {
        return entry.slot == slot_ && entry.serial == serial_;
    });
    if (entry != running.rend()) entry->id = id;
    return *this;
}

Tween Tween::AsTurn(Vector3 axis) const {
    if (Record* record = Find(slot_, serial_)) {
        record->course.kind = Course::Kind::Turn;
        record->course.end = {axis.x, axis.y, axis.z};
    }
    return *this;
}

Tween Tween::OnComplete(std::function<void()> call) const {
    if (Record* record = Find(slot_, serial_)) record->onComplete = std::move(call);
    return *this;
}

bool Tween::IsPlaying() const { return Find(slot_, serial_) != nullptr; }

bool Tween::Kill() const {
    const Record* record = Find(slot_, serial_);
    const bool isAlone = record && !record->inSequence;
    if (isAlone) Free(slot_);
    return isAlone;
}

void Tween::Complete() const {
    const Record* record = Find(slot_, serial_);
    if (record && !record->inSequence) JumpToEnd(slot_);
}

int Tween::Kill(const Tracked* targetOrId, Leave leave) {
    return ForEach(targetOrId, leave == Leave::AtItsEnd ? JumpToEnd : Free);
}

int Tween::Count(const Tracked* targetOrId) {
    return ForEach(targetOrId, [](uint32_t) {});
}

int Tween::CountAll() {
    return static_cast<int>(std::count_if(records.begin(), records.end(),
                                          [](const Record& record) { return record.used && !record.inSequence; }));
}

void Tween::Step(float seconds) {
    isStepping = true;
    for (size_t i = 0, count = running.size(); i < count; ++i) {
        const auto [slot, serial] = std::pair(running[i].slot, running[i].serial);
        const Record* record = Find(slot, serial);
        if (!record || record->inSequence || std::exchange(running[i].isNew, false)) continue;
        const bool cameThrough = Guarded("a tween", [&] { Advance(slot, seconds); });
        if (!cameThrough && Find(slot, serial)) Free(slot);
    }
    isStepping = false;
    std::erase_if(running, [](const Running& entry) {
        const Record* record = Find(entry.slot, entry.serial);
        return !record || record->inSequence;
    });
}

void Tween::KillAll() {
    for (const Running& entry : running) {
        const Record* record = Find(entry.slot, entry.serial);
        if (record && !record->inSequence) Free(entry.slot);
    }
}

Sequence::Sequence(Tracked* owner) {
    if (owner) static_cast<Tween&>(*this) = Start(owner, {}, {}, 0);
}

Sequence Sequence::Append(Tween tween) const {
    if (Record* sequence = Find(slot_, serial_)) sequence->joinAt = sequence->duration;
    return Join(tween);
}

Sequence Sequence::Join(Tween tween) const {
    const Record* sequence = Find(slot_, serial_);
    return sequence ? Insert(sequence->joinAt, tween) : *this;
}

Sequence Sequence::Insert(double atSeconds, Tween tween) const {
    Record* sequence = Find(slot_, serial_);
    Record* record = Find(tween.slot_, tween.serial_);
    if (!sequence || !record || record == sequence || record->inSequence) return *this;
    record->inSequence = true;
    record->loops = std::abs(record->loops);
    AddPart(*sequence, {atSeconds, atSeconds + record->Length(), tween.slot_});
    return *this;
}

Sequence Sequence::Wait(float seconds) const {
    if (Record* sequence = Find(slot_, serial_)) sequence->duration += seconds;
    return *this;
}

Sequence Sequence::Call(std::function<void()> call) const {
    if (Record* sequence = Find(slot_, serial_))
        AddPart(*sequence, {sequence->duration, sequence->duration, kNone, std::move(call)});
    return *this;
}

}  // namespace engine
