export { decodeCsvBuffer, markedUtf8 } from './charset'
export { parseCsv, partCsv } from './parse-csv'
export { updateCsv, type CsvChanges } from './update-csv'
export { blankXlsxBuffer, csvToXlsxBuffer, sheetCsvToXlsxBuffer } from './workbook'
