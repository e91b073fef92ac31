// The cell formats of a workbook during one save. Formats are only ever added, so an index that was given out stays right.

import type { WorkbookStyleEdit } from '../../contract'
import { decodeXmlEntities, applySplices, type Splice } from '../../../office-graphics/xml'
import {
  ElementFinder,
  appendContent,
  attributeText,
  indexAttr,
  putChild,
  rawAttr,
  readRoot,
  type MarkupElement,
  type MarkupRoot,
} from '../../../office-graphics/markup'
import { DEFAULT_SHORT_DATE, shortDateNumFmtId } from '../../number-format'
import { STYLESHEET_ORDER } from '../markup/schema-orders'
import { buildAlignment, buildBorder, buildFont, buildProtection, buildSolidFill, hasBorderDelta, hasFontDelta } from './cell-format'
import { withBaseSections } from './default-stylesheet'

const BUILTIN_NUMBER_FORMATS = new Map([
  ['General', 0],
  ['0', 1],
  ['0.00', 2],
  ['#,##0', 3],
  ['#,##0.00', 4],
  ['0%', 9],
  ['0.00%', 10],
  ['0.00E+00', 11],
  ['@', 49],
])
/** Lower ids are built in. */
const FIRST_CUSTOM_FORMAT = 164

export class StylesheetEditor {
  readonly #xml: string
  readonly #root: MarkupRoot
  readonly #numFmts: EntryList
  readonly #fonts: EntryList
  readonly #fills: EntryList
  readonly #borders: EntryList
  readonly #cellXfs: EntryList
  readonly #dxfs: EntryList
  readonly #shortDate: string
  readonly #numberFormatIds: Map<string, number>
  readonly #resolved = new Map<string, number>()
  #nextNumFmtId: number

  constructor(stored: string, shortDate = DEFAULT_SHORT_DATE) {
    const xml = withBaseSections(stored)
    const root = readRoot(xml)
    if (!root) throw new Error('The workbook stylesheet has no root element — style edits cannot be saved.')
    this.#xml = xml
    this.#root = root
    this.#shortDate = shortDate
    this.#numFmts = new EntryList(xml, root, 'numFmts', 'numFmt')
    this.#fonts = new EntryList(xml, root, 'fonts', 'font')
    this.#fills = new EntryList(xml, root, 'fills', 'fill')
    this.#borders = new EntryList(xml, root, 'borders', 'border')
    this.#cellXfs = new EntryList(xml, root, 'cellXfs', 'xf')
    this.#dxfs = new EntryList(xml, root, 'dxfs', 'dxf')
    this.#numberFormatIds = new Map()
    this.#nextNumFmtId = FIRST_CUSTOM_FORMAT
    for (const entry of this.#numFmts.entries) {
      const id = indexAttr(entry, 'numFmtId')
      const code = rawAttr(entry, 'formatCode')
      if (id === undefined || code === undefined) continue
      this.#nextNumFmtId = Math.max(this.#nextNumFmtId, id + 1)
      if (!this.#numberFormatIds.has(decodeXmlEntities(code))) this.#numberFormatIds.set(decodeXmlEntities(code), id)
    }
  }

  get changed(): boolean {
    return this.#lists().some(list => list.hasGrown)
  }

  /** The index of the format `baseXfIndex` with the change laid over it. An index that does not exist counts as 0. */
  resolveStyle(baseXfIndex: number, delta: WorkbookStyleEdit): number {
    // As an object: in a list, a field that is undefined and changes nothing would read like null, which clears.
    const fields = Object.fromEntries(Object.entries(delta).toSorted(([a], [b]) => (a < b ? -1 : 1)))
    const key = `${baseXfIndex} ${JSON.stringify(fields)}`
    const known = this.#resolved.get(key)
    if (known !== undefined) return known
    const index = this.#cellXfs.intern(this.#buildFormat(this.#cellXfs.entries[baseXfIndex] ?? this.#cellXfs.entries[0]!, delta))
    this.#resolved.set(key, index)
    return index
  }

  internNumberFormat(pattern: string): number {
    // A date that the file shows as "dd/mm/yyyy" to everybody stays so when its row is moved; the short date follows each reader.
    const known = BUILTIN_NUMBER_FORMATS.get(pattern) ?? this.#numberFormatIds.get(pattern) ?? shortDateNumFmtId(pattern, this.#shortDate)
    if (known !== undefined) return known
    const id = this.#nextNumFmtId++
    this.#numFmts.intern(`<numFmt${attributeText('numFmtId', id)}${attributeText('formatCode', pattern)}/>`)
    this.#numberFormatIds.set(pattern, id)
    return id
  }

  /** The index of a whole `dxf` element, the format that a conditional rule applies. */
  internDxf(element: string): number {
    return this.#dxfs.intern(element)
  }

  /** Undefined where a rule names none, or one that is missing. */
  dxfAt(index: number | undefined): string | undefined {
    return index === undefined ? undefined : this.#dxfs.entries[index]
  }

  serialize(): string {
    return applySplices(
      this.#xml,
      this.#lists().flatMap(list => list.splice(this.#root)),
    )
  }

  #buildFormat(base: string, delta: WorkbookStyleEdit): string {
    const tag = base.slice(0, base.indexOf('>') + 1)
    const baseId = (name: string): number => indexAttr(tag, name) ?? 0
    const font = hasFontDelta(delta)
      ? this.#fonts.intern(buildFont(this.#fonts.entries[baseId('fontId')] ?? '<font/>', delta))
      : baseId('fontId')
    const fill =
      delta.fillColor === undefined ? baseId('fillId') : delta.fillColor === null ? 0 : this.#fills.intern(buildSolidFill(delta.fillColor))
    const border = hasBorderDelta(delta)
      ? this.#borders.intern(buildBorder(this.#borders.entries[baseId('borderId')] ?? '<border/>', delta))
      : baseId('borderId')
    const numFmt = delta.numberFormat === undefined ? baseId('numFmtId') : this.internNumberFormat(delta.numberFormat)
    const alignment = buildAlignment(base, delta)
    const protection = buildProtection(base, delta)
    const xfId = indexAttr(tag, 'xfId')
    const attributes = [
      attributeText('numFmtId', numFmt) + attributeText('fontId', font) + attributeText('fillId', fill) + attributeText('borderId', border),
      xfId === undefined ? '' : attributeText('xfId', xfId),
      numFmt === 0 ? '' : ' applyNumberFormat="1"',
      font === 0 ? '' : ' applyFont="1"',
      fill === 0 ? '' : ' applyFill="1"',
      border === 0 ? '' : ' applyBorder="1"',
      alignment && ' applyAlignment="1"',
      protection && ' applyProtection="1"',
    ].join('')
    return alignment + protection === '' ? `<xf${attributes}/>` : `<xf${attributes}>${alignment}${protection}</xf>`
  }

