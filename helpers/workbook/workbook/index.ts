export { OpenWorkbook, type SheetPlace } from './open-workbook'
export { readTables } from './tables'
