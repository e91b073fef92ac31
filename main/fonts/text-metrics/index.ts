export type { LineMetrics, SubstScript, TextMetrics, TextStyle } from './text-style'
export { EMOJI_JOIN, graphemes, isWideChar } from './graphemes'
export { HeuristicMetrics } from './heuristic-metrics'
export { OpentypeMetrics, type ResolvedFont } from './opentype-metrics'
