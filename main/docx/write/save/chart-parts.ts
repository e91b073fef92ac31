// The parts of charts that are new or changed, and the workbooks in them, by which other programs edit their data.

import { CHART_CONTENT_TYPE, CHART_WORKBOOK_REL_TYPE, withStoredUserShapes } from '../../../charts/parts'
import { addChartParts, followChart } from '../../../charts/workbook'
import { editFirst, firstTagAttr, rawAttr, setAttrs, startTags } from '../../../office-graphics/markup'
import { newRelationshipsPart, relativeTarget, relsPathFor, resolveRelTarget } from '../../../office-graphics/package'
import { DocxSaveError } from './errors'
import type { PackageEdit } from './package-edit'

/** What the part of a chart says from now on. With `isCopy` another block shows the same part. */
export interface ChangedChart {
  xml: string
  isCopy?: boolean
}

const WORKBOOK_CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
/** Looks that programs offer for the chart. They belong to one part each, and nothing in it names them. */
const OFFERED_LOOKS = /\/relationships\/chart(?:Color)?Style$/

/** Answers the id of the document's relationship to it. */
export function addChart(edit: PackageEdit, xml: string): string {
  const freePath = (before: string, after: string): string => {
    const pathOf = (number: number): string => `${before}${number}${after}`
    return pathOf(edit.freeNumber(number => [pathOf(number), relsPathFor(pathOf(number))]))
  }
  return edit.relate('chart', addChartParts(xml, { folder: 'word', freePath, put: (...part) => edit.put(...part) }))
}

/** Answers the block, which names another part when others go on showing the old one. `owner` is the part that holds it. */
export async function changeChart(
  edit: PackageEdit,
  owner: string,
  blockXml: string,
  { xml: changed, isCopy }: ChangedChart,
): Promise<string> {
  const relId = firstTagAttr(blockXml, 'c:chart', 'r:id')
  const own = (await edit.relationshipsOf(owner)).find(({ id, external }) => id === relId && !external)
  if (!own) throw new DocxSaveError('chart', `the block shows no chart that is in the document: ${relId}`)
  const path = resolveRelTarget(owner, own.target)
  const stored = (await edit.text(path)) ?? ''
  const xml = withStoredUserShapes(changed, stored)
  const shown = startTags((await edit.text(owner)) ?? '', 'c:chart').filter(tag => rawAttr(tag, 'r:id') === relId)
  const relationships = await edit.relationshipsOf(path)
  const data = relationships.find(({ type, external }) => type === CHART_WORKBOOK_REL_TYPE && !external)
  const oldWorkbookPath = data && resolveRelTarget(path, data.target)
  const oldWorkbook = oldWorkbookPath === undefined ? undefined : await edit.bytes(oldWorkbookPath)
  const workbook = oldWorkbook && (await followChart(oldWorkbook, xml, stored))
  if (!isCopy && shown.length < 2) {
    edit.put(path, xml)
    if (workbook !== oldWorkbook) edit.put(oldWorkbookPath!, workbook!)
    return blockXml
  }
  const { chartPath, relsPath, workbookPath } = freePaths(edit)
  const kept = relationships.filter(({ type }) => !OFFERED_LOOKS.test(type))
  const targetOf = (one: (typeof kept)[number]): string =>
    one.external ? one.target : relativeTarget(chartPath, one === data && workbook ? workbookPath : resolveRelTarget(path, one.target))
  edit.put(chartPath, xml, CHART_CONTENT_TYPE)
  if (workbook) edit.put(workbookPath, workbook, WORKBOOK_CONTENT_TYPE)
  if (kept.length > 0) {
    const copies = kept.map(one => ({ id: one.id, kind: one.type, target: targetOf(one), isExternal: one.external }))
    edit.put(relsPath, newRelationshipsPart(copies))
  }
  const newId = await edit.relateFrom(owner, 'chart', chartPath)
  return editFirst(blockXml, 'c:chart', tag => setAttrs(tag, { 'r:id': newId }))
}

function freePaths(edit: PackageEdit): { chartPath: string; relsPath: string; workbookPath: string } {
  const pathsOf = (number: number): [chart: string, rels: string, workbook: string] => {
    const chart = `word/charts/chart${number}.xml`
    return [chart, relsPathFor(chart), `word/embeddings/workbook${number}.xlsx`]
  }
  const [chartPath, relsPath, workbookPath] = pathsOf(edit.freeNumber(pathsOf))
  return { chartPath, relsPath, workbookPath }
}
