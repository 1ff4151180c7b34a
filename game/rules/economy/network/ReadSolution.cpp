#include "game/rules/economy/network/ReadSolution.h"

#include "game/content/Production.h"
#include "game/rules/economy/network/NodeLayout.h"
#include "game/rules/economy/program/LinearProgram.h"

namespace game {
namespace {

void ReadLinks(const std::vector<double>& flows, EconomyNetwork& network, EconomyNetworkNode& node) {
    for (size_t i = 0; i < node.Sources.size(); ++i) {
        SourceLink& link = node.Sources[i];
        link.Amount = flows[static_cast<size_t>(node.VarOffset) + i];
        if (link.Amount == 0) link.Path.reset();
    }
    for (SinkLink& link : node.Sinks) {
        const EconomyNetworkNode& sink = network.Buildings[static_cast<size_t>(link.Building)];
        link.Amount = flows[static_cast<size_t>(sink.VarOffset + link.Link)];
    }
}

}  // namespace

void ReadSolution(const LinearProgram& program, bool withBacklog, EconomyNetwork& network) {
    const std::vector<double>& flows = (withBacklog ? program.bl : program.nbl).lastResultColumnResult;
    const std::vector<double>& withOtherInputs = program.nblInputBottleneck.lastResultColumnResult;
    const auto at = [](const std::vector<double>& values, int column) { return values[static_cast<size_t>(column)]; };

    int cursor = 0;
    for (EconomyNetworkNode& node : network.Buildings) {
        ReadLinks(flows, network, node);

        const NodeLayout layout(node);
        const bool isProducer = KindOf(node.BuildingType) == NodeKind::Producer;
        const ResourceType product = BalanceTools::ProducedResource(node.BuildingType);
        const bool mayLackInputs = isProducer && !withBacklog && BalanceTools::IsConverter(node.BuildingType);
        node.Production = isProducer ? at(flows, layout.Production()) : 0;
        node.TotalIngress = at(flows, layout.TotalIngress());
        for (int r = 0; r < static_cast<int>(node.Resources.size()); ++r) {
            HandledResource& resource = node.Resources[static_cast<size_t>(r)];
            resource.Egress = at(flows, layout.Egress(r));
            resource.Backlog = at(flows, layout.Backlog(r));
            resource.Surplus = at(flows, layout.Surplus(r));
            resource.SurplusBottleneck = program.outputBottleneckDetectionVariant.GetResultOrDefault(
                layout.Surplus(r), resource.Surplus, cursor);
            if (!mayLackInputs || resource.Type == product) continue;
            resource.InputBottleneckBacklog = at(withOtherInputs, layout.Backlog(r));
            resource.InputBottleneckIngress = at(withOtherInputs, layout.Ingress(r));
        }
        if (node.Position == network.OverloadTestTarget)
            node.TotalOverloadIngress = program.GetOverloadTestVariantTotalIngress();
    }
}

}  // namespace game
