// List definitions: those that every new document has, and those that a save adds.

import { W_NS, XML_DECLARATION } from '../../office-graphics/package'
import { addChildren, element, intAttr, startTags } from '../../office-graphics/markup'
import { valued } from '../markup/valued-elements'
import { editLevel, type LevelEdit, type ListLevel } from './list-levels'

/**
 * Additions are written before level edits are applied, so an edit in `levels` may name a list
 * from `newDefs`.
 */
export interface NumberingEdits {
  /** Levels change every list of the same definition. */
  levels?: readonly LevelEdit[]
  /**
   * The `numId` is written as given and has to be unused. A level's place in `levels` is its
   * `w:ilvl`, from 0.
   */
  newDefs?: readonly { numId: string; kind: 'bullet' | 'ordered'; levels?: readonly ListLevel[] }[]
  /** Lists that count anew on a definition that is there already; start values by level. */
  restartNums?: readonly { numId: string; abstractNumId: string; startOverrides: Readonly<Record<number, number>> }[]
}

/** Children of the part's root. */
export const NUMBERING_ORDER = ['w:numPicBullet', 'w:abstractNum', 'w:num', 'w:numIdMacAtCleanup']
/**
 * Counted from 1 as in the number text, while `w:ilvl` counts from 0: level 1 is written as 0 with
 * "%1.".
 */
const HOUSE_LEVELS = [1, 2, 3, 4, 5]
const HANGING = 360
/** The bullet of the Symbol font. */
const BULLET = '\uF0B7'
/**
 * The bullet is a private-use character, which needs this font to show as one.
 */
const BULLET_FONT = element('w:rPr', {}, element('w:rFonts', { 'w:ascii': 'Symbol', 'w:hAnsi': 'Symbol', 'w:hint': 'default' }))

/** List 1 has bullets, list 2 decimal numbers; converted documents write against both. */
export const BLANK_NUMBERING_XML = `${XML_DECLARATION}\r\n${element(
  'w:numbering',
  { 'xmlns:w': W_NS },
  abstractNumXml(0, 'bullet') + abstractNumXml(1, 'ordered') + numXml('1', 0) + numXml('2', 1),
)}`

/**
 * Each edit works on the result of the one before, so the later of two edits to the same value
 * wins.
 */
export function applyNumberingEdits(xml: string, { levels = [], ...added }: NumberingEdits): string {
  return levels.reduce(editLevel, addLists(xml, added))
}

function addLists(xml: string, { newDefs = [], restartNums = [] }: NumberingEdits): string {
  // One past the highest id in use, gaps ignored: 0, 1 and 4 give 5, and a part without
  // definitions gives 0.
  const first = startTags(xml, 'w:abstractNum').reduce((next, tag) => Math.max(next, (intAttr(tag, 'w:abstractNumId') ?? -1) + 1), 0)
  const definitions = newDefs.map(({ kind, levels }, index) => abstractNumXml(first + index, kind, levels))
  // The same index ties each list to the definition made for it above.
  const lists = newDefs.map(({ numId }, index) => numXml(numId, first + index))
  // A restart adds no definition; it points to the one given and differs only in its start values.
  const restarts = restartNums.map(({ numId, abstractNumId, startOverrides }) => numXml(numId, abstractNumId, startOverrides))
  const defined = addChildren(xml, NUMBERING_ORDER, 'w:abstractNum', definitions.join(''))
  return addChildren(defined, NUMBERING_ORDER, 'w:num', [...lists, ...restarts].join(''))
}

/** Levels of one's own count; without any, the kind decides. */
function abstractNumXml(id: number, kind: 'bullet' | 'ordered', levels: readonly ListLevel[] = []): string {
  // An empty array counts like an absent one.
  const written = levels.length > 0 ? levels : HOUSE_LEVELS.map(level => houseLevel(level, kind))
  return element('w:abstractNum', { 'w:abstractNumId': id }, written.map(levelXml).join(''))
}

function houseLevel(level: number, kind: 'bullet' | 'ordered'): ListLevel {
  // Twips, half an inch a level: level 3 stands at 2160, and its number text is "%3.".
  const indentLeft = 720 * level
  return kind === 'bullet' ? { numFmt: 'bullet', lvlText: BULLET, indentLeft } : { numFmt: 'decimal', lvlText: `%${level}.`, indentLeft }
}

function levelXml({ numFmt, lvlText, indentLeft, hanging = HANGING, start = 1 }: ListLevel, level: number): string {
  const indent = element('w:ind', { 'w:left': Math.round(indentLeft), 'w:hanging': Math.round(hanging) })
  // The children follow the fixed order of the format, the same as `LEVEL_ORDER` in the level
  // edits.
  return element(
    'w:lvl',
    { 'w:ilvl': level },
    valued('w:start', start) +
      valued('w:numFmt', numFmt) +
      valued('w:lvlText', lvlText) +
      valued('w:lvlJc', 'left') +
      element('w:pPr', {}, indent) +
      (lvlText === BULLET ? BULLET_FONT : ''),
  )
}

/**
 * Start values of `{ 0: 4 }` become one override that lets level 0 begin at 4; levels not named
 * get none.
 */
function numXml(numId: string, abstractNumId: number | string, startOverrides: Readonly<Record<number, number>> = {}): string {
  const overrides = Object.entries(startOverrides).map(([level, start]) =>
    element('w:lvlOverride', { 'w:ilvl': level }, valued('w:startOverride', start)),
  )
  return element('w:num', { 'w:numId': numId }, valued('w:abstractNumId', abstractNumId) + overrides.join(''))
}
