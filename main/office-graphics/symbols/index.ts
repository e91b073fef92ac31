export { decodeSymbolChar, decodeSymbolText, isSymbolFont, toSymbolPua } from './symbol-text'
