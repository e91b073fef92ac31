// Pictures that stand at one place of all pages, such as the logo of a letterhead, belong to the header: text flows on over the pages, and
// would take them along.

import { parseDocx, readSections, saveDocx, type FinalBlock, type StoryKey } from '../../docx'
import type { IrImageBlock, IrPage, PageRender } from '../layout'
import type { PageGeometry } from './page-geometry'
import { bgRenderToSave, floatImageToSave } from './pictures'

const SAME_PLACE_PT = 2
/** A high header moves the margins of its pages. */
const ONTO_PAPER = 'page'
/** A share of the pages. */
const LEAST_SHARE = 0.85

export interface RunningPictures {
  pictures: IrImageBlock[]
  /** The ones that the first page does not have. */
  later: IrImageBlock[]
  /** Where the text of the other pages begins, below these. */
  laterTextTopPt?: number
  ground?: PageRender
}

/** Takes them out of their pages. Only where the first page has a header of its own can it lack one. */
export function takeRunningPictures(pages: readonly IrPage[], hasOwnFirst = false): RunningPictures {
  const [first] = pages
  const flowing = pages.filter(page => !page.scanned && !page.degraded)
  if (!first || flowing.length < 2 || flowing[0] !== first) return { pictures: [], later: [] }
  const isRunning = (count: number, of: readonly IrPage[] = flowing): boolean => count >= 2 && count >= LEAST_SHARE * of.length
  const runningFrom = (page: IrPage, of: readonly IrPage[]): IrImageBlock[] =>
    picturesOf(page).filter(picture => isRunning(of.filter(other => picturesOf(other).some(isLike(picture))).length, of))
  const onAll = runningFrom(first, flowing)
  const others = hasOwnFirst ? flowing.slice(1) : []
  const later = (others[0] ? runningFrom(others[0], others) : []).filter(picture => !onAll.some(isLike(picture)))
  const pictures = [...onAll, ...later]
  const isLeft = (block: { kind: string }): boolean => block.kind !== 'image' || !pictures.some(isLike(block as IrImageBlock))
  for (const page of pictures.length > 0 ? flowing : []) {
    page.blocks = page.blocks.filter(isLeft)
    page.bgPanels = page.bgPanels?.filter(isLeft)
    page.decorImages = page.decorImages?.filter(isLeft)
    for (const { columns } of page.sections ?? []) for (const column of columns) column.blocks = column.blocks.filter(isLeft)
  }
  const tops = others.flatMap(page => (page.blocks.length > 0 ? page.heightPt - Math.max(...page.blocks.map(({ box }) => box.y1)) : []))
  const found = { pictures, later, ...(later.length > 0 && tops.length > 0 && { laterTextTopPt: Math.min(...tops) }) }
  const ground = first.bgRender
  if (!ground || !isRunning(flowing.filter(({ bgRender }) => bgRender && isSameData(bgRender, ground)).length)) return found
  for (const page of flowing) if (page.bgRender && isSameData(page.bgRender, ground)) delete page.bgRender
  return { ...found, ground }
}

function picturesOf({ blocks, bgPanels = [], decorImages = [] }: IrPage): IrImageBlock[] {
  return [...bgPanels, ...decorImages, ...blocks.filter(block => block.kind === 'image')]
}

function isLike(picture: IrImageBlock): (other: IrImageBlock) => boolean {
  const sides = ['x0', 'y0', 'x1', 'y1'] as const
  return other => sides.every(side => Math.abs(other.box[side] - picture.box[side]) <= SAME_PLACE_PT) && isSameData(other, picture)
}

function isSameData(a: Pick<PageRender, 'data'>, b: Pick<PageRender, 'data'>): boolean {
  return a.data.length === b.data.length && a.data.every((byte, at) => byte === b.data[at])
}

/** Into each header of the document, which has one for every kind of page. */
export async function withRunningPictures(
  bytes: Uint8Array,
  { pictures, later, ground }: RunningPictures,
  page: IrPage,
  geo: PageGeometry,
): Promise<Uint8Array> {
  const document = await parseDocx(bytes)
  const drawnOf = (shown: readonly IrImageBlock[]): FinalBlock[] => [
    ...(ground ? [bgRenderToSave(ground, page, geo)] : []),
    ...shown.toSorted((a, b) => (a.z ?? 0) - (b.z ?? 0)).map((picture, rank) => floatImageToSave(picture, page, ONTO_PAPER, rank + 1)),
  ]
  const headers = new Map(readSections(document).flatMap(section => Object.entries(section.headers).map(([type, id]) => [id, type])))
  const stories: Partial<Record<StoryKey, FinalBlock[]>> = {}
  for (const [id, type] of headers) {
    const key: StoryKey = `header:${id}`
    const drawn = drawnOf(type === 'first' ? pictures.filter(picture => !later.includes(picture)) : pictures)
    const own = (document.stories.get(key) ?? []).map(({ docxIndex }): FinalBlock => ({ kind: 'original', docxIndex }))
    stories[key] = [...drawn, ...own]
  }
  const blocks = document.blocks.filter(block => !block.hidden).map(({ docxIndex }): FinalBlock => ({ kind: 'original', docxIndex }))
  return saveDocx(document, blocks, { stories })
}
