// The text of a workbook: a heading for each sheet, a line for each row. Dates are told in one form, all other
// numbers as stored.

import { CodedError } from '../../../common'
import { attrsOf, childrenOf, findChild, findChildren, nameOf, textOf, xmlParser, type XNode } from '../../office-graphics/xml'
import { builtInFormat, toldNumber } from '../../xlsx/number-format'
import { openPackage } from './open-package'

/** Cells beyond the last column that the format has, "XFD", are damage. */
const COLUMNS = 16_384

/** Beyond any real workbook. A small file can repeat one long text, or skip all columns, a million times. */
const MOST_CHARACTERS = 100_000_000

export async function xlsxToText(bytes: Uint8Array): Promise<string> {
  const zip = openPackage(bytes)
  const workbook = await zip.text('xl/workbook.xml')
  if (workbook === undefined) throw new CodedError('damaged', 'Invalid xlsx: missing xl/workbook.xml')
  const relationships = rootOf((await zip.text('xl/_rels/workbook.xml.rels')) ?? '<Relationships/>')
  const parts = new Map(findChildren(relationships, 'Relationship').map(relationship => partOf(attrsOf(relationship))))
  const sharedStrings = findChildren(rootOf((await zip.text('xl/sharedStrings.xml')) ?? '<sst/>'), 'si').map(sharedStringText)

  const settings = { date1904: /^(?:1|true)$/.test(attrsOf(findChild(rootOf(workbook), 'workbookPr') ?? {}).date1904 ?? '') }
  const numberText = numberTexts((await zip.text('xl/styles.xml')) ?? '<styleSheet/>', settings)
  const sections: string[] = []
  let length = 0
  const grow = (line: string): string => {
    length += line.length
    if (length > MOST_CHARACTERS) throw new CodedError('too-large', `The workbook's text has more than ${MOST_CHARACTERS} characters`)
    return line
  }
  for (const sheet of findChildren(findChild(rootOf(workbook), 'sheets') ?? {}, 'sheet')) {
    const xml = await zip.text(parts.get(relationshipId(sheet)) ?? '')
    if (xml === undefined) continue
    const rows = findChildren(findChild(rootOf(xml), 'sheetData') ?? {}, 'row')
    sections.push([`# ${attrsOf(sheet).name ?? ''}`, ...rows.map(row => grow(rowText(row, { sharedStrings, numberText })))].join('\n'))
  }
  return sections.join('\n\n')
}

/** Some writers give the format's own names a prefix. */
function rootOf(xml: string): XNode {
  const prefix = /<([\w.-]+):(?:workbook|worksheet|sst|styleSheet)\b/.exec(xml)?.[1]
  const plainXml = prefix ? xml.replaceAll(`<${prefix}:`, '<').replaceAll(`</${prefix}:`, '</') : xml
  return xmlParser.parse(plainXml).find(node => !nameOf(node)?.startsWith('?'))!
}

/** The prefix is the writer's choice. */
function relationshipId(sheet: XNode): string {
  return Object.entries(attrsOf(sheet)).find(([name]) => name.endsWith(':id'))?.[1] ?? ''
}

function partOf({ Id = '', Target = '' }: Record<string, string>): [id: string, path: string] {
  return [Id, Target.startsWith('/') ? Target.slice(1) : `xl/${Target}`]
}

interface Texts {
  sharedStrings: readonly string[]
  /** Shows a number, given as it is stored and with the number of its cell's style. */
  numberText: (stored: string, style: string | undefined) => string
}

function rowText(row: XNode, texts: Texts): string {
  const columns: string[] = []
  for (const cell of findChildren(row, 'c')) {
    const letters = /^[A-Z]+/.exec(attrsOf(cell).r ?? '')?.[0]
    const index = letters ? columnIndex(letters) : columns.length
    if (index >= COLUMNS) continue
    while (columns.length < index) columns.push('')
    columns[index] = cellText(cell, texts)
  }
  return columns.join(' | ')
}

function columnIndex(letters: string): number {
  return letters.length > 3 ? COLUMNS : Array.from(letters).reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

function cellText(cell: XNode, { sharedStrings, numberText }: Texts): string {
  const value = textOf(findChild(cell, 'v') ?? {})
  // Programs that only write workbooks leave their results to others.
  const formula = value === '' ? textOf(findChild(cell, 'f') ?? {}) : ''
  if (formula) return `=${formula}`
  switch (attrsOf(cell).t) {
    case 'inlineStr':
      return sharedStringText(findChild(cell, 'is') ?? {})
    case 's':
      return (value.trim() && sharedStrings[Number(value)]) || ''
    case 'b':
      return value.trim() === '1' ? 'TRUE' : 'FALSE'
    case 'str':
    case 'e':
    case 'd':
      return value
    default:
      return numberText(value, attrsOf(cell).s)
  }
}

function numberTexts(stylesXml: string, settings: { date1904: boolean }): Texts['numberText'] {
  const styles = rootOf(stylesXml)
  const own = new Map(
    findChildren(findChild(styles, 'numFmts') ?? {}, 'numFmt').map(format => [attrsOf(format).numFmtId, attrsOf(format).formatCode ?? '']),
  )
  const codes = findChildren(findChild(styles, 'cellXfs') ?? {}, 'xf').map(style => {
    const id = attrsOf(style).numFmtId
    return own.get(id) ?? builtInFormat(Number(id), 'en', 'yyyy-mm-dd') ?? ''
  })
  return (stored, style) => {
    const code = codes[Number(style)] ?? ''
    return (stored.trim() && code && toldNumber(Number(stored), code, settings)) || withoutNoise(stored)
  }
}

/** 88.4 is stored as "88.40000000000001" by some programs. Long numbers of files and accounts stay whole. */
function withoutNoise(stored: string): string {
  return /^-?\d+\.\d{12,}$/.test(stored) ? String(Number(Number(stored).toPrecision(15))) : stored
}

/** Phonetic guides stand beside the text and are no part of it. */
function sharedStringText(item: XNode): string {
  const plain = findChild(item, 't')
  if (plain) return textOf(plain)
  return childrenOf(item)
    .filter(child => 'r' in child)
    .map(run => textOf(findChild(run, 't') ?? {}))
    .join('')
}
