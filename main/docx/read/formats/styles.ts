// The styles part: every style with what it inherits and what its linked style adds.

import type { ZipArchive } from '../../../files/zip'
import { attrsOf, findChild, findChildren, xmlParser, type XNode } from '../../../office-graphics/xml'
import { isOnValue } from '../../markup/on-off'
import {
  present,
  presentOrNone,
  type DocDefaults,
  type ListReference,
  type StyleDisplay,
  type StyleInfo,
  type StyleMap,
  type ThemeColors,
  type ThemeFonts,
} from '../../model'
import { readDefaults } from './document-defaults'
import { boolProp, intValOf, valOf } from './property-values'
import { styleDisplayOf } from './style-display'
import { mergeTableDisplay, tableStyleDisplayOf } from './table-style-display'

/**
 * Reads `word/styles.xml` into a map in which each style already carries what it inherits.
 * parseStyles first turns the elements into StyleSource records, which keep the references between
 * styles out of the result. It then marks the defaults, resolves the `basedOn` chains and lets
 * linked styles fill each other's gaps. These steps change the StyleInfo objects in place, and
 * linking has to come after inheritance. The document defaults are read separately and are not
 * merged into the styles.
 */
export interface Styles {
  styles: StyleMap
  docDefaults?: DocDefaults
}

/** A style while it is read, with what it refers to. */
interface StyleSource {
  info: StyleInfo
  /**
   * Cleared once the style has inherited, which marks it as done for the later walks through
   * inherit().
   */
  basedOn?: string
  link?: string
  /**
   * False when the style has no `w:default`.
   */
  isDeclaredDefault: boolean
  /** The style says that it has no outline level, so it inherits none. */
  isOutlineOff: boolean
  /** The level that it has in the list of the style that it is based on. */
  ownListLevel?: number
}

/**
 * Styles of other types, such as those for numbering, are skipped by readStyle.
 */
const TYPES = ['paragraph', 'character', 'table'] as const

/** What linked paragraph and character styles take from each other. */
const RUN_KEYS = [
  'sizeHalfPoints',
  'color',
  'tone',
  'bold',
  'italic',
  'boldCs',
  'italicCs',
  'sizeCsHalfPoints',
  'rtl',
  'underline',
  'underlineStyle',
  'strike',
  'font',
  'fontAscii',
  'csFont',
  'caps',
] as const

/** A document whose styles cannot be read opens without them. */
export async function parseStyles(zip: ZipArchive, themeColors?: ThemeColors, themeFonts?: ThemeFonts): Promise<Styles> {
  const xml = await zip.text('word/styles.xml')
  const root = xml === undefined ? undefined : rootOf(xml)
  if (!root) return { styles: new Map() }

  const sources = new Map<string, StyleSource>()
  for (const style of findChildren(root, 'w:style')) {
    const source = readStyle(style, themeColors, themeFonts)
    // If an id occurs twice, the later style replaces the earlier one.
    if (source) sources.set(source.info.styleId, source)
  }
  markDefaults(sources)
  for (const source of sources.values()) inherit(source, sources)
  // Runs over all styles only after the loop above has finished, since a linked style may stand
  // later in the file than the one that refers to it.
  linkStyles(sources)

  const docDefaults = findChild(root, 'w:docDefaults')
  const defaults = docDefaults && readDefaults(docDefaults, themeColors, themeFonts)
  const lang = languageOfText(root)
  // A language found in the default paragraph style replaces that of the document defaults, and is
  // kept even when there are no other defaults.
  return present<Styles>({
    styles: new Map(Array.from(sources, ([styleId, { info }]) => [styleId, info])),
    docDefaults: lang ? { ...defaults, lang } : defaults,
  })
}

/** Some programs leave the defaults in English and say it in the style of all text. */
function languageOfText(styles: XNode): string | undefined {
  const isOfText = (style: XNode): boolean => {
    const { 'w:type': type, 'w:default': isDefault } = attrsOf(style)
    return type === 'paragraph' && isDefault !== undefined && isOnValue(isDefault)
  }
  return valOf(findChild(findChildren(styles, 'w:style').find(isOfText) ?? {}, 'w:rPr') ?? {}, 'w:lang')
}

function rootOf(xml: string): XNode | undefined {
  try {
    return xmlParser.parse(xml).find(node => 'w:styles' in node)
  } catch (error) {
    // Broken XML must not keep the document from opening, so the error is only logged and the
    // caller goes on with an empty map.
    console.warn('styles.xml unparseable, styles degraded to empty:', error)
    return undefined
  }
}

function readStyle(style: XNode, themeColors?: ThemeColors, themeFonts?: ThemeFonts): StyleSource | undefined {
  const attributes = attrsOf(style)
  const styleId = attributes['w:styleId']
  const type = TYPES.find(known => known === attributes['w:type'])
  if (!styleId || !type) return undefined
  const name = valOf(style, 'w:name') ?? styleId
  const pPr = findChild(style, 'w:pPr') ?? {}
  const next = valOf(style, 'w:next')
  // The name decides before the outline level. A level of 0 leaves `headingLevel` unset but sets
  // `isOutlineOff`, which keeps the style from inheriting a level.
  const level = type === 'paragraph' ? (headingByName(styleId, name) ?? outlineLevelOf(pPr)) : undefined
  return {
    info: present<StyleInfo>({
      styleId,
      name,
      type,
      headingLevel: level || undefined,
      semiHidden: boolProp(style, 'w:semiHidden') || undefined,
      qFormat: boolProp(style, 'w:qFormat') || undefined,
      display: type === 'table' ? undefined : styleDisplayOf(style, themeColors, themeFonts),
      tableDisplay: type === 'table' ? tableStyleDisplayOf(style, themeColors) : undefined,
      numPr: type === 'paragraph' ? numberingOf(pPr) : undefined,
      next: type === 'paragraph' && next !== styleId ? next : undefined,
    }),
    basedOn: valOf(style, 'w:basedOn'),
    link: valOf(style, 'w:link'),
    isDeclaredDefault: isOnValue(attributes['w:default'] ?? 'off'),
    isOutlineOff: level === 0,
    ownListLevel: intValOf(findChild(pPr, 'w:numPr') ?? {}, 'w:ilvl'),
  }
}

