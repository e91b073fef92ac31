export { builtInFormat } from './built-in-formats'
export { formatValue, type FormatSettings } from './format-value'
