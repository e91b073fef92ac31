// List definitions: those that every new document has, and those that a save adds.

import { W_NS, XML_DECLARATION } from '../../office-graphics/package'
import { addChildren, editChild, element, findElements, intAttr, rawAttr, setAttrs, startTags } from '../../office-graphics/markup'
import { valued } from '../markup/valued-elements'

/** Lengths are twips. */
export interface ListLevel {
  /** A number format of the file, such as "decimal". */
  numFmt: string
  /** Text with a percent sign and a digit for each level's number. */
  lvlText: string
  indentLeft: number
  hanging?: number
  start?: number
}

/** Of a list that is there already: what is absent stays as it is. */
export interface LevelEdit extends Partial<ListLevel> {
  numId: string
  ilvl: number
}

export interface NumberingEdits {
  /** They change every list of the same definition. */
  levels?: readonly LevelEdit[]
  newDefs?: readonly { numId: string; kind: 'bullet' | 'ordered'; levels?: readonly ListLevel[] }[]
  /** Lists that count anew on a definition that is there already; start values by level. */
  restartNums?: readonly { numId: string; abstractNumId: string; startOverrides: Readonly<Record<number, number>> }[]
}

const NUMBERING_ORDER = ['w:numPicBullet', 'w:abstractNum', 'w:num', 'w:numIdMacAtCleanup']
const HOUSE_LEVELS = [1, 2, 3, 4, 5]
const HANGING = 360
/** The bullet of the Symbol font. */
const BULLET = '\uF0B7'
const BULLET_FONT = element('w:rPr', {}, element('w:rFonts', { 'w:ascii': 'Symbol', 'w:hAnsi': 'Symbol', 'w:hint': 'default' }))

/** List 1 has bullets, list 2 decimal numbers; converted documents write against both. */
export const BLANK_NUMBERING_XML = `${XML_DECLARATION}\r\n${element(
  'w:numbering',
  { 'xmlns:w': W_NS },
  abstractNumXml(0, 'bullet') + abstractNumXml(1, 'ordered') + numXml('1', 0) + numXml('2', 1),
)}`

export function applyNumberingEdits(xml: string, { levels = [], ...added }: NumberingEdits): string {
  return levels.reduce(editLevel, addLists(xml, added))
}

function addLists(xml: string, { newDefs = [], restartNums = [] }: NumberingEdits): string {
  const first = startTags(xml, 'w:abstractNum').reduce((next, tag) => Math.max(next, (intAttr(tag, 'w:abstractNumId') ?? -1) + 1), 0)
  const definitions = newDefs.map(({ kind, levels }, index) => abstractNumXml(first + index, kind, levels))
  const lists = newDefs.map(({ numId }, index) => numXml(numId, first + index))
  const restarts = restartNums.map(({ numId, abstractNumId, startOverrides }) => numXml(numId, abstractNumId, startOverrides))
  const defined = addChildren(xml, NUMBERING_ORDER, 'w:abstractNum', definitions.join(''))
  return addChildren(defined, NUMBERING_ORDER, 'w:num', [...lists, ...restarts].join(''))
}

/** Levels of one's own count; without any, the kind decides. */
function abstractNumXml(id: number, kind: 'bullet' | 'ordered', levels: readonly ListLevel[] = []): string {
  const written = levels.length > 0 ? levels : HOUSE_LEVELS.map(level => houseLevel(level, kind))
  return element('w:abstractNum', { 'w:abstractNumId': id }, written.map(levelXml).join(''))
}

function houseLevel(level: number, kind: 'bullet' | 'ordered'): ListLevel {
  const indentLeft = 720 * level
  return kind === 'bullet' ? { numFmt: 'bullet', lvlText: BULLET, indentLeft } : { numFmt: 'decimal', lvlText: `%${level}.`, indentLeft }
}

