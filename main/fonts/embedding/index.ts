export { classifyFamily } from '../family-kind'
export { fontCoversText } from './covers-text'
export { FontCharsetError, identityCffCharset } from './identity-charset'
export { startFontSubsetter, type SubsetFont } from './subset-font'
