#include "game/rules/economy/network/WriteProgram.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/CacheContext.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Logger.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/economy/network/NodeLayout.h"
#include "game/rules/economy/program/LinearProgram.h"

namespace game {
namespace {

constexpr double kUnlimited = LinearProgram::kUnlimited;
constexpr float kLongAbsence = 1830;     // seconds in which every store runs full or empty
constexpr double kLocked = 0.98;         // of what flows without backlog stays with it
constexpr double kLeastBacklog = 0.2;    // a store gives nothing away that is emptier
constexpr double kSmallSurplus = 0.001;  // of a producer's rate: enough to see that it could make more

/// Long ways cost more, and anything that is 5 steps away or more counts as detour.
constexpr int kNearDistance = 4;
double PriceOfWay(int distance) {
    if (distance <= kNearDistance) return static_cast<float>(distance) * 0.001f;
    return std::min((distance - kNearDistance) * 0.05, static_cast<double>(0.9f));
}

/// What a good is worth where it stays. Research and training come before everything else.
double Reward(BuildingType type) {
    switch (type) {
        case BuildingType::University:
            return -40;
        case BuildingType::Academy:
            return -35;
        case BuildingType::VillageCenter:
            return -30;
        default:
            return -1;
    }
}

double LargestConnectorBoost(CacheContext& cache) {
    if (!cache.hasAggregatedGlobalCartCapacityBoosts()) return 1;
    double largest = 0;
    for (const auto& [type, factor] : cache.aggregatedGlobalCartCapacityBoosts().ResourceMultipliers)
        largest = std::max(largest, factor);
    return largest > 0 ? largest : 1;
}

/// Adds the columns of one building after the other.
class NodeWriter {
public:
    NodeWriter(Contexts& contexts, const ProgramTask& task, EconomyNetwork& network, LinearProgram& program)
        : cache_(*contexts.cache),
          task_(task),
          network_(network),
          program_(program),
          perSecond_(task.intervalSeconds > 0 ? 1.0 / task.intervalSeconds : 0),
          connectorBoost_(LargestConnectorBoost(cache_)),
          backlogLimit_(task.withBacklog ? BacklogLimit() : 0),
          tested_(TestedBuilding()) {}

    void Write(EconomyNetworkNode& node) {
        Begin(node);
        AddLinks();
        AddIngress();
        if (kind_ == NodeKind::Producer) AddEgressSplits();
        AddEgress();
        AddBacklog();
        for (int r = 0; r < Resources(); ++r) AddSurplus(r);
        if (kind_ == NodeKind::Producer) AddProduction();
        RequireNumbers();
    }

private:
    int Resources() const { return static_cast<int>(node_->Resources.size()); }
    ResourceType TypeOf(int r) const { return node_->Resources[r].Type; }
    bool IsInput(int r) const { return isConverter_ && TypeOf(r) != product_; }
    bool IsCollected(ResourceType type) const { return std::ranges::find(collected_, type) != collected_.end(); }
    double Stock(ResourceType type) const {
        const double stock = cell_->hasResourceTable() ? cell_->resourceTable().Amount[type] : 0;
        return std::isfinite(stock) ? stock : 0;
    }
    double Limit(ResourceType type) const { return cell_->resourceLimitTable().Max[type]; }
    double Room(ResourceType type) const { return perSecond_ * (Limit(type) - Stock(type)); }
    bool IsLongAbsence() const { return task_.maximizeProductionSurplus && task_.intervalSeconds >= kLongAbsence; }
    static double Rank(ResourceType type) { return BalanceTools::Data().ResourceTypeValueRank.ValueOr(type, 0); }

    /// No more can leave all stocks than all carts could carry.
    double BacklogLimit() const {
        double sum = 0;
        bool hasVillage = false;
        for (const EconomyNetworkNode& node : network_.Buildings) {
            if (!BuildingTypeTools::IsLandConnector(node.BuildingType) && node.MaxIngress < kUnlimited)
                sum += node.MaxIngress;
            hasVillage |= node.BuildingType == BuildingType::VillageCenter && !node.Sources.empty();
        }
        return hasVillage ? sum * 5 : sum;
    }

