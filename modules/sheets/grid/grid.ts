// The sheet on its canvas, and the scrolled box over it.

import { fontStack } from '../../../common'
import type { WidthUnit } from '../../../main/xlsx/package'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import { Layout } from './layout'
import type { Lines } from './lines'
import { paintCells } from './paint-cells'
import { paintFrozenEdges, paintHeadings } from './paint-headings'
import { paintFrames, paintSelection, type Frame } from './paint-overlays'
import { readPalette, type Palette } from './palette'
import type { CellLooks, Scene } from './scene'
import { sheetLines, type SheetLines } from './sheet-lines'
import { TextMeasure } from './text-measure'
import './grid.css'

/** What others draw on the sheet. */
export interface Layer {
  looks?: (sheet: Sheet) => readonly CellLooks[]
  frames?: () => readonly Frame[]
  /** After the cells of a pane, and before the selection. */
  paint?: (scene: Scene, pane: Layout['panes'][number]) => void
  /** The cells have moved on the screen. */
  placed?: (layout: Layout) => void
}

/** No element is higher than this. Beyond it, a step of the scroll bar stands for more than one pixel. */
const MAX_SCROLL_PX = 30_000_000
/** Empty rows and columns that can be reached by the scroll bar. */
const SPARE_ROWS = 40
const SPARE_COLUMNS = 8

export class Grid {
  readonly root: HTMLElement
  readonly measure = new TextMeasure()
  layout: Layout
  /** The sheet with the row or column that is being dragged to another size. */
  preview: Sheet | undefined
  readonly #editor: SheetsEditor
  readonly #canvas = document.createElement('canvas')
  readonly #scroller = document.createElement('div')
  readonly #room = document.createElement('div')
  readonly #context: CanvasRenderingContext2D
  readonly #layers: Layer[] = []
  readonly #endings: (() => void)[] = []
  readonly #lines = new Map<string, SheetLines & { sheet: Sheet; inFile: unknown; steps: unknown }>()
  readonly #scrolls = new Map<string, { x: number; y: number }>()
  #palette: Palette | undefined
  #widthUnit: WidthUnit | undefined
  #frameRequest = 0
  #sheetId = ''
  #wasMirrored = false
  #ratio = 1

