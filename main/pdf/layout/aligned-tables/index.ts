export { detectStreamTables } from './detect-aligned-tables'
