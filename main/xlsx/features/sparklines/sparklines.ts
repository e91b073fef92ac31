// New sparklines. They are younger than the file format, so they stand in an extension of the worksheet.

import { appendChildren, editChild, element, elementsOf, findElements, rawAttr, setAttrs } from '../../../office-graphics/markup'
import { applySplices, escapeXmlText } from '../../../office-graphics/xml'
import type { WorkbookSparklineAdd } from '../../contract'
import { editWorksheetChild, toArgb, RefusedError } from '../../package'

const SPARKLINE_EXT_URI = '{05C60535-1F16-4fd2-B633-F4F36F0B64E0}'
const X14_NS = 'http://schemas.microsoft.com/office/spreadsheetml/2009/9/main'
const XM_NS = 'http://schemas.microsoft.com/office/excel/2006/main'
const GROUPS = 'x14:sparklineGroups'
const DEFAULT_COLOR = '#376092'
const NEGATIVE_COLOR = '#D00000'

type Group = Omit<WorkbookSparklineAdd, 'sheetId'>

class SparklineAddError extends RefusedError {}

export function applySparklineAdditions(worksheetXml: string, groups: readonly Group[]): string {
  if (groups.length === 0) return worksheetXml
  return editWorksheetChild(worksheetXml, 'extLst', (extensions = '<extLst/>') => {
    refuseTakenCells(extensions, groups)
    const added = groups.map(buildGroupXml).join('')
    const old = findElements(extensions, 'ext').find(({ from, contentFrom }) => {
      return rawAttr(extensions.slice(from, contentFrom), 'uri')?.toUpperCase() === SPARKLINE_EXT_URI.toUpperCase()
    })
    if (!old) return appendChildren(extensions, insertGroups(element('ext', { uri: SPARKLINE_EXT_URI }), added))
    const insert = insertGroups(extensions.slice(old.from, old.to), added)
    return applySplices(extensions, [{ from: old.from, to: old.to, insert }])
  })
}

/** With the groups that have no others. */
export function removeSparklines(worksheetXml: string, cells: readonly string[]): string {
  const gone = new Set(cells)
  const has = (xml: string, name: string): boolean => findElements(xml, name).length > 0
  return editWorksheetChild(worksheetXml, 'extLst', (extensions = '') => {
    const left = editAll(extensions, 'x14:sparkline', one =>
      elementsOf(one, 'xm:sqref').some(sqref => gone.has(textOf(sqref))) ? '' : one,
    )
    const groups = editAll(left, 'x14:sparklineGroup', group => (has(group, 'x14:sparkline') ? group : ''))
    const others = editAll(groups, 'ext', ext => (has(ext, GROUPS) && !has(ext, 'x14:sparklineGroup') ? '' : ext))
    return has(others, 'ext') ? others : undefined
  })
}

function editAll(xml: string, name: string, edit: (element: string) => string): string {
  const splices = findElements(xml, name).map(({ from, to }) => ({ from, to, insert: edit(xml.slice(from, to)) }))
  return applySplices(xml, splices)
}

function textOf(element: string): string {
  return element.replace(/<[^>]*>/g, '').trim()
}

/** A cell shows one sparkline. */
function refuseTakenCells(extensions: string, groups: readonly Group[]): void {
  const stored = elementsOf(extensions, 'x14:sparkline').flatMap(sparkline => elementsOf(sparkline, 'xm:sqref'))
  const taken = new Set(stored.map(textOf))
  for (const { cell } of groups.flatMap(({ cells }) => cells)) {
    if (taken.has(cell)) throw new SparklineAddError(`${cell} already has a sparkline.`)
    taken.add(cell)
  }
}

function buildGroupXml({ type, color = DEFAULT_COLOR, cells }: Group): string {
  if (!/^#[0-9a-f]{6}$/i.test(color)) throw new SparklineAddError(`"${color}" is not a #RRGGBB color.`)
  const sparklines = cells.map(
    ({ cell, sourceRef }) => `<x14:sparkline><xm:f>${escapeXmlText(sourceRef)}</xm:f><xm:sqref>${cell}</xm:sqref></x14:sparkline>`,
  )
  const colors = element('x14:colorSeries', { rgb: toArgb(color) }) + element('x14:colorNegative', { rgb: toArgb(NEGATIVE_COLOR) })
  return element(
    'x14:sparklineGroup',
    { displayEmptyCellsAs: 'gap', type: type === 'line' ? undefined : type },
    colors + element('x14:sparklines', {}, sparklines.join('')),
  )
}

/** Declares the prefixes once more: an empty list of another program may do without them. */
function insertGroups(extension: string, groups: string): string {
  return editChild(setAttrs(extension, { 'xmlns:x14': X14_NS }), [GROUPS], GROUPS, (all = `<${GROUPS}/>`) =>
    appendChildren(setAttrs(all, { 'xmlns:xm': XM_NS }), groups),
  )
}
