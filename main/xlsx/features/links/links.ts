// The links of cells. One to a place in the workbook stands in the worksheet, any other in its relationships.

import { element, elementsOf, rawAttr, readRoot, setAttrs, startTagOf } from '../../../office-graphics/markup'
import {
  addRelationships,
  maxRelationshipId,
  newRelationshipsPart,
  relationshipIdOf,
  removeRelationships,
} from '../../../office-graphics/package'
import type { CellArea, WorkbookHyperlinkEdit } from '../../contract'
import { editWorksheetChild, parseA1Area, partsOutside, toA1Address, toSqref } from '../../package'

/** `relsXml` is null where the sheet has no relationships, and in the answer where none are needed. */
export function applyHyperlinkEdits(
  worksheetXml: string,
  relsXml: string | null,
  edits: readonly Omit<WorkbookHyperlinkEdit, 'sheetId'>[],
): { worksheetXml: string; relsXml: string | null } {
  // The last edit of a cell counts.
  const targets = new Map(edits.map(({ row, column, target }) => [toA1Address(row, column), target]))
  const merged = mergedAreas(worksheetXml)
  const edited = [...targets.keys()].map(address => merged.get(address) ?? parseA1Area(address)!)
  let rels = relsXml
  const changed = editWorksheetChild(worksheetXml, 'hyperlinks', (links = '') => {
    const old = elementsOf(links, 'hyperlink')
    const kept = old.flatMap(link => withoutCells(link, targets, edited))
    rels = rels && withoutUnused(rels, old, kept)
    const outside: { id: string; kind: string; target: string; isExternal: true }[] = []
    let number = maxRelationshipId(rels ?? '')
    const added = Array.from(targets, ([ref, target]) => {
      if (target === null) return ''
      if (target.startsWith('#')) return element('hyperlink', { ref, location: target.slice(1) })
      const id = `rId${++number}`
      outside.push({ id, kind: 'hyperlink', target, isExternal: true })
      return element('hyperlink', { ref, 'r:id': id })
    })
    if (outside.length > 0) rels = addRelationships(rels ?? newRelationshipsPart([]), outside)
    const all = [...kept, ...added].join('')
    return all === '' ? undefined : element('hyperlinks', {}, all)
  })
  return { worksheetXml: changed, relsXml: rels }
}

/** By their first cells, which stand for the whole. */
function mergedAreas(worksheetXml: string): Map<string, CellArea> {
  const merges = readRoot(worksheetXml)?.children.find(({ name }) => name === 'mergeCells')
  const elements = merges ? elementsOf(worksheetXml.slice(merges.from, merges.to), 'mergeCell') : []
  const areas = elements.flatMap(merge => parseA1Area(rawAttr(merge, 'ref') ?? '') ?? [])
  return new Map(areas.map(area => [toA1Address(area.startRow, area.startColumn), area]))
}

/** Links may cover ranges. The cells that were not edited keep theirs. */
function withoutCells(link: string, targets: ReadonlyMap<string, unknown>, edited: readonly CellArea[]): string[] {
  const ref = rawAttr(startTagOf(link), 'ref') ?? ''
  const area = parseA1Area(ref)
  if (targets.has(ref)) return []
  if (!area || !ref.includes(':')) return [link]
  const left = edited.reduce<CellArea[]>((areas, cells) => areas.flatMap(part => partsOutside(part, cells)), [area])
  return left.map(part => setAttrs(link, { ref: toSqref([part]) }))
}

/** Other links may lead to the same address by one relationship. */
function withoutUnused(relsXml: string, old: readonly string[], kept: readonly string[]): string {
  const idOf = (link: string): string | undefined => relationshipIdOf(startTagOf(link))
  const used = new Set(kept.map(idOf))
  const gone = new Set(old.map(idOf).filter(id => !used.has(id)))
  return gone.size === 0 ? relsXml : removeRelationships(relsXml, ({ id }) => id !== undefined && gone.has(id))
}
