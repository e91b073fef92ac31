export {
  allText,
  child,
  children,
  descendants,
  flagAttribute,
  flagOf,
  indexOf,
  isOn,
  numberAttribute,
  numberOf,
  readElement,
  readElements,
  valueOf,
  type Element,
} from './element'
export { WorkbookError, WorkbookPackage, damaged, type Relationship } from './workbook-package'
