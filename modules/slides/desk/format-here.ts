// What is selected, as toolbar and panel show it.

import type { RenderNode, RenderSlide, RenderTableCell } from '../../../main/slides/render/channels'
import type { TextLayout, TextRun } from '../../../main/slides/render/text/channels'
import type { Observed } from '../../editor'
import { selectedCells, type RangeDesk } from '../text/cell-range'
import type { DeckView } from '../deck/deck-view'
import { layoutsIn, type FoundNode } from '../deck/nodes'
import { common } from './common'
import { inOrder, lookOf, runAt, selectedPart, type TextLook } from '../text/edited-text'
import { layoutOf, type OpenText } from '../text/text-editing'

/**
 * `align` speaks for the first paragraph alone. `bullet` is missing without text, and in an open
 * text also where the selected paragraphs differ.
 */
export interface FormatHere {
  view: DeckView
  selection: readonly FoundNode[]
  isWriting: boolean
  hasText: boolean
  look: TextLook
  align: string | undefined
  bullet: 'none' | 'char' | 'number' | undefined
}

const PT_PER_PX = 0.75
/** The size of letters about which the deck says nothing. */
const DEFAULT_PT = 18

/**
 * Reads only when asked, and keeps the last value, so that the same object comes back until view,
 * open text or cells are others.
 */
export function formatHere(desk: RangeDesk): Observed<FormatHere> {
  const { editor, text, canvas } = desk
  let last: { view: DeckView; open: OpenText | undefined; cells: unknown; value: FormatHere } | undefined
  return {
    get snapshot() {
      const view = editor.snapshot
      const open = text.text
      const { cells } = canvas.snapshot
      // Compared by identity. Before the first read `last` is missing, so the view already differs
      // and the other two are not looked at.
      if (last?.view !== view || last.open !== open || last.cells !== cells) last = { view, open, cells, value: readFormat(desk, open) }
      return last.value
    },
    subscribe(listener) {
      const ends = [editor.store.subscribe(listener), text.store.subscribe(listener), canvas.subscribe(listener)]
      return () => ends.forEach(end => end())
    },
  }
}

function readFormat(desk: RangeDesk, open: OpenText | undefined): FormatHere {
  const { shown, selection, snapshot: view } = desk.editor
  const base = { view, selection, isWriting: open !== undefined }
  if (open) {
    // The selection may have been drawn backwards; the run where the ordered range starts gives
    // the look.
    const [{ para, offset }, to] = inOrder(open.range)
    const paragraph = open.paragraphs[para]
    const run = paragraph?.runs[runAt(paragraph, offset)]
    return {
      ...base,
      hasText: true,
      look: { fontSize: DEFAULT_PT, ...(run && onlyOfAll(lookOf(run), selectedRuns(open))), ...open.look },
      align: paragraph?.align ?? 'left',
      bullet: common(open.paragraphs.slice(para, to.para + 1).map(({ bullet }) => bullet?.type ?? 'none')),
    }
  }
  const cells = selectedCells(desk)?.cells
  const layout = cells?.[0]?.text ?? selection.map(({ node }) => firstText(node)).find(text => text !== undefined)
  const line = layout?.lines[0]
  // Bullets are painted as runs of the line too: they tell of the list, and must not give the look
  // of the text.
  const run = line?.runs.find(({ isBullet }) => !isBullet)
  const marker = line?.runs.find(({ isBullet }) => isBullet)
  return {
    ...base,
    hasText: layout !== undefined,
    look: run && shown ? onlyOfAll(paintedLook(run, shown.slide), paintedRuns(cells, selection)) : {},
    align: line && (line.align ?? 'left'),
    bullet: line && (marker ? (marker.isNumber ? 'number' : 'char') : 'none'),
  }
}

const SWITCHES = ['bold', 'italic', 'underline', 'strike'] as const

type Switches = Partial<Record<(typeof SWITCHES)[number], unknown>>

/** Emphasis counts where all of the text has it: else the next press gives it to the rest. */
function onlyOfAll(look: TextLook, runs: Iterable<Switches>): TextLook {
  // What the first run lacks stays off, so only what it has is held against the others.
  const on = SWITCHES.filter(name => look[name])
  if (on.length === 0) return look
  // Gone through once for each switch, which a generator would not survive: it is used up after
  // the first.
  const all = [...runs]
  return { ...look, ...Object.fromEntries(on.map(name => [name, all.every(run => run[name])])) }
}

/**
 * A mere cursor leaves no runs, and `every` is true of none, so the emphasis at the cursor stays.
 */
function selectedRuns({ paragraphs, range }: OpenText): Switches[] {
  return selectedPart(paragraphs, range).flatMap(({ runs }) => runs.filter(({ text }) => text !== ''))
}

/**
 * Bullets and empty runs are left out: they would switch emphasis off though all visible letters
 * have it.
 */
function* paintedRuns(cells: readonly RenderTableCell[] | undefined, selection: readonly FoundNode[]): Iterable<Switches> {
  for (const { lines } of cells?.flatMap(({ text }) => text ?? []) ?? selection.flatMap(({ node }) => layoutsIn(node)))
    for (const { runs } of lines) yield* runs.filter(({ isBullet, text }) => !isBullet && text !== '')
}

/**
 * A table answers with its first cell only, a group with the first of its children, at any depth,
 * that has text.
 */
function firstText(node: RenderNode): TextLayout | undefined {
  if (node.type === 'table') return layoutOf(node, node.cells[0])
  if (node.type === 'text' || node.type === 'shape') return node.text
  return node.type === 'group' ? node.children.map(firstText).find(text => text !== undefined) : undefined
}

/**
 * Without a size from the source it is worked back from the drawing: 25 px at scale 2 are 12.5 px,
 * so 9.375 pt, shown as 9.4. A colour keeps `#` and six digits; any for opacity behind them are
 * cut.
 */
function paintedLook(run: TextRun, { scale }: RenderSlide): TextLook {
  const { bold, italic, underline, strike = false, srcFontFamily, fontFamily, fontSizePx, srcFontSizePt, color, baselinePct } = run
  return {
    bold,
    italic,
    underline,
    strike,
    fontFamily: srcFontFamily ?? fontFamily,
    fontSize: srcFontSizePt ?? Math.round((fontSizePx / scale) * PT_PER_PX * 10) / 10,
    color: color.slice(0, 7),
    baseline: baselinePct ?? 0,
  }
}
