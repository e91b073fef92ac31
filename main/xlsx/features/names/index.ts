export { editBuiltInName, quoteSheetName } from './built-in-names'
export { applyDefinedNamesState } from './defined-names'
