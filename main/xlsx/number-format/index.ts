export { builtInFormat } from './built-in-formats'
export { formatValue, showValue, type FormatSettings, type Separators } from './format-value'
export { readValue, valueWriting, type ReadValue, type ValueWriting } from './read-value'
export { toldNumber } from './told-number'
