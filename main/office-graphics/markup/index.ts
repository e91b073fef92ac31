export {
  attributeText,
  findAttr,
  flagAttr,
  indexAttr,
  intAttr,
  openTag,
  rawAttr,
  rawAttrs,
  readAttr,
  setAttrs,
  wholeAttr,
  type AttributeChanges,
} from './attributes'
export { editedParagraphs, linesOfBody, withLines } from './edited-paragraphs'
export { withEditedText, type TextPiece } from './edited-text'
export { childEntries, listElements, type ElementEntry } from './element-list'
export { ElementFinder, editFirst, elementsOf, findElements, firstElement, withoutElements, type MarkupElement } from './elements'
export { element, filledElement, type Attributes } from './new-element'
export {
  addChildren,
  appendChildren,
  appendContent,
  childTexts,
  editChild,
  putChild,
  readRoot,
  rootStartTag,
  type MarkupRoot,
} from './root'
export { firstTag, firstTagAttr, hasTag, startTagOf, startTags, tagAt } from './start-tags'
export { TagCursor, tagEnd } from './tags'
export { joinXml, mergeInOrder, sortByOrder, splitElement, splitXmlChildren, type XmlChild } from './text-children'
