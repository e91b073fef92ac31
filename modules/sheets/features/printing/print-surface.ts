// The printed pages of a sheet, drawn by the code that draws the screen.

import { fontStack } from '../../../../common'
import type { CellArea } from '../../../../main/xlsx/contract'
import { columnToLetters } from '../../../../main/xlsx/package'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { Layout, type Pane } from '../../grid/layout'
import { paintCells } from '../../grid/paint-cells'
import type { Palette } from '../../grid/palette'
import type { Scene } from '../../grid/scene'
import type { SheetLines } from '../../grid/sheet-lines'
import type { TextMeasure } from '../../grid/text-measure'
import type { Sheet } from '../../model/workbook'
import { Asked } from '../asked'
import { ConditionalLooks } from '../conditional-formats/looks'
import { DrawingPainter } from '../drawings/painter'
import { boxOfAnchor } from '../drawings/place'
import { headerLines, type HeaderPiece, type PageWords } from '../page-setup/header-text'
import { pageNow, paperOf, type PageNow } from '../page-setup/page-now'
import { sparklineLooks } from '../sparklines/looks'
import { pivotLooks, tableLooks } from '../tables/looks'
import { paginate, type SheetPages } from './paginate'
import { PrintedLinks } from './printed-links'
import { SvgContext } from './svg-context'

const PX_PER_INCH = 96
const PX_PER_POINT = 96 / 72
/**
 * In pixels at a zoom of 1. Wherever space is kept or headings are drawn, both are multiplied by
 * the zoom of the sheet.
 */
const HEADING = { width: 40, height: 20 }
/** Paper is white, whatever the page looks like. */
const PAPER: Palette = {
  isDark: false,
  surface: '#ffffff',
  heading: '#f0f0f0',
  text: '#000000',
  muted: '#444444',
  gridline: '#b0b0b0',
  accent: '#000000',
  selected: '#ffffff',
  tint: 'transparent',
  references: ['#000000'],
  danger: '#b3261e',
}
/** How long drawings may wait for data that does not come. */
const PATIENCE_MS = 20_000
/**
 * Waiting is done by polling, as four different sources have to be done before a page is complete.
 */
const LOOK_AGAIN_MS = 5
const PAGES_AHEAD = 3
/** Cells are read in blocks that are at least as large. */
const BLOCK = 32

/**
 * The markup has no svg element around it. Whoever puts it in a document adds one with a viewBox
 * of this width and height.
 */
interface PrintedPage {
  /** In pixels of paper. */
  width: number
  height: number
  svg: string
}

interface PrintSurfaceOptions {
  editor: SheetsEditor
  sheet: Sheet
  lines: SheetLines
  measure: TextMeasure
  /**
   * The number of the page and the count of pages are added for each page when its header is
   * written.
   */
  words: Omit<PageWords, 'page' | 'pages'>
  /** Where the user has chosen none. */
  area: CellArea
  /** Whoever gets the document follows them. The program's own page must not. */
  hasLinks?: boolean
}

/**
 * Page setup and page breaks are worked out once, in the constructor, so a changed setup needs a
 * new surface. Cells, looks and drawings are read anew at each painting. Data that is not there
 * yet is asked for by painting, and draw paints again until nothing new has come.
 */
export class PrintSurface {
  readonly page: PageNow
  readonly width: number
  readonly height: number
  readonly #options: PrintSurfaceOptions
  readonly #pages: SheetPages
  readonly #asked: Asked
  readonly #conditions: ConditionalLooks
  readonly #painter: DrawingPainter
  readonly #links: PrintedLinks | undefined
  /** Counts what has come since something was drawn without it. */
  #arrivals = 0

  constructor(options: PrintSurfaceOptions) {
    const { editor, sheet, lines, area } = options
    this.#options = options
    const page = pageNow(editor.book, sheet)
    this.page = page
    const paper = paperOf(page.paperSize)
    // Paper sizes are in inches and upright. Paper of 8.5 by 11 inches laid on its side becomes
    // 1056 by 816 pixels.
    const [width, height] = page.isLandscape ? [paper.height, paper.width] : [paper.width, paper.height]
    this.width = width * PX_PER_INCH
    this.height = height * PX_PER_INCH
    const { left, right, top, bottom } = page.margins
    // With a fit the zoom is only known after paginate. It is never above 1 then, so keeping room
    // for headings at full size is always enough.
    const zoom = page.fit ? 1 : page.scale / 100
    const heading = page.hasHeadings ? HEADING : { width: 0, height: 0 }
    // Room is in pixels of paper, and paginate divides it by the zoom. Headings shrink with the
    // sheet, so at a scale of 50 the row numbers take 20 pixels of the width instead of 40.
    const room = {
      width: (width - left - right) * PX_PER_INCH - heading.width * zoom,
      height: (height - top - bottom) * PX_PER_INCH - heading.height * zoom,
    }
    this.#pages = paginate(page.areas ?? [area], lines.rows, lines.columns, page, room)
    // Shared by the looks and the drawings: whichever gets its data raises the one counter that
    // draw compares.
    const arrived = (): void => {
      this.#arrivals++
    }
    this.#asked = new Asked(editor, arrived)
    this.#conditions = new ConditionalLooks(editor, this.#asked)
    this.#painter = new DrawingPainter(editor, arrived)
    this.#links = options.hasLinks ? new PrintedLinks(editor, sheet, this.#asked) : undefined
  }

