#pragma once
#include <memory>
#include <vector>

#include "engine/base/Event.h"
#include "game/uplink/Messages.h"

namespace game {

class Contexts;

/// Tells the developers of what went wrong in the rules, with the game as it was.
namespace ProblemReports {

/// While a game runs. Solves that fail are reported at once. Before time away is simulated, the game is kept in a file;
/// if the program ends before the simulation, the next start finds it there.
class Watch {
public:
    explicit Watch(Contexts& contexts);
    ~Watch();

private:
    struct Record;
    void BeginLeap(double seconds);
    void EndLeap();

    Contexts& contexts_;
    std::vector<engine::Subscription> listening_;
    std::vector<double> leapHistory_;  // seconds, since the last load
    std::shared_ptr<Record> record_;   // of the leap that is simulated
};

/// None when the last run has come through.
std::shared_ptr<ErrorSaveRequestData> GetPreLeapState();
void ClearPreLeapState();

}  // namespace ProblemReports
}  // namespace game
