export { editBuiltInName, quoteSheetName } from './built-in-names'
export { applyDefinedNamesState, isValidName } from './defined-names'
