export { builtInFormat } from './built-in-formats'
export { formatValue, showValue, type FormatSettings, type Separators, type ShownValue } from './format-value'
