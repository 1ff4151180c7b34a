#pragma once
#include <span>
#include <vector>

namespace game {

class LinearProgram;

/// A variant of the program: some columns have other limits, and perhaps other prices. It is put into the program,
/// which is then solved, and taken out again. Columns are added in ascending order.
class LinearProgramPatch {
public:
    /// Without objectives the columns keep their prices.
    explicit LinearProgramPatch(bool withObjective) : withObjective_(withObjective) {}

    struct Entry {
        int column;
        double upperLimit, objective;
        bool hasMainResultAsLimit = false;  // the upper limit is what the main problem found for the column
        double result = 0;                  // of the variant's last solution
    };

    /// Answers the place of the new entry.
    int AddPatch(int column, double upperLimit, double objective = 0);
    int AddPatchWithMainResultAsLimit(int column, double objective);
    /// The column may not fall below what the main problem found for it.
    void PinToMainResult(int column) { pins_.push_back({column, 0}); }
    void Reset();

    bool IsEmpty() const { return entries_.empty(); }
    int Count() const { return static_cast<int>(entries_.size()); }
    const Entry& operator[](int place) const { return entries_[static_cast<size_t>(place)]; }

    /// Sets the limits that come from the main problem's solution. Before each Apply.
    void SetFlaggedColumnBoundsFromResult(std::span<const double> mainResult);

    /// The variant's result for the column, `otherwise` when it has no entry. Whoever asks for ascending columns keeps
    /// one cursor, which begins at 0.
    double GetResultOrDefault(int column, double otherwise, int& cursor) const;

private:
    friend LinearProgram;
    struct Pin {
        int column;
        double lowerLimit;
    };

    bool withObjective_;
    std::vector<Entry> entries_;
    std::vector<Pin> pins_;
};

}  // namespace game
