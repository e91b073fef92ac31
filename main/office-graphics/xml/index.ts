export { XmlError, deepXmlParser, xmlParser } from './parse'
export {
  attrsOf,
  childrenOf,
  childrenThroughSdt,
  collectNodes,
  collectTopNodes,
  findChild,
  findChildren,
  flagOf,
  integerOf,
  localName,
  nameOf,
  serializeXNode,
  textOf,
  thousandthsOf,
  type XAttributes,
  type XNode,
} from './tree'
export { decodeXmlEntities, escapeXmlAttr, escapeXmlText } from './escape'
export { FONT_TABLE_PART_PATH, parseFontTable, type FontTableEntry } from './font-table'
export { SpliceError, TextSplicer, applySplices, cutOut, type Splice } from './splices'
export { at, attr, flagAttr, fraction, has, intAttr, isSet, rootOf, stated, valOf } from './ways'
export { mendedLetters, mendedTags } from './mended'
export { isSoundChange } from './sound-change'
export { xmlFault } from './well-formed'
