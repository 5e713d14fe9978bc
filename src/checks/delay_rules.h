// How long signals take: the delay rules of a net's class, in picoseconds and coordinate units.
#pragma once

namespace kavit {

struct net_t;

// Per unit of length on a layer; 0 without a rule. Layer 0 stands for a way that is not routed yet.
double layerDelay(const net_t& net, int layer);
// Of a change between two layers: of the rules that cover both layers the one with the smallest span.
double viaDelay(const net_t& net, int layerA, int layerB);

// Whether the signal may come too early: then the length of the net's tracks is meant.
bool hasLeastDelays(const net_t& net);

}  // namespace kavit
