// Passes over what is drawn behind the text.

import type { IrImageBlock, ShapeFill } from '../records'
import { normalizeShapes } from '../shapes'
import { extractBackgroundPanels, extractFullBleedTiles, extractPageBackground, extractTextBackdrops, isNearWhite } from '../backgrounds'
import { extractEmptyFrames, findOverlappingFrames, isFrame, solvePageGrids } from '../ruled-tables'
import type { PageWork } from './page-work'
import { floatBehind, framePicture, imageBlock, solidPanelImage } from './pictures'

/**
 * The same object goes into work.shapes and page.shapes, so a later pass that puts a new list in
 * work.shapes.strokes changes what the page holds as well. The other passes here read the shapes,
 * so this one comes first.
 */
export function readShapes(work: PageWork): void {
  const { paths, cellData = false } = work.extracted
  work.shapes = normalizeShapes(paths, { roundedRectEdges: cellData })
  work.page.shapes = work.shapes
}

/** On slides, where frames keep their places. */
export function keepOverlappingFrames({ extracted, page, shapes }: PageWork): void {
  if (!extracted.isSlide) return
  page.rules = findOverlappingFrames(shapes.strokes, extracted.heightPt)
  // Strokes are matched by identity: the very objects that became rules leave the list, so that no
  // later pass reads them a second time.
  const taken = new Set(page.rules)
  shapes.strokes = shapes.strokes.filter(stroke => !taken.has(stroke))
}

/** The colour of the page, and large areas of colour on it. */
export function coloursBehindText({ page, shapes, extracted }: PageWork): void {
  const { widthPt, heightPt, chars } = extracted
  const color = extractPageBackground(shapes.fills, widthPt, heightPt)
  // A ground near white leaves bgColor unset, and findBackdrops then does not count it as colour.
  if (color && !isNearWhite(color)) page.bgColor = color
  const tiles = extractFullBleedTiles(shapes, chars.length, widthPt, heightPt)
  const panels = extractBackgroundPanels(
    shapes.fills,
    chars.map(char => char.box),
    widthPt,
    heightPt,
  )
  // Panels win and tiles only stand in for them; the two are never mixed. With neither, bgPanels
  // stays undefined, which matters because findBackdrops tests for undefined and not for an empty
  // list.
  const behind = panels.length > 0 ? panels : tiles
  if (behind.length > 0) page.bgPanels = behind.map(pictureOf)
}

export function picturesBehindText({ page, extracted }: PageWork): void {
  if (extracted.bgRender) page.bgRender = extracted.bgRender
  if (extracted.outlines) page.outlines = extracted.outlines
  if (extracted.decorImages) page.decorImages = extracted.decorImages.map(image => floatBehind(imageBlock(image)))
}

/**
 * Two lists come from one solution: gridBoxes holds all grids, tableBoxes leaves out those that
 * are mere frames. findBackdrops needs the second and findEmptyFrames the first, so both must come
 * later.
 */
export function findGrids(work: PageWork): void {
  const { heightPt, widthPt } = work.extracted
  const grids = solvePageGrids(work.shapes)
  work.gridBoxes = grids.map(grid => grid.box)
  work.tableBoxes = grids.filter(grid => !isFrame(grid, heightPt, widthPt)).map(grid => grid.box)
}

/** Coloured boxes under a few words. */
export function findBackdrops(work: PageWork): void {
  const { page, shapes, chars, tableBoxes, extracted } = work
  // Settled before the loop adds panels of its own, so a backdrop found here does not make the
  // page a coloured one.
  const isOnColor = page.bgRender !== undefined || page.bgColor !== undefined || page.bgPanels !== undefined
  const { widthPt, heightPt } = extracted
  for (const fill of extractTextBackdrops(shapes.fills, chars, tableBoxes, widthPt, heightPt, shapes.curvedFills, isOnColor)) {
    const picture = pictureOf(fill)
    // The panel on the page and the card candidate are one object, so the cardId that findCards
    // sets later shows on the panel too. A copy here would break that link.
    addBehind(work, picture)
    const rounded = shapes.curvedFills?.includes(fill) ?? false
    // A fill with an alpha is still drawn, but is never offered as a card.
    if (fill.alpha === undefined) work.cardCandidates.push({ picture, color: fill.color, rounded })
  }
}

export function findEmptyFrames(work: PageWork): void {
  for (const frame of extractEmptyFrames(work.shapes.strokes, work.chars, work.gridBoxes)) addBehind(work, framePicture(frame))
}

function pictureOf({ box, color, alpha, z }: ShapeFill): IrImageBlock {
  return solidPanelImage(box, color, alpha, z)
}

function addBehind({ page }: PageWork, picture: IrImageBlock): void {
  page.bgPanels = [...(page.bgPanels ?? []), picture]
}
