export { fontCoversText, hasWideLetters } from './covers-text'
export { identityCffCharset } from './identity-charset'
export { startFontSubsetter, type SubsetFont } from './subset-font'
