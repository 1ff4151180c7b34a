#pragma once
#include "game/rules/economy/network/EconomyNetwork.h"
#include "game/rules/economy/network/NodeKind.h"

namespace game {

/// Where a building's columns and rows lie in the linear program. `r` is the resource's place among the building's
/// Resources; a hop's sources are numbered as its Sources.
class NodeLayout {
public:
    static constexpr int kSplits = 10;

    NodeLayout() = default;
    explicit NodeLayout(const EconomyNetworkNode& node)
        : column_(node.VarOffset),
          row_(node.RowOffset),
          sources_(static_cast<int>(node.Sources.size())),
          resources_(static_cast<int>(node.Resources.size())),
          kind_(KindOf(node.BuildingType)) {}

    // Columns, in this order: what comes on each link, the sum of it, the same sum in ten steps of rising price, what
    // comes of each resource; what a producer sends out, again in steps; what leaves of each resource, what is taken
    // from the stock, what stays; and what a producer makes.
    int TotalIngress() const { return column_ + sources_; }
    int Ingress(int r) const { return TotalIngress() + 1 + kSplits + r; }
    int Egress(int r) const { return Ingress(resources_) + (kind_ == NodeKind::Producer ? kSplits : 0) + r; }
    int Backlog(int r) const { return Egress(resources_) + r; }
    int Surplus(int r) const { return Backlog(resources_) + r; }
    int Production() const { return Surplus(resources_); }
    int Columns() const { return Production() + (kind_ == NodeKind::Producer ? 1 : 0) - column_; }

    // Rows: what each column that is a sum consists of, and where each resource goes.
    int IngressRow(int r) const { return row_ + r; }
    int EgressRow(int r) const { return row_ + resources_ + r; }
    int SurplusRow(int r) const { return row_ + 2 * resources_ + r; }
    int TotalIngressRow() const { return row_ + 3 * resources_; }
    int IngressSplitRow() const { return TotalIngressRow() + 1; }
    int EgressSplitRow() const { return TotalIngressRow() + 2; }               // producers
    int RouteRow(int source) const { return TotalIngressRow() + 2 + source; }  // hops
    int Rows() const {
        const int own = kind_ == NodeKind::Hop ? sources_ : kind_ == NodeKind::Producer ? 1 : 0;
        return 3 * resources_ + 2 + own;
    }

private:
    int column_ = 0, row_ = 0, sources_ = 0, resources_ = 0;
    NodeKind kind_ = NodeKind::Hop;
};

}  // namespace game
