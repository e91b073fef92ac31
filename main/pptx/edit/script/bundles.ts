// Copied slides and elements as a clipboard brings them, which anybody may have made.

import { DeckError } from '../../model'
import { SHAPE_TAGS, scanSlide } from '../../reader'
import type { SlideBundle } from '../../writer'
import type { ElementClipboardItem } from '../elements/clipboard'
import { isFields, isLength, isText, type Fields } from './fields'
import { isElementXml } from './xml-fields'

/** A file in a folder, without a step out of it. */
const PART_PATH = /^(?!.*\.\.)[^/\\<>"&?#%:*|\s][^\\<>"&?#%:*|]*\/[^/\\<>"&?#%:*|]+$/

/**
 * The order of these checks matters: `isElementXml` makes sure that `slideXml` is an element's
 * text before `hasShapeTree` hands it to the scanner.
 */
export function isSlideBundle(value: unknown): value is SlideBundle {
  if (!isFields(value) || !isElementXml(value.slideXml, 'p:sld') || !hasShapeTree(value.slideXml)) return false
  const { rels, slideSize, defaultTextStyle, chain, deckId, path, tableStyles, notes, comments } = value
  const hasChain = chain === undefined || (isFields(chain) && holdsParts(chain) && isText(chain.layoutPath) && isText(chain.masterPath))
  // `parts` and `contentTypes` are required here, while a clipboard item may come without them. A
  // chain, if there is one, brings a second pair of its own.
  const isWhole = isList(rels, isRelationship) && holdsParts(value) && isPageSize(slideSize) && isText(deckId) && isText(path)
  const hasStyles = holdsStyles(tableStyles) && isTextStyle(defaultTextStyle)
  const hasNotes = notes === undefined || typeof notes === 'string'
  return isWhole && hasChain && hasStyles && hasNotes && (comments === undefined || areComments(comments))
}

export function isClipboardItem(value: unknown): value is ElementClipboardItem {
  if (!isFields(value) || !isElementXml(value.xml, ...SHAPE_TAGS)) return false
  // Elements name their relationship `rid` where slides say `id`. Copying it over lets one check
  // serve both, and a stray `id` in the input is overridden.
  const isOwn = (rel: unknown): boolean => isFields(rel) && isText(rel.rid) && isRelationship({ ...rel, id: rel.rid })
  const hasStyles = holdsStyles(value.tableStyles) && isTextStyle(value.defaultTextStyle)
  return isList(value.rels, isOwn) && (value.parts === undefined || holdsParts(value)) && hasStyles
}

function areComments(value: unknown): boolean {
  const holdsTexts =
    (...names: string[]) =>
    (one: unknown): boolean =>
      isFields(one) && names.every(name => typeof one[name] === 'string')
  // No authors at all pass, since `every` holds for an empty list, but the record itself must be
  // there.
  if (!isFields(value) || !isFields(value.authors) || !Object.values(value.authors).every(holdsTexts('name', 'initials'))) return false
  return (
    (value.xml === undefined || isElementXml(value.xml, 'p:cmLst')) && isList(value.threads, holdsTexts('author', 'initials', 'dt', 'text'))
  )
}

function holdsStyles(value: unknown): boolean {
  return value === undefined || isList(value, style => isElementXml(style, 'a:tblStyle'))
}

function isTextStyle(value: unknown): boolean {
  return value === undefined || isElementXml(value, 'p:defaultTextStyle')
}

function isRelationship(rel: unknown): boolean {
  // The target may be empty, unlike the id and the type.
  return isFields(rel) && isText(rel.id) && isText(rel.type) && typeof rel.target === 'string'
}

function holdsParts({ parts, contentTypes }: Fields): boolean {
  const isTexts = (value: unknown): value is Fields => isFields(value) && Object.values(value).every(text => typeof text === 'string')
  // The keys of `parts` are paths and must name a file inside a folder: "ppt/media/image1.png"
  // passes, while "image1.png", "/ppt/a.xml" and "ppt/../a.xml" do not.
  return isTexts(parts) && isTexts(contentTypes) && Object.keys(parts).every(path => PART_PATH.test(path))
}

function hasShapeTree(slideXml: string): boolean {
  try {
    // Scanned only to see whether it throws; the result is dropped.
    scanSlide(slideXml)
    return true
  } catch (error) {
    if (error instanceof DeckError) return false
    // Anything but a `DeckError` says nothing about the input, so it must not pass for a mere
    // "no".
    throw error
  }
}

function isList(value: unknown, isItem: (item: unknown) => boolean): boolean {
  return Array.isArray(value) && value.every(isItem)
}

/** What is pasted is measured by it. */
function isPageSize(value: unknown): boolean {
  // `isLength` alone lets zero and negative numbers through, so the sign is tested as well.
  return isFields(value) && [value.cx, value.cy].every(length => isLength(length) && length > 0)
}