  /**
   * Can be 0 when no row or column in the area has a size. Indexes given to draw must stay below
   * it.
   */
  get count(): number {
    return this.#pages.pages.length
  }

  /** With everything that it shows, however long that takes to come. */
  async draw(index: number): Promise<PrintedPage> {
    const { editor, sheet } = this.#options
    // Formulas on this page are calculated first, so that the first painting already finds their
    // results where it can.
    await editor.calculation.settle([{ sheetId: sheet.id, area: this.#pages.pages[index]! }])
    // One limit for all rounds of painting together, not for each.
    const end = Date.now() + PATIENCE_MS
    for (;;) {
      // Taken before painting. Anything that arrives later raises the sum, which shows that the
      // markup may lack it.
      const arrivals = this.#arrivals + editor.snapshot.arrivals
      const svg = this.#paint(index)
      // Painting has noted what it missed, so the requests can only go out after it. The cells of
      // the next pages are noted before the file is asked, and so go along with those of this
      // page.
      this.#asked.request()
      this.#readAhead(index + 1)
      editor.file.cells.request()
      while (this.#isWaiting && Date.now() < end) await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN_MS))
      // The same sum means that nothing came after this markup was painted, so it is complete.
      // Once the time is up, the page is returned as it was last painted, without what is still
      // missing.
      if (this.#arrivals + editor.snapshot.arrivals === arrivals || Date.now() >= end)
        return { width: this.width, height: this.height, svg }
    }
  }

  /** The cells of the next pages come while this one is waited for. */
  #readAhead(from: number): void {
    const { editor, sheet } = this.#options
    // Near the last page the slice is shorter or empty.
    for (const { startRow, endRow, startColumn, endColumn } of this.#pages.pages.slice(from, from + PAGES_AHEAD)) {
      for (let row = startRow; row <= endRow; row += BLOCK) {
        // The value is dropped, as the call is only there to have the cell's block read. A page of
        // 50 rows and 10 columns takes two calls, at its first row and 32 rows further on.
        for (let column = startColumn; column <= endColumn; column += BLOCK) editor.book.cell(sheet, { row, column })
      }
    }
  }

  get #isWaiting(): boolean {
    const { editor } = this.#options
    return editor.file.cells.isReading || editor.snapshot.isCalculating || this.#asked.isWaiting || this.#painter.isWaiting
  }

  /**
   * Moves the origin to the corner between the margins and paints up to four blocks: repeated rows
   * and columns, if there are some, and the page's own cells. It does not wait for anything, so
   * what has not come yet is left out.
   */
  #paint(index: number): string {
    const svg = new SvgContext()
    const { margins, hasHeadings } = this.page
    const { zoom, pages } = this.#pages
    svg.save()
    svg.translate(margins.left * PX_PER_INCH, margins.top * PX_PER_INCH)
    const { rows, columns } = this.#options.lines
    // Titles are put in front only if the page begins behind them. With row 0 as title, a page
    // from row 48 gets two spans, while the page that starts at row 0 gets one and does not show
    // it twice.
    const spans = (titles: [number, number] | undefined, from: number, to: number): [number, number][] =>
      titles && from > titles[1] ? [titles, [from, to]] : [[from, to]]
    const { startRow, endRow, startColumn, endColumn } = pages[index]!
    const isMirrored = this.#options.editor.book.fileSheet(this.#options.sheet)?.record.rightToLeft ?? false
    const roomWidth = this.width - (margins.left + margins.right) * PX_PER_INCH
    // Headings are drawn outside of the blocks, so the first block starts this far in.
    const [left, top] = hasHeadings ? [HEADING.width * zoom, HEADING.height * zoom] : [0, 0]
    let y = top
    for (const [firstRow, lastRow] of spans(this.page.titleRows, startRow, endRow)) {
      // The edges are rounded, not the size, so that neighbouring blocks meet without a gap. Two
      // rows of 21 pixels at a zoom of 0.5 have edges at 0, 11 and 21, and their heights add up to
      // 21. Rounded one by one they would take 22.
      const height = Math.round(rows.startOf(lastRow + 1) * zoom) - Math.round(rows.startOf(firstRow) * zoom)
      let x = left
      for (const [firstColumn, lastColumn] of spans(this.page.titleColumns, startColumn, endColumn)) {
        const width = Math.round(columns.startOf(lastColumn + 1) * zoom) - Math.round(columns.startOf(firstColumn) * zoom)
        svg.save()
        // In a sheet that runs from right to left, x counts from the right margin. With a room of
        // 600, a block 100 wide at x 40 begins at 460.
        svg.translate(isMirrored ? roomWidth - x - width : x, y)
        this.#paintBlock(
          svg,
          { startRow: firstRow, endRow: lastRow, startColumn: firstColumn, endColumn: lastColumn },
          // Repeated rows and columns stand between the others and the headings.
          { width, height, isMirrored, hasHeadings, isFirstDown: y === top, isFirstAcross: x === left },
        )
        svg.restore()
        x += width
      }
      y += height
    }
    svg.restore()
    // Headers and footers are placed from the edges of the paper, so the shift by the margins has
    // to be undone before.
    this.#paintHeaders(svg, index)
    return svg.markup()
  }

  /**
   * Expects the origin at the block's upper left corner. Cells come first, then gridlines at the
   * edge, links and headings, and drawings last, on top of the cells.
   */
  #paintBlock(svg: SvgContext, cells: CellArea, { width, height, isMirrored, hasHeadings, isFirstDown, isFirstAcross }: Block): void {
    const { editor, sheet, lines, measure } = this.#options
    const { book, format } = editor
    const { zoom } = this.#pages
    // The layout of the screen, used as a window just as large as the block and scrolled to its
    // first cell. Scrolling rounds the same way as the block sizes do. Groups, frozen panes and
    // headings are off, as they would take space within the window.
    const layout = new Layout({
      ...lines,
      rowGroups: [],
      columnGroups: [],
      frozenRows: 0,
      frozenColumns: 0,
      width,
      height,
      scrollX: Math.round(lines.columns.startOf(cells.startColumn) * zoom),
      scrollY: Math.round(lines.rows.startOf(cells.startRow) * zoom),
      zoom,
      hasHeadings: false,
      isMirrored,
    })
    const scene: Scene = {
      context: svg.context,
      layout,
      book,
      sheet,
      palette: PAPER,
      measure,
      format,
      hasGridlines: this.page.hasGridlines,
      looks: [tableLooks(book, sheet), pivotLooks(book, sheet), this.#conditions.looks(sheet), sparklineLooks(editor, sheet, this.#asked)],
    }
    // The borders before the first cells lie outside of them.
    const [left, top] = [isFirstAcross ? 1 : 0, isFirstDown ? 1 : 0]
    // Only blocks at the edge get the extra pixel. Elsewhere it would lie on the block before.
    const pane: Pane = { cells, clip: { x: -left, y: -top, width: width + left, height: height + top } }
    paintCells(scene, pane)
    if (scene.hasGridlines) {
      // Cells have their lines behind and below them.
      svg.fillStyle = PAPER.gridline
      // A mirrored sheet has its first column on the right, so the outer line stands there.
      svg.fillRect(isMirrored ? width : -1, -1, 1, height + 1)
      svg.fillRect(-1, -1, width + 1, 1)
    }
    this.#links?.paint(svg, layout, cells)
    const headings = { hasLetters: hasHeadings && isFirstDown, hasNumbers: hasHeadings && isFirstAcross }
    // Headings lie at negative positions or, when mirrored, beyond the width, so they must be
    // drawn before the clip below is set.
    paintHeadings(scene, cells, headings, { width: HEADING.width * zoom, height: HEADING.height * zoom })
    svg.save()
    svg.beginPath()
    svg.rect(0, 0, width, height)
    // A drawing that spans several pages is painted whole on each and cut here, so every page
    // shows its own part.
    svg.clip()
    for (const drawing of book.feature(sheet, 'drawings')) {
      const box = boxOfAnchor(drawing.anchor, layout)
      if (reachesInto(box.x, box.width, width) && reachesInto(box.y, box.height, height)) this.#painter.paint(scene, drawing, box)
    }
    svg.restore()
  }

  #paintHeaders(svg: SvgContext, index: number): void {
    const { header, footer, margins } = this.page
    const words = { ...this.#options.words, page: index + 1, pages: this.count }
    const [left, right] = [margins.left * PX_PER_INCH, this.width - margins.right * PX_PER_INCH]
    // These places do not depend on the direction of the sheet: left stays left in a mirrored one
    // too.
    const places = { left: [left, 'start'], center: [(left + right) / 2, 'center'], right: [right, 'end'] } as const
    for (const [section, [x, align]] of Object.entries(places) as [keyof typeof places, (typeof places)[keyof typeof places]][]) {
      const top = headerLines(header[section] ?? '', words)
      writeLines(svg, top, x, align, margins.header * PX_PER_INCH)
      const bottom = headerLines(footer[section] ?? '', words)
      // A footer is placed by its lower end, so its height has to be known first. More lines make
      // it grow upwards.
      const height = bottom.reduce((sum, line) => sum + heightOf(line), 0)
      writeLines(svg, bottom, x, align, this.height - margins.footer * PX_PER_INCH - height)
    }
  }
}

/** What begins right behind repeated rows would leave the edge of its frame on them. */
function reachesInto(start: number, size: number, room: number): boolean {
  // Asks for one pixel of overlap, or the whole size if that is smaller. In a room of 20, a start
  // of 19.5 leaves 0.5 and fails, while a line of no height at 5 needs 0 and passes.
  return Math.min(start + size, room) - Math.max(start, 0) >= Math.min(size, 1)
}

function writeLines(svg: SvgContext, lines: readonly HeaderPiece[][], x: number, align: 'start' | 'center' | 'end', top: number): void {
  let y = top
  for (const line of lines) {
    // Each piece is measured in its own font before any is drawn, because the start of a centred
    // or right-aligned line depends on the width of all of them.
    const pieces = line.map(({ text, size, isBold, isItalic, family = 'Calibri' }) => {
      const font = `${isItalic ? 'italic ' : ''}${isBold ? '700 ' : ''}${size * PX_PER_POINT}px ${fontStack([family])!}`
      svg.font = font
      return { text, font, width: svg.measureText(text).width }
    })
    const width = pieces.reduce((sum, piece) => sum + piece.width, 0)
    let at = align === 'start' ? x : align === 'end' ? x - width : x - width / 2
    svg.textAlign = 'start'
    svg.textBaseline = 'alphabetic'
    svg.fillStyle = PAPER.text
    for (const piece of pieces) {
      svg.font = piece.font
      // The baseline depends on the line and not on the piece, so large and small texts stand on
      // the same one.
      svg.fillText(piece.text, at, y + heightOf(line) * 0.8)
      at += piece.width
    }
    y += heightOf(line)
  }
}

function heightOf(line: readonly HeaderPiece[]): number {
  // The largest piece counts, but at least 10 points, so an empty line still takes about 16.3
  // pixels.
  return Math.max(10, ...line.map(({ size }) => size)) * PX_PER_POINT * 1.22
}

/** Cells that stand together on a page. Repeated rows and columns come first. */
interface Block {
  /**
   * Both sizes are in pixels of paper, zoomed and rounded already.
   */
  width: number
  height: number
  isMirrored: boolean
  hasHeadings: boolean
  isFirstDown: boolean
  isFirstAcross: boolean
}

interface Headings {
  /** The letters of the columns stand above the cells. */
  hasLetters: boolean
  /** The numbers of the rows stand beside the cells. */
  hasNumbers: boolean
}

function paintHeadings(
  { context, layout, palette }: Scene,
  cells: CellArea,
  { hasLetters, hasNumbers }: Headings,
  { width, height }: { width: number; height: number },
): void {
  // The width of the block, beyond which the row numbers of a mirrored sheet stand.
  const { isMirrored, width: room } = layout.options
  const cell = (text: string, x: number, y: number, boxWidth: number, boxHeight: number): void => {
    // Columns and rows without any size get no heading.
    if (boxWidth <= 0 || boxHeight <= 0) return
    context.fillStyle = palette.heading
    context.fillRect(x, y, boxWidth, boxHeight)
    context.strokeStyle = palette.gridline
    context.lineWidth = 1
    // Half a pixel of shift puts a line of width 1 onto whole pixels.
    context.strokeRect(x + 0.5, y + 0.5, boxWidth, boxHeight)
    context.fillStyle = palette.muted
    // At a zoom of 1 the height is 20, which gives 12 pixels. At 0.5 it gives 6, and larger zooms
    // stay at 12.
    context.font = `${Math.min(12, height * 0.6)}px sans-serif`
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    context.fillText(text, x + boxWidth / 2, y + boxHeight / 2)
    // The context is used again for the drawings, so the alignment is set back.
    context.textAlign = 'start'
    context.textBaseline = 'alphabetic'
  }
  for (let column = cells.startColumn; hasLetters && column <= cells.endColumn; column++) {
    const box = layout.columnBox(column)
    // Above the block, in the strip that was left free by starting the first block lower.
    cell(columnToLetters(column), box.x, -height, box.width, height)
  }
  for (let row = cells.startRow; hasNumbers && row <= cells.endRow; row++) {
    const box = layout.rowBox(row)
    cell(String(row + 1), isMirrored ? room : -width, box.y, width, box.height)
  }
}
