export { OpenWorkbook } from './open-workbook'
export { readTables } from './tables'
