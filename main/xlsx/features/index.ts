export { commentsPartXml, noteBoxesPartXml, type Note } from './notes'
export { WORKBOOK_FEATURES } from './workbook-features'