function headingByName(styleId: string, name: string): number | undefined {
  // The name may be in any case and with or without a space: "heading 2" and "Heading2" both give
  // 2. The id must match exactly and is tried only when the name does not fit.
  const digit = /^heading\s*([1-9])$/i.exec(name)?.[1] ?? /^Heading([1-9])$/.exec(styleId)?.[1]
  return digit === undefined ? undefined : Number(digit)
}

/** 1 to 9, or 0 when the style has the value for body text. */
function outlineLevelOf(pPr: XNode): number | undefined {
  if (!findChild(pPr, 'w:outlineLvl')) return undefined
  // The file counts from 0, so 0 becomes heading 1 and 8 becomes heading 9. A 9 or an unreadable
  // value gives 0, while a missing element gives undefined.
  const level = intValOf(pPr, 'w:outlineLvl') ?? -1
  return level >= 0 && level <= 8 ? level + 1 : 0
}

function numberingOf(pPr: XNode): ListReference | 'none' | undefined {
  const numPr = findChild(pPr, 'w:numPr') ?? {}
  const numId = valOf(numPr, 'w:numId')
  // "none" differs from undefined: it stops the style from inheriting the list of its parent.
  if (numId === '0') return 'none'
  // A level without a list number gives no reference here. readStyle keeps that level in
  // `ownListLevel` for a list that may be inherited.
  return numId ? { numId, ilvl: intValOf(numPr, 'w:ilvl') ?? 0 } : undefined
}

function markDefaults(sources: ReadonlyMap<string, StyleSource>): void {
  for (const type of TYPES) {
    const ofType = [...sources.values()].filter(({ info }) => info.type === type)
    // The last style declared as default wins, so each type gets at most one. Only without a
    // declaration does the first one with "normal" as its id or name stand in.
    const chosen =
      ofType.findLast(source => source.isDeclaredDefault) ??
      ofType.find(({ info }) => /^normal$/i.test(info.styleId) || /^normal$/i.test(info.name))
    if (chosen) chosen.info.isDefault = true
  }
}

/** Styles may be based on each other in long chains and, in damaged files, in circles. */
function inherit(source: StyleSource, sources: ReadonlyMap<string, StyleSource>): void {
  const chain = new Set<StyleSource>()
  // Walks up until a style has no open reference or has been met before. Styles that are already
  // done have lost their `basedOn`, so the walk ends at them and they are not worked through
  // twice.
  for (let next: StyleSource | undefined = source; next?.basedOn !== undefined && !chain.has(next);) {
    chain.add(next)
    next = sources.get(next.basedOn)
  }
  // From the top down, so that each parent is complete before its child copies from it. In a
  // circle where A is based on B and B on A, a walk from A lets B take from A first, and then A
  // from B.
  for (const child of [...chain].toReversed()) {
    const parent = sources.get(child.basedOn!)
    child.basedOn = undefined
    if (parent) inheritFrom(parent, child)
  }
}

function inheritFrom({ info: parent }: StyleSource, { info, isOutlineOff, ownListLevel }: StyleSource): void {
  // The style's own values come last and win. When the parent has no display, the style keeps its
  // own untouched.
  const display = parent.display && presentOrNone({ ...parent.display, ...info.display })
  if (display) info.display = display
  const tableDisplay = parent.tableDisplay && mergeTableDisplay(parent.tableDisplay, info.tableDisplay)
  if (tableDisplay) info.tableDisplay = tableDisplay
  if (info.type !== 'paragraph') return
  if (info.headingLevel === undefined && !isOutlineOff && parent.headingLevel !== undefined) info.headingLevel = parent.headingLevel
  if (info.numPr === undefined && parent.numPr !== undefined) {
    // A copy, because the level may differ: a style with only level 2 takes the parent's list but
    // stays at its own level.
    info.numPr = parent.numPr === 'none' ? 'none' : { ...parent.numPr, ilvl: ownListLevel ?? parent.numPr.ilvl }
  }
}

/** After inheritance, so that inherited values count as the style's own. */
function linkStyles(sources: ReadonlyMap<string, StyleSource>): void {
  for (const { info, link } of sources.values()) {
    const linked = link === undefined ? undefined : sources.get(link)?.info
    if (!linked) continue
    takeRunFormat(info, linked)
    // The second call already sees what the first one filled in. Neither overwrites a value that
    // is set, so two linked styles that both name a colour keep their own.
    takeRunFormat(linked, info)
    const types = [info.type, linked.type]
    const shell = [info, linked].find(({ type }) => type === 'character')
    // Only the character style of a pair is marked, and only when the other one is a paragraph
    // style.
    if (shell && types.includes('paragraph')) shell.linkedCharShell = true
  }
}

function takeRunFormat(to: StyleInfo, from: StyleInfo): void {
  if (to.type === 'table' || !from.display) return
  const taken: StyleDisplay = {}
  for (const key of RUN_KEYS) if (from.display[key] !== undefined) Object.assign(taken, { [key]: from.display[key] })
  // Own values are spread last, so what is taken fills gaps only. Paragraph properties such as
  // indents are not in RUN_KEYS and never cross a link.
  const display = presentOrNone({ ...taken, ...to.display })
  if (display) to.display = display
}
