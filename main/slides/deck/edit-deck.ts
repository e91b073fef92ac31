// A page's operations on their way to the deck: what only the program knows is added, and texts are fitted afterwards.

import { userInfo } from 'node:os'
import type { TextMetrics } from '../../fonts/text-metrics'
import { OP_DOCS, isOpName, isSlideBundle, keepsChart, opUsage, runTxn, type OpRecord, type TxnResult } from '../../pptx/edit'
import type { OpenedDeck } from '../../pptx/model'
import {
  BUILTIN_LAYOUT_PREFIX,
  TABLE_STYLE_PRESETS,
  ensureBuiltinLayout,
  isChartEditable,
  matchesElementRef,
  offerLayoutOfType,
  slideDurableId,
  sourceLayoutType,
  type TableStylePreset,
} from '../../pptx/writer'
import type { EditOp, EditRequest, EditResult } from '../../hosts/slides/channels'
import type { Touched } from './deck-history'
import type { Deck } from './deck'
import { layoutPrompts } from '../texts'
import { fitTexts } from './fit-texts'
import { ifBearable } from './too-large'

/** The operations of these groups change nothing but the slide that they name. */
const OF_ONE_SLIDE: readonly string[] = ['text', 'element', 'insert', 'table']
/** These change nothing that a slide shows. */
const UNSEEN = /^(?:setNotes|(?:add|delete)Comment|setTransition|setAdvanceTime|setAnimations|(?:add|rename|remove)Section|setSections)$/

export function editDeck(deck: Deck, { step, ...request }: EditRequest, metrics: TextMetrics): EditResult {
  const { opened } = deck
  let result: TxnResult = { applied: false }
  deck.change(() => {
    result = runTxn(opened, { ...request, ops: request.ops.map(op => completed(opened, op)), now: new Date() })
    if (!result.applied) return undefined
    ifBearable(metrics, counted => fitTexts(opened, result.records ?? [], counted))
    return touchedBy(result.records ?? [])
  }, step)
  return resultOf(result)
}

/**
 * Comments bear the name of the user's account, tables get the looks of this program by their names, and a layout that every
 * presentation can have is made when it is first used, also by a slide from elsewhere.
 */
function completed({ archive, deck }: OpenedDeck, op: EditOp): EditOp {
  if (op?.op === 'addComment') return { ...op, author: accountName() }
  if (op?.op === 'setTableStyle' && Object.hasOwn(TABLE_STYLE_PRESETS, String(op.styleName))) {
    return { ...op, ...tableStyle(TABLE_STYLE_PRESETS[op.styleName as keyof typeof TABLE_STYLE_PRESETS]) }
  }
  if (op?.op === 'pasteSlide' && op.mode !== 'source' && isSlideBundle(op.bundle) && op.bundle.deckId !== archive.id) {
    offerLayoutOfType(archive, deck.size, sourceLayoutType(op.bundle), layoutPrompts())
  }
  const { layoutPath } = op ?? {}
  if (typeof layoutPath !== 'string' || !layoutPath.startsWith(BUILTIN_LAYOUT_PREFIX)) return op
  const path = ensureBuiltinLayout(archive, deck.size, layoutPath.slice(BUILTIN_LAYOUT_PREFIX.length), layoutPrompts())
  return { ...op, layoutPath: path ?? layoutPath }
}

function tableStyle({ tblPrXml, styleId, styleDefXml, border }: TableStylePreset): object {
  const lines = border && { borderPreset: 'all', borderColor: border.color, borderWidthEmu: border.widthEmu }
  return { edit: { tblPrXml, clearDirectFormatting: true, ...lines }, ...(styleId && { stylePart: { styleId, styleDefXml } }) }
}

function accountName(): string {
  try {
    return userInfo().username || 'User'
  } catch {
    return 'User'
  }
}

function touchedBy(records: readonly OpRecord[]): Touched {
  const seen = records.filter(({ op }) => !UNSEEN.test(op.op))
  const isOfOneSlide = ({ op, slideId }: OpRecord): boolean =>
    slideId !== undefined && isOpName(op.op) && OF_ONE_SLIDE.includes(OP_DOCS[op.op].group)
  return seen.every(isOfOneSlide) ? new Set(seen.map(({ slideId }) => slideId!)) : 'all'
}

/** Each tells how its operation is used: of a hundred thousand that would be a hundred megabytes. */
const MOST_FAILURES = 100

/** The operations themselves, which may hold whole films, are known to who sent them. */
function resultOf({ applied, records, failures, plan }: TxnResult): EditResult {
  for (const { cause } of failures?.slice(0, MOST_FAILURES) ?? []) if (cause) console.error('[slides] an operation failed:', cause)
  return {
    applied,
    ...(records && {
      records: records.map(({ created, after }) => ({ ...(created && { created }), ...(after !== undefined && { after }) })),
    }),
    ...(failures && { failures: failures.slice(0, MOST_FAILURES).map(({ index, error }) => ({ index, error })) }),
    ...(plan && { plan }),
  }
}

export function listOperations(): string[] {
  return Object.entries(OP_DOCS).flatMap(([name, { aiCallable }]) => (aiCallable === false ? [] : (opUsage(name) ?? [])))
}

/** Some edits of charts of other programs write them anew, with what is known here of their look. */
export function losesChartDetails(opened: OpenedDeck, ops: readonly EditOp[]): boolean {
  const { deck } = opened
  return ops.some(op => {
    if (op?.op !== 'setChart') return false
    const slide = deck.slides.find((candidate, index) => op.target?.slide === index || op.target?.slide === slideDurableId(candidate))
    const chart = slide?.elements.find(element => matchesElementRef(element, String(op.target?.el)))
    if (!slide || chart?.type !== 'chart' || isChartEditable(chart)) return false
    return !keepsChart(opened, slide, chart.id, op)
  })
}
