export { WORKBOOK_FEATURES } from './workbook-features'
