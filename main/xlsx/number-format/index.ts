export { formatValue, type FormatSettings } from './format-value'