  #lists(): EntryList[] {
    return [this.#numFmts, this.#fonts, this.#fills, this.#borders, this.#cellXfs, this.#dxfs]
  }
}

/** One section of the stylesheet. Entries are the same when their texts are. */
class EntryList {
  readonly entries: string[]
  readonly #name: string
  readonly #section: MarkupElement | undefined
  readonly #firstOf = new Map<string, number>()
  readonly #storedCount: number
  readonly #xml: string

  constructor(xml: string, root: MarkupRoot, section: string, entry: string) {
    this.#xml = xml
    this.#name = section
    this.#section = root.children.find(child => child.name === section)
    const found = this.#section ? new ElementFinder(xml).children(this.#section.contentFrom, this.#section.contentTo) : []
    this.entries = Array.from(found)
      .filter(child => child.name === entry)
      .map(child => xml.slice(child.from, child.to))
    this.#storedCount = this.entries.length
    this.entries.forEach((text, index) => {
      if (!this.#firstOf.has(text)) this.#firstOf.set(text, index)
    })
  }

  get count(): number {
    return this.entries.length
  }

  get hasGrown(): boolean {
    return this.entries.length > this.#storedCount
  }

  intern(element: string): number {
    const known = this.#firstOf.get(element)
    if (known !== undefined) return known
    this.#firstOf.set(element, this.entries.length)
    return this.entries.push(element) - 1
  }

  splice(root: MarkupRoot): Splice[] {
    if (!this.hasGrown) return []
    const section = this.#section
    const added = this.entries.slice(this.#storedCount).join('')
    const tag = `<${this.#name}${attributeText('count', this.entries.length)}>`
    if (!section || section.contentTo === section.to) {
      return [putChild(this.#xml, root, STYLESHEET_ORDER, this.#name, `${tag}${added}</${this.#name}>`)]
    }
    // Other attributes of the old tag count the fonts that a program knew; they would be wrong now.
    return [{ from: section.from, to: section.contentFrom, insert: tag }, appendContent(this.#xml, section, added)]
  }
}
