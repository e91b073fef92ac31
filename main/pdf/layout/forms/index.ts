export { findCheckboxes } from './checkboxes'
export { detectFormTables } from './detect-forms'
