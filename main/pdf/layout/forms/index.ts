export { detectFormTables } from './detect-forms'
