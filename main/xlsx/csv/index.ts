export { decodeCsvBuffer, markedUtf8 } from './charset'
export { updateCsv, type CsvChanges } from './update-csv'
export { blankXlsxBuffer, csvToXlsxBuffer, sheetCsvToXlsxBuffer } from './workbook'
