#include "engine/base/Event.h"

namespace engine {

Subscription& Subscription::operator=(Subscription&& other) noexcept {
    End();
    alive_ = std::move(other.alive_);
    return *this;
}

Subscription::~Subscription() { End(); }

void Subscription::End() {
    if (alive_) *alive_ = false;
    alive_.reset();
}

EventBase::~EventBase() {
    if (!list_) return;
    Clear();
    list_->abandoned = true;
    if (list_->raises == 0) delete list_;
}

void EventBase::Clear() {
    if (!list_) return;
    for (const auto& entry : list_->entries) *entry->alive = false;
    list_->ForgetEnded();
}

EventBase::Entry::~Entry() = default;

Subscription EventBase::NewSubscription() {
    Subscription listening;
    listening.alive_ = std::make_shared<bool>(true);
    return listening;
}

void EventBase::Add(const Subscription& listening, std::unique_ptr<Entry> entry) {
    entry->alive = listening.alive_;
    if (!list_) list_ = new List;
    if (list_->entries.size() == list_->entries.capacity()) list_->ForgetEnded();
    entry->number = list_->nextNumber++;
    list_->entries.push_back(std::move(entry));
}

EventBase::List::~List() = default;

void EventBase::List::ForgetEnded() {
    if (raises == 0) std::erase_if(entries, [](const auto& entry) { return !*entry->alive; });
}

}  // namespace engine
