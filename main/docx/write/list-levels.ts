// Levels of lists that are there already, edited in place.

import { editChild, findElements, intAttr, rawAttr, setAttrs, startTags } from '../../office-graphics/markup'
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

/** The level of a list that is there already: what is absent stays as it is. */
export interface LevelEdit extends Partial<ListLevel> {
  numId: string
  ilvl: number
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
export function editLevel(xml: string, edit: LevelEdit): string {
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
