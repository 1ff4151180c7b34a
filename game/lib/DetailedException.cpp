#include "game/lib/DetailedException.h"

#include "engine/base/TypeName.h"

namespace game {
namespace {

std::string IndentString(int level) { return std::string(4 * static_cast<size_t>(level), ' '); }

std::string TextOf(std::exception_ptr exception, int level) {
    try {
        std::rethrow_exception(std::move(exception));
    } catch (const std::exception& inner) {
        return ExceptionExtensions::ToDetailedString(inner, level);
    } catch (...) {
        return IndentString(level) + "Type = unknown";
    }
}

}  // namespace

std::string ExceptionExtensions::ToDetailedString(const std::exception& exception, int level) {
    const std::string indent = IndentString(level);
    std::string text = indent + "Type = " + engine::TypeName(typeid(exception));
    text += '\n' + indent + "Message = " + exception.what();

    const auto* const detailed = dynamic_cast<const DetailedException*>(&exception);
    if (detailed) {
        for (const auto& [name, value] : detailed->properties) text += '\n' + indent + name + " = " + value;
    }
    if (const auto* const nesting = dynamic_cast<const std::nested_exception*>(&exception);
        nesting && nesting->nested_ptr()) {
        text += '\n' + IndentString(level + 1) + "InnerException =\n" + TextOf(nesting->nested_ptr(), level + 2);
    }
    if (detailed && !detailed->innerExceptions.empty()) {
        text += '\n' + indent + "InnerExceptions =";
        for (size_t i = 0; i < detailed->innerExceptions.size(); ++i) {
            text += '\n' + IndentString(level + 1) + '[' + std::to_string(i) + "] =\n";
            text += TextOf(detailed->innerExceptions[i], level + 2);
        }
    }
    return text.erase(text.find_last_not_of("\r\n") + 1);
}

}  // namespace game
