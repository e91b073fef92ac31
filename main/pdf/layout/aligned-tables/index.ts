export { detectStreamTables } from './detect-aligned-tables'
export { detectTaggedTables } from './tagged-tables'
export { splitBelowHeads } from './rows-between-rules'