    int TestedBuilding() const {
        const EconomyNetworkNode* node = network_.GetNode(network_.OverloadTestTarget);
        return node ? node->Index : -1;
    }

    void Begin(EconomyNetworkNode& node) {
        node_ = &node;
        cell_ = node.Entity.Get();
        layout_ = NodeLayout(node);
        kind_ = KindOf(node.BuildingType);
        isConverter_ = kind_ == NodeKind::Producer && BalanceTools::IsConverter(node.BuildingType);
        product_ = BalanceTools::ProducedResource(node.BuildingType);
        collected_ = CollectedResources(*cell_);
        before_ = task_.withoutBacklog ? task_.withoutBacklog->GetNode(node.Position) : nullptr;
        hasBacklog_ = task_.withBacklog && (node.BuildingType == BuildingType::VillageCenter || cell_->isPlayerOwned());
        // Without backlog converters take in just what they use.
        isStockingUp_ = isConverter_ && hasBacklog_ && !task_.maximizeProductionSurplus;
        isTested_ = node.Index == tested_;

        const bool produces = kind_ == NodeKind::Producer && cell_->hasResourceProducer();
        node.MaxProduction =
            produces && cell_->isResourceProducerAutoStart() ? cell_->resourceProducer().AmountPerSecond[product_] : 0;
        if (!task_.withoutBacklog) ReportDamage();  // once a solve
    }

    /// A building that should make something and does not can only give its stock. What is no number counts as none.
    void ReportDamage() const {
        if (kind_ == NodeKind::Producer && !cell_->hasResourceProducer())
            Logger::Error("No collector but no producer either: " + cell_->ToString());
        if (!cell_->hasResourceTable()) return;
        for (const auto& [type, amount] : cell_->resourceTable().Amount) {
            if (!std::isfinite(amount))
                Logger::Error("A stock of " + game::ToString(type) + " is no number: " + node_->ToString());
        }
    }

    /// Solvers never end with limits and prices that are no numbers, and never find anything below a limit under 0.
    void RequireNumbers() const {
        const auto isSound = [first = node_->VarOffset](const std::vector<double>& values, double least) {
            return std::all_of(values.begin() + first, values.end(),
                               [least](double value) { return std::isfinite(value) && value >= least; });
        };
        if (!isSound(program_.objectives, -kUnlimited) || !isSound(program_.varLl, 0) || !isSound(program_.varUl, 0))
            throw std::runtime_error("The amounts of a building are no numbers from 0 on: " + node_->ToString());
    }

    // A route that crosses a hop twice has two links there, side by side. The row of the first says that as much leaves
    // as comes, that of the last that the first time as much comes as the last time.

    void AddLinks() {
        const std::vector<SourceLink>& links = node_->Sources;
        for (size_t i = 0; i < links.size(); ++i) {
            const SourceLink& link = links[i];
            const int column = program_.AddColumn(kind_ == NodeKind::Hop ? 0 : PriceOfWay(link.Distance));
            if (kind_ != NodeKind::Hop) {
                if (link.Distance > kNearDistance) program_.collectorOverloadTestVariant.AddPatch(column, kUnlimited);
                if (before_) program_.varLl[column] = LockedFlow(i);
            }
            program_.AddEntry(layout_.IngressRow(PlaceOf(*node_, link.Resource)), 1);

            const EconomyNetworkNode& source = network_.Buildings[link.Building];
            const NodeLayout sourceLayout(source);
            program_.AddEntry(sourceLayout.EgressRow(PlaceOf(source, link.Resource)), 1);

            if (kind_ == NodeKind::Hop) {
                const int first = FirstOfRoute(*node_, link.FlowId), last = LastOfRoute(*node_, link.FlowId);
                program_.AddEntry(layout_.RouteRow(first), 1);
                if (first != last && static_cast<int>(i) == first) program_.AddEntry(layout_.RouteRow(last), 1);
                if (first != last && static_cast<int>(i) == last) program_.AddEntry(layout_.RouteRow(last), -1);
            }
            if (KindOf(source.BuildingType) == NodeKind::Hop)
                program_.AddEntry(sourceLayout.RouteRow(FirstOfRoute(source, link.FlowId)), -1);
        }
    }

