export { detectStreamTables } from './detect-aligned-tables'
export { splitBelowHeads } from './rows-between-rules'
