// Pictures placed inside cells: a cell names metadata, which name a value, which names a relationship to the picture.

import type { WorksheetMetadata } from '../../../main/xlsx/contract'
import { rawAttr } from '../../../main/office-graphics/markup'
import { allText, child, children, descendants, indexOf, type Relationship, type WorkbookPackage } from '../package'
import { readArea, type Worksheet } from '../sheet'

/** Paths of pictures by the number of a cell's value metadata. */
export type CellImageSources = ReadonlyMap<string, string>

/**
 * For each sheet. Reading stops there, so a sheet full of pictures doesn't make its record huge.
 */
const MAX_CELL_IMAGES = 500
const LOCAL_IMAGE = '_localImage'

/**
 * Follows the numbers from end to end. A cell with `vm` 1 means the first block of
 * `valueMetadata`; its `v` of 0 the first future block; the `i` of 0 there the first rich value;
 * and the number in that value's first `v` a relationship id, which leads to the path.
 */
export async function readCellImageSources(
  pack: WorkbookPackage,
  workbookRelationships: readonly Relationship[],
): Promise<CellImageSources> {
  const partOf = (kind: string) => pack.optionalElement(workbookRelationships.find(relationship => relationship.kind === kind)?.target)
  const metadata = await partOf('sheetMetadata')
  const values = await partOf('rdRichValue')
  const links = workbookRelationships.find(({ kind }) => kind === 'richValueRel')?.target
  // Every link of the chain is needed. An empty map lets `readCellImages` return before it looks
  // at any cell.
  if (!metadata || !values || links === undefined) return new Map()

  const structures = children(await partOf('rdRichValueStructure'), 's').map(({ attributes }) => attributes['t'])
  const pictures = await pack.relationships(links)
  const ids = children(await pack.optionalElement(links), 'rel').map(({ attributes }) => attributes[':id'])
  // Values that are no local pictures stay as undefined. Filtering them out would shift the
  // positions by which the blocks refer to this list.
  const images = children(values, 'rv').map(value => {
    if (structures[indexOf(value.attributes['s']) ?? -1] !== LOCAL_IMAGE) return undefined
    const id = ids[indexOf(allText(child(value, 'v'))) ?? -1]
    return pictures.find(picture => picture.id === id && !picture.external)?.target
  })
  const future = children(metadata, 'futureMetadata').find(({ attributes }) => attributes['name'] === 'XLRICHVALUE')
  const blocks = children(future, 'bk').map(block => images[indexOf(descendants(block, 'rvb')[0]?.attributes['i']) ?? -1])
  // Cells count metadata from 1, the lists here from 0.
  return new Map(
    children(child(metadata, 'valueMetadata'), 'bk').flatMap((block, at) => {
      const path = blocks[indexOf(child(block, 'rc')?.attributes['v']) ?? -1]
      return path === undefined ? [] : [[String(at + 1), path] as const]
    }),
  )
}

export function readCellImages(
  { xml, finder }: Worksheet,
  sheetId: string,
  sources: CellImageSources,
): { images: WorksheetMetadata['cellImages']; paths: Map<string, string> } {
  const images: WorksheetMetadata['cellImages'] = []
  const paths = new Map<string, string>()
  if (sources.size === 0) return { images, paths }
  for (const cell of finder.all('c')) {
    // Only the opening tag is searched, so nothing in the content of the cell can pass for an
    // attribute.
    const tag = xml.slice(cell.from, cell.contentFrom)
    const path = sources.get(rawAttr(tag, 'vm') ?? '')
    const place = path === undefined ? undefined : readArea(rawAttr(tag, 'r'))
    if (!place || path === undefined) continue
    // The caller files the path under this id, and `readMedia` later finds the picture by it.
    const id = `${sheetId}!${place.startRow},${place.startColumn}`
    paths.set(id, path)
    images.push({ id, row: place.startRow, column: place.startColumn })
    if (images.length === MAX_CELL_IMAGES) break
  }
  return { images, paths }
}