function levelXml({ numFmt, lvlText, indentLeft, hanging = HANGING, start = 1 }: ListLevel, level: number): string {
  const indent = element('w:ind', { 'w:left': Math.round(indentLeft), 'w:hanging': Math.round(hanging) })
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

function numXml(numId: string, abstractNumId: number | string, startOverrides: Readonly<Record<number, number>> = {}): string {
  const overrides = Object.entries(startOverrides).map(([level, start]) =>
    element('w:lvlOverride', { 'w:ilvl': level }, valued('w:startOverride', start)),
  )
  return element('w:num', { 'w:numId': numId }, valued('w:abstractNumId', abstractNumId) + overrides.join(''))
}

const LEVEL_ORDER = [
  'start',
  'numFmt',
  'lvlRestart',
  'pStyle',
  'isLgl',
  'suff',
  'lvlText',
  'lvlPicBulletId',
  'legacy',
  'lvlJc',
  'pPr',
  'rPr',
].map(name => `w:${name}`)
const LEVEL_PPR_ORDER = ['w:tabs', 'w:ind']

/** A level that the list has for itself comes before that of its definition, which may be another one's by way of a style. */
function editLevel(xml: string, edit: LevelEdit): string {
  const { numId, ilvl, start } = edit
  const isLevel = (tag: string): boolean => intAttr(tag, 'w:ilvl') === ilvl
  const editOwn = (parent: string): string => editElement(parent, 'w:lvl', isLevel, level => editedLevel(level, edit)) ?? parent
  let definition: number | undefined
  let hasOwnLevel = false
  const edited = editElement(
    xml,
    'w:num',
    tag => rawAttr(tag, 'w:numId') === numId,
    num => {
      definition = intAttr(startTags(num, 'w:abstractNumId')[0], 'w:val')
      const withLevel = editOwn(num)
      hasOwnLevel = startTags(num, 'w:lvl').some(isLevel)
      if (start === undefined) return withLevel
      return (
        editElement(withLevel, 'w:lvlOverride', isLevel, override =>
          override.includes('<w:startOverride')
            ? editChild(override, ['w:startOverride'], 'w:startOverride', () => valued('w:startOverride', start))
            : override,
        ) ?? withLevel
      )
    },
  )
  if (edited === undefined || hasOwnLevel || definition === undefined) return edited ?? xml
  const place = definitionWithLevels(edited, definition)
  return editElement(edited, 'w:abstractNum', tag => intAttr(tag, 'w:abstractNumId') === place, editOwn) ?? edited
}

/** A definition without levels names the style whose list has them. */
function definitionWithLevels(xml: string, id: number): number {
  const definitions = findElements(xml, 'w:abstractNum').map(({ from, to }) => xml.slice(from, to))
  const own = definitions.find(definition => intAttr(definition, 'w:abstractNumId') === id)
  const link = rawAttr(startTags(own ?? '', 'w:numStyleLink')[0], 'w:val')
  const linked = link && definitions.find(definition => rawAttr(startTags(definition, 'w:styleLink')[0], 'w:val') === link)
  return (linked && intAttr(linked, 'w:abstractNumId')) || id
}

function editedLevel(level: string, { numFmt, lvlText, start, indentLeft, hanging }: LevelEdit): string {
  let xml = level
  const put = (name: string, child: string): void => {
    xml = editChild(xml, LEVEL_ORDER, name, () => child)
  }
  if (start !== undefined) put('w:start', valued('w:start', start))
  if (numFmt !== undefined) {
    const old = rawAttr(startTags(level, 'w:numFmt')[0], 'w:val')
    // Newer formats stand in a choice beside an older one.
    xml = editChild(xml, ['mc:AlternateContent'], 'mc:AlternateContent', () => undefined)
    put('w:numFmt', valued('w:numFmt', numFmt))
    // Letters in the font of bullets would be pictures.
    if (old === 'bullet' || numFmt === 'bullet') {
      xml = editChild(xml, LEVEL_ORDER, 'w:rPr', rPr => rPr && editChild(rPr, ['w:rFonts'], 'w:rFonts', () => undefined))
    }
  }
  if (lvlText !== undefined) put('w:lvlText', valued('w:lvlText', lvlText))
  if (indentLeft === undefined && hanging === undefined) return xml
  return editChild(xml, LEVEL_ORDER, 'w:pPr', (pPr = '<w:pPr/>') => {
    const untabbed = editChild(pPr, LEVEL_PPR_ORDER, 'w:tabs', () => undefined)
    return editChild(untabbed, LEVEL_PPR_ORDER, 'w:ind', (indent = '<w:ind/>') =>
      setAttrs(indent, {
        ...(indentLeft !== undefined && { 'w:left': Math.round(indentLeft), 'w:start': null }),
        ...(hanging !== undefined && {
          'w:hanging': hanging >= 0 ? Math.round(hanging) : null,
          'w:firstLine': hanging < 0 ? Math.round(-hanging) : null,
        }),
      }),
    )
  })
}

/** The first element of this name whose start tag passes; undefined when there is none. */
function editElement(xml: string, name: string, isMeant: (tag: string) => boolean, edit: (element: string) => string): string | undefined {
  const found = findElements(xml, name).find(({ from, contentFrom }) => isMeant(xml.slice(from, contentFrom)))
  return found && xml.slice(0, found.from) + edit(xml.slice(found.from, found.to)) + xml.slice(found.to)
}
