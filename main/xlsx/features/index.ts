export { commentsPartXml, noteBoxesPartXml, type Note } from './notes'
export { parsePivotDefinition } from './pivots'
export { planColumnNames, planTableHeaders } from './tables'
export { WORKBOOK_FEATURES } from './workbook-features'
