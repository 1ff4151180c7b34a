#pragma once
#include <concepts>
#include <stdexcept>
#include <string>

#include "game/entities/framework/ComponentMask.h"
#include "game/entities/framework/ContextInfo.h"

namespace game {

struct MatcherException : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Describes entities by the components they hold: all of one set, any of a second, none of a third. A plain value:
/// equal ones stand for the same group. Made by the context's matcher class:
///
///     GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Terrain).NoneOf(GameMatcher::Hidden)
template <class E>
class Matcher {
public:
    constexpr explicit Matcher(int index) : hasAllOf_(true) { allOf_.Add(index); }

    template <std::same_as<Matcher>... M>
    static constexpr Matcher All(const M&... matchers) {
        Matcher made;
        made.hasAllOf_ = true;
        made.allOf_ = Merged(matchers...);
        return made;
    }
    template <std::same_as<Matcher>... M>
    static constexpr Matcher Any(const M&... matchers) {
        return Matcher().AnyOf(matchers...);
    }
    template <std::same_as<Matcher>... M>
    constexpr Matcher AnyOf(const M&... matchers) const {
        Matcher made = *this;
        made.hasAnyOf_ = true;
        made.anyOf_ = Merged(matchers...);
        return made;
    }
    template <std::same_as<Matcher>... M>
    constexpr Matcher NoneOf(const M&... matchers) const {
        Matcher made = *this;
        made.hasNoneOf_ = true;
        made.noneOf_ = Merged(matchers...);
        return made;
    }

    constexpr bool Matches(const ComponentMask& held) const {
        return held.HasAll(allOf_) && (!hasAnyOf_ || held.HasAny(anyOf_)) && !held.HasAny(noneOf_);
    }

    /// All indices that it names; a change of any other leaves its answer as it is.
    constexpr ComponentMask Indices() const {
        ComponentMask all = allOf_;
        all.Add(anyOf_);
        all.Add(noneOf_);
        return all;
    }

    friend constexpr bool operator==(const Matcher&, const Matcher&) = default;
    constexpr size_t Hash() const { return (allOf_.Hash() * 31 + anyOf_.Hash()) * 31 + noneOf_.Hash(); }

    std::string ToString() const {
        std::string text;
        if (hasAllOf_) text += "AllOf" + Names(allOf_);
        if (hasAnyOf_) text += (hasAllOf_ ? ".AnyOf" : "AnyOf") + Names(anyOf_);
        if (hasNoneOf_) text += ".NoneOf" + Names(noneOf_);
        return text;
    }

private:
    constexpr Matcher() = default;

    template <class... M>
    static constexpr ComponentMask Merged(const M&... matchers) {
        ComponentMask merged;
        (merged.Add(matchers.SingleIndex()), ...);
        return merged;
    }
    constexpr int SingleIndex() const {
        const ComponentMask indices = Indices();
        if (const int count = indices.Count(); count != 1) {
            throw MatcherException("matcher.indices.Length must be 1 but was " + std::to_string(count));
        }
        return *indices.begin();
    }
    static std::string Names(const ComponentMask& indices) {
        std::string text = "(";
        for (int index : indices) {
            if (text.size() > 1) text += ", ";
            text += E::Info().components[index].name;
        }
        return text + ")";
    }

    ComponentMask allOf_, anyOf_, noneOf_;
    bool hasAllOf_ = false, hasAnyOf_ = false, hasNoneOf_ = false;
};

/// The base of each context's matcher class, which adds a matcher for each component.
template <class E>
struct MatcherClass {
    template <std::same_as<Matcher<E>>... M>
    static constexpr Matcher<E> AllOf(const M&... matchers) {
        return Matcher<E>::All(matchers...);
    }
    template <std::same_as<Matcher<E>>... M>
    static constexpr Matcher<E> AnyOf(const M&... matchers) {
        return Matcher<E>::Any(matchers...);
    }
};

}  // namespace game
