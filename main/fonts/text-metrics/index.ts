export type { LineMetrics, SubstScript, TextMetrics, TextStyle } from './text-style'
export { charAdvanceEm, clusterAdvanceEm, graphemes, isWideChar } from './graphemes'
export { HeuristicMetrics } from './heuristic-metrics'
export { OpentypeMetrics, type FontResolver, type ResolvedFont } from './opentype-metrics'
