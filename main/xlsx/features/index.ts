export { commentsPartXml, noteBoxesPartXml, type Note } from './notes'
export { parsePivotDefinition } from './pivots'
export { planOlderFormulas, planTableHeaders } from './tables'
export { WORKBOOK_FEATURES } from './workbook-features'
