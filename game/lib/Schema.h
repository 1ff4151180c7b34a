#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "game/lib/Forms.h"

namespace game {

/// How the records of one class are stored. The class says it once, for reading, writing and older versions:
///
///     struct ItemInfoCoffer : ItemInfo {
///         float Factor = 0;
///         ResourceType Resource{};
///
///         void Describe(Schema& d) {
///             ItemInfo::Describe(d);
///             d.Class("Code.ContentData.ItemInfoCoffer");
///             d("Factor", Factor);
///             d("Resource", Resource);
///         }
///     };
///
/// Describe runs once, on a default-made record, and may stand in a .cpp file: the header then needs only the
/// declaration of this class. A class of another layer gets a free function `void Describe(Schema&, Vector2&)`.
///
/// Members are written in this order, then "$version". A missing key leaves the member as the record's own default
/// has it; unknown keys are passed over.
class Schema {
public:
    struct Member {
        std::string key;
        size_t offset;
        const Codec* codec;
        bool required = false;

        /// The record cannot do without it: a missing key is an error.
        Member& Required() { return required = true, *this; }
    };

    template <class T>
    Member& operator()(std::string_view key, T& member) {
        return Add(key, &member, kCodec<T>);
    }

    /// A list for which old files may hold a single value.
    template <class T>
    Member& ListOrOne(std::string_view key, std::vector<T>& list);

    /// The tag that tells this class from others where several can stand ("$type").
    Schema& Class(std::string_view tag);
    Schema& Version(std::string_view version);

    /// Records of this version are read as the class Before, which `convert` turns into the present one.
    template <class Before, class Now>
    Schema& Old(std::string_view version, void (*convert)(const Before& old, Now& now));

    /// The classes that a pointer to Base may point to besides Base itself. No other tag is accepted.
    template <class Base, class... Derived>
    Schema& Subclasses();

    /// Called after the members have been read, to check or to sort them. It may throw.
    template <class T>
    Schema& AfterReading(void (T::*finish)());

    template <class T>
    static Schema Of();
    /// Of a component without members.
    static Schema OfFlag(std::string_view tag, std::string_view version);

    const std::vector<Member>& Members() const { return members_; }
    const std::string& Class() const { return class_; }
    const std::string& Version() const { return version_; }

private:
    friend class RecordReader;
    friend class RecordWriter;

    struct OldVersion {
        std::string version;
        std::function<void(RecordReader&, engine::JsonValue, void* now)> read;
    };
    struct Subclass {
        const std::type_info* type;
        size_t size;
        const Schema& (*describe)();
        /// Makes an object: the pointer to its base, and where the whole object begins.
        std::shared_ptr<void> (*make)(void*& whole);
    };

    template <class Base, class Derived>
    void AddSubclass();

    Schema(const std::type_info& type, const void* model) : type_(&type), model_(static_cast<const char*>(model)) {}
    Member& Add(std::string_view key, const void* member, const Codec& codec);
    void CheckType(const std::type_info& type) const;

    const std::type_info* type_;
    const char* model_;
    std::string class_, version_;
    std::vector<Member> members_;
    std::vector<OldVersion> oldVersions_;
    std::vector<Subclass> subclasses_;
    std::function<void(void*)> afterReading_;
};

template <class T>
const Schema& SchemaOf() {
    static const Schema schema = Schema::Of<T>();
    return schema;
}

template <class T>
Schema Schema::Of() {
    T model{};
    Schema schema(typeid(T), &model);
    if constexpr (requires { model.Describe(schema); }) {
        model.Describe(schema);
    } else {
        Describe(schema, model);
    }
    return schema;
}

template <class T>
Schema::Member& Schema::ListOrOne(std::string_view key, std::vector<T>& list) {
    static constexpr Codec kListOrOne{kCodec<std::vector<T>>.write,
                                      [](RecordReader& reader, engine::JsonValue from, void* value) {
                                          auto& list = *static_cast<std::vector<T>*>(value);
                                          if (from.IsNull() || from.GetKind() >= engine::JsonValue::Kind::Array) {
                                              return reader.Read(from, list);
                                          }
                                          list.clear();
                                          reader.Read(from, list.emplace_back());
                                      }};
    return Add(key, &list, kListOrOne);
}

template <class Before, class Now>
Schema& Schema::Old(std::string_view version, void (*convert)(const Before& old, Now& now)) {
    CheckType(typeid(Now));
    oldVersions_.push_back({std::string(version), [convert](RecordReader& reader, engine::JsonValue from, void* now) {
                                Before old{};
                                reader.Read(from, old);
                                convert(old, *static_cast<Now*>(now));
                            }});
    return *this;
}

template <class Base, class... Derived>
Schema& Schema::Subclasses() {
    // A subclass runs its base's schema too; the list is not its own.
    if (*type_ != typeid(Base)) return *this;
    static_assert((std::is_base_of_v<Base, Derived> && ...));
    AddSubclass<Base, Base>();
    (AddSubclass<Base, Derived>(), ...);
    return *this;
}

template <class Base, class Derived>
void Schema::AddSubclass() {
    subclasses_.push_back({&typeid(Derived), sizeof(Derived), &SchemaOf<Derived>, [](void*& whole) -> std::shared_ptr<void> {
                               auto object = std::make_shared<Derived>();
                               whole = object.get();
                               return std::shared_ptr<Base>(std::move(object));
                           }});
}

template <class T>
Schema& Schema::AfterReading(void (T::*finish)()) {
    CheckType(typeid(T));
    afterReading_ = [finish](void* record) { (static_cast<T*>(record)->*finish)(); };
    return *this;
}

}  // namespace game
