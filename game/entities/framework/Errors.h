#pragma once
#include <stdexcept>
#include <string>

namespace game {

/// A wrong use of the entity model: what went wrong, and below it a hint for the one who has to mend it.
class TavrelException : public std::runtime_error {
public:
    explicit TavrelException(const std::string& message, const std::string& hint = {})
        : std::runtime_error(hint.empty() ? message : message + "\n" + hint) {}
};

#define ENTITY_ERROR(Name)                      \
    struct Name : TavrelException {             \
        using TavrelException::TavrelException; \
    }
ENTITY_ERROR(EntityIsNotEnabledException);
ENTITY_ERROR(EntityAlreadyHasComponentException);
ENTITY_ERROR(EntityDoesNotHaveComponentException);
ENTITY_ERROR(EntityIsNotDestroyedException);
ENTITY_ERROR(EntityIsAlreadyRetainedByOwnerException);
ENTITY_ERROR(EntityIsNotRetainedByOwnerException);
ENTITY_ERROR(EntityIndexException);
ENTITY_ERROR(GroupSingleEntityException);
ENTITY_ERROR(ContextDoesNotContainEntityException);
ENTITY_ERROR(ContextStillHasRetainedEntitiesException);
ENTITY_ERROR(ContextEntityIndexDoesAlreadyExistException);
ENTITY_ERROR(ContextEntityIndexDoesNotExistException);
#undef ENTITY_ERROR

}  // namespace game