    static int PlaceOf(const EconomyNetworkNode& node, ResourceType type) {
        const HandledResource* resource = node.Find(type);
        if (!resource) throw std::logic_error("Resource not handled in this node: " + game::ToString(type));
        return static_cast<int>(resource - node.Resources.data());
    }
    static int FirstOfRoute(const EconomyNetworkNode& node, int flowId) {
        const auto found = std::ranges::lower_bound(node.Sources, flowId, {}, &SourceLink::FlowId);
        return static_cast<int>(found - node.Sources.begin());
    }
    static int LastOfRoute(const EconomyNetworkNode& node, int flowId) {
        const auto found = std::ranges::upper_bound(node.Sources, flowId, {}, &SourceLink::FlowId);
        return static_cast<int>(found - node.Sources.begin()) - 1;
    }

    /// How much of the flow without backlog must stay. A converter that is running full takes less.
    double LockedFlow(size_t link) const {
        const ResourceType type = node_->Sources[link].Resource;
        const double flow = link < before_->Sources.size() ? kLocked * before_->Sources[link].Amount : 0;
        if (!isStockingUp_ || !cell_->hasResourceLimitTable()) return flow;
        const double ingress = before_->GetIngressForResource(type), room = Room(type);
        if (!(room > 0) || !(ingress > 0) || room >= ingress) return flow;
        return room / ingress > 0.1 ? flow * (room / ingress) : 0;
    }

    void AddIngress() {
        const double most = node_->MaxIngress;
        const int total = program_.AddColumn(0, most);
        program_.AddEntry(layout_.TotalIngressRow(), -1);
        program_.AddEntry(layout_.IngressSplitRow(), -1);
        if (isTested_) {
            program_.collectorOverloadTestVariantTotalIngressResultIndex =
                program_.collectorOverloadTestVariant.AddPatch(total, most == kUnlimited ? most : most * 1e4);
        }
        for (int k = 1; k <= NodeLayout::kSplits; ++k) {
            const int split = program_.AddColumn(0.005 * k, most == kUnlimited ? most : most / NodeLayout::kSplits);
            program_.AddEntry(layout_.IngressSplitRow(), 1);
            if (isTested_ && k == 1) program_.collectorOverloadTestVariant.AddPatch(split, kUnlimited, 0.005);
        }
        for (int r = 0; r < Resources(); ++r) {
            const int column = program_.AddColumn(0, MostIngress(r));
            program_.AddEntry(layout_.IngressRow(r), -1);
            program_.AddEntry(layout_.TotalIngressRow(), 1 / CapacityBoost(TypeOf(r)));
            program_.AddEntry(layout_.SurplusRow(r), 1);
            if (IsInput(r) && !hasBacklog_) program_.inputBottleneckDetectionVariant.PinToMainResult(column);
        }
    }

    double MostIngress(int r) const {
        const ResourceType type = TypeOf(r);
        if (kind_ == NodeKind::Hop) return kUnlimited;
        if (!IsCollected(type)) return 0;
        if (!isStockingUp_ || !(ConversionRate(type) > 0)) return kUnlimited;
        if (!cell_->hasResourceLimitTable()) return 0;
        return std::max({0.0, Room(type), before_ ? before_->GetIngressForResource(type) : 0});
    }

    /// Boosted goods take less of a bridge's capacity.
    double CapacityBoost(ResourceType type) const {
        if (kind_ != NodeKind::Hop || !cache_.hasAggregatedGlobalCartCapacityBoosts()) return 1;
        const auto& boosts = cache_.aggregatedGlobalCartCapacityBoosts().ResourceMultipliers;
        return std::max(1.0, boosts.ValueOr(ResourceTools::GetCategory(type), 0));
    }

    /// How much of an input goes into one unit of the product.
    double ConversionRate(ResourceType input) const {
        const BalanceData& data = BalanceTools::Data();
        const ResourceConverterInfo* converter = data.ResourceConverterTable.Find(node_->BuildingType);
        const ResourceList* production = data.BuildingProductionBaseTable.Find(node_->BuildingType);
        const double made = production && !production->IsEmpty() ? production->begin()->V : 0;
        return converter ? converter->ConsumptionPerSecond[input] / (made > 0 ? made : 1) : 0;
    }

