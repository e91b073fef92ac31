// Formulas as earlier versions have saved them, of which other programs make an error: with columns as people write them within a table,
// "[@Amount]", and with marks that two functions do not have. A save writes them as files have them.

import { ElementFinder, firstTag, rawAttr, readAttr, tagEnd } from '../../../office-graphics/markup'
import { PackageEditor, relationshipKind, type PackageEntrySource, type PackagePlan } from '../../../office-graphics/package'
import { applySplices, decodeXmlEntities, escapeXmlText, type Splice } from '../../../office-graphics/xml'
import type { CellArea } from '../../contract'
import { formulaPartOf, overlaps, parseA1Area, withTableNames } from '../../package'

interface Table {
  name: string
  area: CellArea
}

const WRONG_MARK = /_xlfn\.(?=(?:NETWORKDAYS|WORKDAY)\.INTL\()/g
/** What such formulas have, and hardly any others. */
const SIGNS = /\[@|\(\[|_xlfn\.(?:NETWORKDAYS|WORKDAY)\.INTL\(/

export async function planOlderFormulas(source: PackageEntrySource): Promise<PackagePlan> {
  const editor = new PackageEditor(source, 'workbook')
  for (const path of editor.paths()) {
    if (formulaPartOf(path) !== 'worksheet' || !editor.canPatch(path)) continue
    const xml = await editor.readText(path)
    if (SIGNS.test(xml)) editor.write(path, mended(xml, await tablesOn(editor, path)))
  }
  return editor.toPlan()
}

async function tablesOn(editor: PackageEditor, worksheet: string): Promise<Table[]> {
  const tables: Table[] = []
  for (const { type, target, external } of await editor.relationshipsOf(worksheet)) {
    const path = editor.partAt(worksheet, target)
    if (external || relationshipKind(type) !== 'table' || !editor.has(path)) continue
    const tag = firstTag(await editor.readText(path), 'table') ?? ''
    const [name, area] = [readAttr(tag, 'displayName') ?? readAttr(tag, 'name'), parseA1Area(readAttr(tag, 'ref') ?? '')]
    if (name !== undefined && area) tables.push({ name, area })
  }
  return tables
}

function mended(xml: string, tables: readonly Table[]): string {
  const splices: Splice[] = []
  for (const { contentFrom: from, contentTo: to } of new ElementFinder(xml).all('f')) {
    const written = xml.slice(from, to)
    if (!SIGNS.test(written)) continue
    const cell = xml.lastIndexOf('<c ', from)
    const place = parseA1Area(rawAttr(xml.slice(cell, tagEnd(xml, cell)), 'r') ?? '')
    const table = place && tables.find(({ area }) => overlaps(area, place))
    const text = decodeXmlEntities(written)
    const named = withTableNames(text.replaceAll(WRONG_MARK, ''), table?.name)
    if (named !== text) splices.push({ from, to, insert: escapeXmlText(named) })
  }
  return applySplices(xml, splices)
}
