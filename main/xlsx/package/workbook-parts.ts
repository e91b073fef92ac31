// Parts that every workbook has, and what its parts are.

export const WORKBOOK_PATH = 'xl/workbook.xml'
export const WORKBOOK_RELS_PATH = 'xl/_rels/workbook.xml.rels'

const PREFIX = 'application/vnd.openxmlformats-officedocument.spreadsheetml'
export const WORKBOOK_CONTENT_TYPE = `${PREFIX}.sheet.main+xml`
export const STYLES_CONTENT_TYPE = `${PREFIX}.styles+xml`
export const WORKSHEET_CONTENT_TYPE = `${PREFIX}.worksheet+xml`
export const METADATA_CONTENT_TYPE = `${PREFIX}.sheetMetadata+xml`