    void AddEgressSplits() {
        const double most = std::min(BacklogAmount(product_) + node_->MaxProduction, IntakeOfSinks());
        const bool leadsToTested =
            isTested_ || std::ranges::find(node_->Sinks, tested_, &SinkLink::Building) != node_->Sinks.end();
        for (int k = 1; k <= NodeLayout::kSplits; ++k) {
            const int split = program_.AddColumn(0.001 * k, most / NodeLayout::kSplits);
            program_.AddEntry(layout_.EgressSplitRow(), 1);
            if (tested_ >= 0 && leadsToTested)
                program_.collectorOverloadTestVariant.AddPatch(split, node_->MaxProduction);
        }
    }

    double IntakeOfSinks() const {
        double sum = 0;
        for (const SinkLink& link : node_->Sinks) {
            const EconomyNetworkNode& sink = network_.Buildings[link.Building];
            sum += sink.MaxIngress * (BuildingTypeTools::IsLandConnector(sink.BuildingType) ? connectorBoost_ : 1);
        }
        return sum;
    }

    void AddEgress() {
        for (int r = 0; r < Resources(); ++r) {
            const int column = program_.AddColumn();
            program_.AddEntry(layout_.EgressRow(r), -1);
            program_.AddEntry(layout_.SurplusRow(r), -1);
            if (kind_ != NodeKind::Producer || TypeOf(r) != product_) continue;
            program_.AddEntry(layout_.EgressSplitRow(), -1);
            if (!isConverter_ || hasBacklog_) continue;
            program_.inputBottleneckDetectionVariant.AddPatchWithMainResultAsLimit(column, 0);
            program_.inputBottleneckDetectionVariant.PinToMainResult(column);
        }
    }

    void AddBacklog() {
        for (int r = 0; r < Resources(); ++r) {
            const ResourceType type = TypeOf(r);
            const int column = program_.AddColumn(BacklogPrice(r), BacklogAmount(type));
            program_.AddEntry(layout_.SurplusRow(r), 1);
            if (IsInput(r) && !hasBacklog_) {
                program_.inputBottleneckDetectionVariant.AddPatch(column, kUnlimited,
                                                                  BalanceTools::ResourceValue(type) * 1.1);
            }
        }
    }

    /// How much the building may give away of its stock.
    double BacklogAmount(ResourceType type) const {
        if (!hasBacklog_ || ResourceTools::IsCategory(type) || IsLongAbsence() || !cell_->hasResourceTable()) return 0;
        if (isConverter_ && node_->Sinks.empty()) return 0;
        const double full = cell_->hasResourceLimitTable() ? Limit(type)
                            : node_->MaxIngress > 0        ? node_->MaxIngress
                                                           : backlogLimit_;
        const double stock = Stock(type);
        return stock / full < kLeastBacklog ? 0 : std::min(std::max(stock * perSecond_, 0.0), backlogLimit_);
    }

    double BacklogPrice(int r) const {
        const ResourceType type = TypeOf(r);
        if (kind_ == NodeKind::Sink) return BalanceTools::ResourceValue(type) * 1.05f;
        if (!hasBacklog_) return 0.1;
        const bool isOwnInput = IsInput(r) && !task_.maximizeProductionSurplus && cell_->hasResourceLimitTable();
        return isOwnInput ? BalanceTools::ResourceValue(type) * 1.2 : 0.1 + 0.01 * Rank(type);
    }

    void AddSurplus(int r) {
        const ResourceType type = TypeOf(r);
        const int column = program_.Columns();
        const Column surplus = kind_ != NodeKind::Producer ? SurplusOfCollector(type)
                               : type == product_          ? SurplusOfProduct(column)
                                                           : SurplusOfInput(type);
        program_.AddColumn(surplus.price, surplus.most);
        program_.AddEntry(layout_.SurplusRow(r), -1);
        if (isTested_ && kind_ != NodeKind::Producer)
            program_.collectorOverloadTestVariant.AddPatch(column, surplus.most, surplus.price * 0.5);
    }

    struct Column {
        double price = 0, most = kUnlimited;
    };

