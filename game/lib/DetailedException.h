#pragma once
#include <exception>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace game {

/// An exception that tells the log more than its message. Only what is listed here is ever printed: never put
/// passwords, tokens or request headers into it.
class DetailedException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;

    struct Property {
        std::string name, value;
    };
    std::vector<Property> properties;
    std::vector<std::exception_ptr> innerExceptions;  // of which this one is made up
};

namespace ExceptionExtensions {

/// Type, message and properties, a line each, then the exceptions inside, indented by 4 blanks a level.
/// An exception thrown with std::throw_with_nested has the other one inside.
std::string ToDetailedString(const std::exception& exception, int level = 0);

}  // namespace ExceptionExtensions
}  // namespace game