  constructor(root: HTMLElement, editor: SheetsEditor) {
    this.root = root
    this.#editor = editor
    this.#scroller.className = 'grid-scroller'
    this.#canvas.className = 'grid-canvas'
    this.#canvas.setAttribute('aria-hidden', 'true')
    this.#scroller.append(this.#room)
    root.append(this.#canvas, this.#scroller)
    this.#context = this.#canvas.getContext('2d', { alpha: false })!
    this.layout = this.#newLayout()
    const resized = new ResizeObserver(() => this.invalidate())
    resized.observe(root)
    const scheme = matchMedia('(prefers-color-scheme: dark)')
    const recolour = (): void => {
      this.#palette = undefined
      this.invalidate()
    }
    const themed = new MutationObserver(recolour)
    themed.observe(document.documentElement, { attributes: true, attributeFilter: ['data-theme'] })
    scheme.addEventListener('change', recolour)
    const loaded = (): void => {
      this.measure.forget()
      this.invalidate()
    }
    document.fonts.addEventListener('loadingdone', loaded)
    this.#scroller.addEventListener('scroll', () => this.invalidate())
    this.#endings.push(
      editor.subscribe(() => this.invalidate()),
      () => resized.disconnect(),
      () => themed.disconnect(),
      () => scheme.removeEventListener('change', recolour),
      () => document.fonts.removeEventListener('loadingdone', loaded),
      () => cancelAnimationFrame(this.#frameRequest),
    )
    editor.reveal = place => this.reveal(place)
    this.invalidate()
  }

  /** Takes the presses and scrolls of the user. */
  get surface(): HTMLElement {
    return this.#scroller
  }

  get palette(): Palette {
    return (this.#palette ??= readPalette(this.root))
  }

  get widthUnit(): WidthUnit {
    return (this.#widthUnit ??= this.#measureDigits())
  }

  /** Answers what takes it away. */
  add(layer: Layer): () => void {
    this.#layers.push(layer)
    this.invalidate()
    return () => {
      this.#layers.splice(this.#layers.indexOf(layer), 1)
      this.invalidate()
    }
  }

  /** Draws anew before the next picture. */
  invalidate(): void {
    this.#frameRequest ||= requestAnimationFrame(() => {
      this.#frameRequest = 0
      this.#draw()
    })
  }

  /** Once it fills the room that the page leaves it by now. */
  async settled(): Promise<void> {
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
    this.layout = this.#newLayout()
  }

  linesOf(sheet: Sheet): SheetLines {
    const { book } = this.#editor
    const inFile = book.fileSheet(sheet)
    const { steps } = book.workbook
    const known = this.#lines.get(sheet.id)
    if (known && known.inFile === inFile && known.steps === steps && hasSameLines(known.sheet, sheet)) return known
    const lines = { sheet, inFile, steps, ...sheetLines(book, sheet, this.widthUnit) }
    this.#lines.set(sheet.id, lines)
    return lines
  }

  reveal({ row, column }: Place): void {
    // Where the room ends may have changed with the selection.
    this.layout = this.#newLayout()
    const { rows, columns, frozenRows, frozenColumns, width, height, zoom, scrollX, scrollY } = this.layout.options
    const [roomX, roomY] = [width - this.layout.frozenX, height - this.layout.frozenY]
    const moved = (lines: Lines, place: number, frozen: number, scroll: number, room: number): number => {
      if (place < frozen) return scroll
      const start = Math.round(lines.startOf(place) * zoom) - Math.round(lines.startOf(frozen) * zoom)
      const end = start + Math.round(lines.sizeOf(place) * zoom)
      return start < scroll || end - start > room ? start : Math.max(scroll, end - room)
    }
    this.scrollTo(moved(columns, column, frozenColumns, scrollX, roomX), moved(rows, row, frozenRows, scrollY, roomY))
  }

  /** In pixels at the present zoom. */
  scrollTo(x: number, y: number): void {
    const { options } = this.layout
    if (x === options.scrollX && y === options.scrollY) return
    this.#makeRoom(x, y)
    if (!options.isMirrored) this.#scroller.scrollLeft = x
    this.#scroller.scrollTop = y / this.#ratio
    this.invalidate()
  }

  scrollBy(x: number, y: number): void {
    const { scrollX, scrollY } = this.layout.options
    this.scrollTo(Math.max(0, scrollX + x), Math.max(0, scrollY + y))
  }

  close(): void {
    for (const end of this.#endings.splice(0)) end()
    this.#canvas.remove()
    this.#scroller.remove()
  }

  get #isMirrored(): boolean {
    const { sheet, book } = this.#editor
    return book.fileSheet(sheet)?.record.rightToLeft ?? false
  }

  #newLayout(): Layout {
    const { sheet, book, snapshot } = this.#editor
    const { zoom } = snapshot
    const { rows, columns, rowGroups, columnGroups } = this.linesOf(this.preview ?? sheet)
    const { frozenRows, frozenColumns, showHeadings } = book.feature(sheet, 'view')
    const isMirrored = this.#isMirrored
    const { clientWidth: width, clientHeight: height, scrollLeft, scrollTop, scrollWidth } = this.#scroller
    return new Layout({
      rows,
      columns,
      rowGroups,
      columnGroups,
      frozenRows,
      frozenColumns,
      width,
      height,
      scrollX: isMirrored ? scrollWidth - width - scrollLeft : scrollLeft,
      scrollY: Math.round(scrollTop * this.#ratio),
      zoom,
      hasHeadings: showHeadings,
      isMirrored,
    })
  }

  /** What the features of a sheet give to its cells. */
  looksOf(sheet: Sheet): CellLooks[] {
    return this.#layers.flatMap(({ looks }) => looks?.(sheet) ?? [])
  }

  #draw(): void {
    this.#changeSheet()
    this.layout = this.#newLayout()
    this.#makeRoom(this.layout.options.scrollX, this.layout.options.scrollY)
    const { width, height } = this.layout.options
    if (width === 0 || height === 0) return
    const { devicePixelRatio } = window
    const [pixelWidth, pixelHeight] = [Math.round(width * devicePixelRatio), Math.round(height * devicePixelRatio)]
    if (this.#canvas.width !== pixelWidth || this.#canvas.height !== pixelHeight) {
      this.#canvas.width = pixelWidth
      this.#canvas.height = pixelHeight
      this.#canvas.style.width = `${width}px`
      this.#canvas.style.height = `${height}px`
    }
    this.#context.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0)
    const { sheet, book, snapshot, format, file } = this.#editor
    const scene: Scene = {
      context: this.#context,
      layout: this.layout,
      book,
      sheet,
      palette: this.palette,
      measure: this.measure,
      format,
      looks: this.looksOf(sheet),
    }
    this.#context.fillStyle = scene.palette.heading
    this.#context.fillRect(0, 0, width, height)
    const frames = this.#layers.flatMap(layer => layer.frames?.() ?? [])
    for (const pane of this.layout.panes) {
      paintCells(scene, pane)
      for (const { paint } of this.#layers) paint?.(scene, pane)
    }
    paintHeadings(scene, snapshot.selection, getComputedStyle(this.root).fontFamily)
    paintFrozenEdges(scene)
    // Frames reach over the edges of their cells.
    for (const pane of this.layout.panes) {
      if (snapshot.drawing === undefined) paintSelection(scene, pane, snapshot.selection, frames.length === 0)
      paintFrames(scene, pane, frames)
    }
    for (const { placed } of this.#layers) placed?.(this.layout)
    file.cells.request()
    this.#editor.shown(this.layout.panes.map(({ cells }) => cells))
  }

  /** Each sheet keeps its place, also when the file tells only later that it begins at the right. */
  #changeSheet(): void {
    const { sheetId } = this.#editor.snapshot
    const isMirrored = this.#isMirrored
    if (sheetId === this.#sheetId && isMirrored === this.#wasMirrored) return
    this.#wasMirrored = isMirrored
    if (this.#sheetId) this.#scrolls.set(this.#sheetId, { x: this.layout.options.scrollX, y: this.layout.options.scrollY })
    this.#sheetId = sheetId
    this.layout = this.#newLayout()
    const { x, y } = this.#scrolls.get(sheetId) ?? { x: 0, y: 0 }
    this.scrollTo(x, y)
  }

  /** The scroll bars reach a little further than the cells that hold something, and further on when one has come there. */
  #makeRoom(x: number, y: number): void {
    const { sheet, book } = this.#editor
    const { rows, columns, frozenRows, frozenColumns, width, height, zoom, isMirrored } = this.layout.options
    const used = book.usedArea(sheet)
    const extent = (lines: Lines, last: number, frozen: number, scroll: number, viewport: number): number => {
      const ofCells = lines.startOf(Math.min(lines.count, last + 1)) * zoom
      const all = (lines.totalPx - lines.startOf(frozen)) * zoom + viewport / 3
      return Math.min(all, Math.max(ofCells, scroll + viewport * 1.25))
    }
    const scrolledWidth = extent(columns, used.endColumn + SPARE_COLUMNS, frozenColumns, x, width - this.layout.frozenX)
    const scrolledHeight = extent(rows, used.endRow + SPARE_ROWS, frozenRows, y, height - this.layout.frozenY)
    this.#ratio = Math.max(1, scrolledHeight / MAX_SCROLL_PX)
    this.#room.style.width = `${Math.round(this.layout.frozenX + scrolledWidth)}px`
    this.#room.style.height = `${Math.round(this.layout.frozenY + scrolledHeight / this.#ratio)}px`
    // Such a sheet begins where the room ends. A scroll bar that has just come makes it narrower.
    if (isMirrored) this.#scroller.scrollLeft = this.#scroller.scrollWidth - this.#scroller.clientWidth - x
  }

  #measureDigits(): WidthUnit {
    const { normalFontName, styles } = this.#editor.file.record
    const font = `${((styles[0]?.fontSize ?? 11) * 96) / 72}px ${fontStack([normalFontName ?? 'Calibri'])!}`
    const digits = Array.from({ length: 10 }, (_, digit) => this.measure.width(font, String(digit)))
    return { digitPx: Math.max(1, Math.round(Math.max(...digits))) }
  }
}

function hasSameLines(one: Sheet, other: Sheet): boolean {
  return (
    one.rows === other.rows &&
    one.columns === other.columns &&
    one.rowLooks === other.rowLooks &&
    one.columnLooks === other.columnLooks &&
    one.features.filter === other.features.filter &&
    one.features.tables === other.features.tables
  )
}
