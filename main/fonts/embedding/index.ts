export { fontCoversText, hasWideLetters } from './covers-text'
export { embeddableFace } from './embeddable-face'
export { identityCffCharset } from './identity-charset'
export { startFontSubsetter, type SubsetFont } from './subset-font'
