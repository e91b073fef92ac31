export { OpenWorkbook, type SheetPlace } from './open-workbook'