    Column SurplusOfCollector(ResourceType type) const {
        if (kind_ == NodeKind::Hop) return {0, 0};
        // What a village boosts from afar goes to that village.
        const bool isRemote = GridEntityExt::GetRemoteVillageBoostSourcePosition(*cell_) != HexCoord::Invalid;
        return {Reward(node_->BuildingType) * BalanceTools::ResourceValue(type), isRemote ? 0 : kUnlimited};
    }

    Column SurplusOfInput(ResourceType type) const {
        if (!isConverter_ || !cell_->hasResourceLimitTable()) return {};
        if (!hasBacklog_) return {0, 0};
        const double room = std::max(Room(type), 0.0), full = Limit(type);
        if (task_.maximizeProductionSurplus) return {-0.1, Stock(type) / full < 0.01 ? 0 : room};
        return {BalanceTools::ResourceValue(type) * -1.1, IsFull() ? 0 : std::max(room, full * 1e-6)};
    }

    Column SurplusOfProduct(int column) const {
        const double price = -0.1 - 0.01 * Rank(product_), value = BalanceTools::ResourceValue(product_);
        if (IsLongAbsence()) return {price};
        if ((hasBacklog_ || task_.maximizeProductionSurplus) && cell_->hasResourceLimitTable()) {
            const double most = task_.maximizeProductionSurplus ? std::max(Room(product_), 0.0)
                                : IsFull()                      ? 0
                                                                : perSecond_ * Limit(product_);
            return {isConverter_ && hasBacklog_ ? value * -0.25 : price, most};
        }
        // Everything must leave. The variants ask what would stay if it could.
        const double made = cell_->hasResourceProducer() ? cell_->resourceProducer().AmountPerSecond[product_] : 0;
        program_.outputBottleneckDetectionVariant.AddPatch(column, made * kSmallSurplus);
        if (isConverter_ && !hasBacklog_) program_.inputBottleneckDetectionVariant.AddPatch(column, kUnlimited, -value);
        return {value * -0.9, 0};
    }

    bool IsFull() const { return CellStateTools::HasAllCellStateFlags(*cell_, CellStates::OutputStorageFull); }

    void AddProduction() {
        const int column = program_.AddColumn(0, node_->MaxProduction);
        if (hasBacklog_ && before_) program_.varLl[column] = kLocked * before_->Production;
        for (int r = 0; r < Resources(); ++r) {
            if (TypeOf(r) == product_) {
                program_.AddEntry(layout_.SurplusRow(r), 1);
            } else if (isConverter_) {
                program_.AddEntry(layout_.SurplusRow(r), -ConversionRate(TypeOf(r)));
            }
        }
    }

    CacheContext& cache_;
    const ProgramTask& task_;
    EconomyNetwork& network_;
    LinearProgram& program_;
    const double perSecond_;  // 0 for an empty interval: then stocks give nothing and take nothing
    const double connectorBoost_, backlogLimit_;
    const int tested_;  // -1 for none

    // The building that is being written.
    EconomyNetworkNode* node_ = nullptr;
    const GameEntity* cell_ = nullptr;
    const EconomyNetworkNode* before_ = nullptr;
    NodeLayout layout_;
    NodeKind kind_ = NodeKind::Hop;
    ResourceType product_ = ResourceType::Count;
    std::vector<ResourceType> collected_;
    bool isConverter_ = false, hasBacklog_ = false, isStockingUp_ = false, isTested_ = false;
};

}  // namespace

void WriteProgram(Contexts& contexts, const ProgramTask& task, EconomyNetwork& network, LinearProgram& program) {
    int columns = 0, rows = 0;
    for (EconomyNetworkNode& node : network.Buildings) {
        node.VarOffset = columns;
        node.RowOffset = rows;
        columns += NodeLayout(node).Columns();
        rows += NodeLayout(node).Rows();
    }
    network.ComputeMaxIngressForAllNodes(task.withBacklog, contexts);

    program.Setup(rows);
    NodeWriter writer(contexts, task, network, program);
    for (EconomyNetworkNode& node : network.Buildings) writer.Write(node);
    program.Finish();
}

}  // namespace game
