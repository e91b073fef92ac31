// Edit scripts: checked as a whole, then applied all or nothing, or op by op.

import { errorText } from '../../../common'
import type { OpenedDeck, Slide } from '../model'
import { cloneSlide, overwriteSlide } from '../reader'
import { ensureCreationId, materializeSlide, patchSlideXml, slideDurableId } from '../writer'
import { lookup } from './ops/operations'
import { opUsage } from './script/catalogue'
import type { EditOp, OpContext, OpResult, OpTarget } from './script/edit-op'
import { isFields } from './script/fields'
import { GuidedError } from './script/refusals'
import { restoreSnapshot, takeSnapshot } from './snapshot'
import { slideIndexOf } from './script/targets'

export interface TxnRequest {
  ops: readonly EditOp[]
  /** Masters and layouts that are shown: ops change these very records. */
  parts?: Iterable<readonly [path: string, part: Slide]>
  /** All ops or none, unless each is to be tried by itself. */
  isolation?: 'atomic' | 'per_op'
  /** Checks the script and changes nothing. */
  dryRun?: boolean
  /** The date of new comments. */
  now: Date
}

export interface TxnResult {
  /** Whether anything was changed. */
  applied: boolean
  records?: OpRecord[]
  failures?: TxnFailure[]
  /** A line for each op that a dry run found in order. */
  plan?: string[]
  dryRun?: true
}

export interface OpRecord extends OpResult {
  op: EditOp
  /** The slide that the op was sent to, by its lasting name. */
  slideId?: string
}

export interface TxnFailure {
  index: number
  op: EditOp
  error: string
  /** An error that nobody foresaw, for the log. */
  cause?: unknown
}

const ATOMIC_NOTE = ' Nothing was applied (atomic) — fix this op and resend the whole transaction.'

/** Whatever is wrong with an op is told in the result. */
export function runTxn(opened: OpenedDeck, { ops, parts = [], isolation = 'atomic', dryRun, now }: TxnRequest): TxnResult {
  if (!Array.isArray(ops) || ops.length === 0) {
    return { applied: false, failures: [{ index: 0, op: { op: '(none)' }, error: 'ops must be a non-empty array.' }] }
  }
  const ctx: OpContext = { opened, parts: new Map(parts), touchedParts: new Set(), now }
  const refused = new Map<number, TxnFailure>()
  ops.forEach((op, index) => {
    const failure = failureOf(index, op, () => void prepare(op, ctx))
    if (failure) refused.set(index, failure)
  })
  const failures = [...refused.values()]
  // To look at a master is no reason to write it.
  ctx.touchedParts.clear()
  if (dryRun) {
    const plan = ops.flatMap((op, index) => (refused.has(index) ? [] : planLine(index, op)))
    return { applied: false, dryRun: true, plan, ...(failures.length > 0 && { failures }) }
  }
  if (isolation === 'atomic') {
    return failures.length > 0
      ? { applied: false, failures: failures.map(failure => ({ ...failure, error: failure.error + ATOMIC_NOTE })) }
      : applyAll(ops, ctx)
  }
  return applyEach(ops, ctx, refused)
}

function applyAll(ops: readonly EditOp[], ctx: OpContext): TxnResult {
  const snapshot = takeSnapshot(ctx.opened)
  const parts = Array.from(ctx.parts.values(), part => [part, cloneSlide(part)] as const)
  const records: OpRecord[] = []
  const last = ops.length - 1
  let failure: TxnFailure | undefined
  for (let index = 0; index <= last && !failure; index++) {
    const op = ops[index]!
    failure = failureOf(index, op, () => records.push(applyStamped(op, ctx)), ATOMIC_NOTE)
  }
  failure ??= failureOf(last, ops[last]!, () => flushTouchedParts(ctx), ATOMIC_NOTE)
  if (!failure) return { applied: true, records }
  restoreSnapshot(ctx.opened, snapshot)
  // Whoever shows a master holds on to its record.
  for (const [part, copy] of parts) overwriteSlide(part, copy)
  return { applied: false, failures: [failure] }
}

/** An op that fails half-way leaves what it has done. */
function applyEach(ops: readonly EditOp[], ctx: OpContext, refused: ReadonlyMap<number, TxnFailure>): TxnResult {
  const records: OpRecord[] = []
  const failures = ops.flatMap((op, index) => refused.get(index) ?? failureOf(index, op, () => records.push(applyStamped(op, ctx))) ?? [])
  const last = ops.length - 1
  const unflushed = records.length > 0 ? failureOf(last, ops[last]!, () => flushTouchedParts(ctx)) : undefined
  if (unflushed) failures.push(unflushed)
  return { applied: records.length > 0, records, ...(failures.length > 0 && { failures }) }
}

function prepare(op: unknown, ctx: OpContext): () => OpResult {
  if (!isFields(op) || typeof op.op !== 'string') throw new GuidedError('each op must be an object with an "op" name field.')
  return lookup(op.op)(op as EditOp, ctx)
}

/** The ops before count: an index names whatever slide stands there by now. */
function applyStamped(op: EditOp, ctx: OpContext): OpRecord {
  const slideId = addressedSlide(op, ctx.opened)
  delete ctx.named
  const apply = prepare(op, ctx)
  if (ctx.named) ensureIdentity(ctx.named)
  const result = apply()
  // The next op may read a layout from the package.
  writeTouchedParts(ctx)
  return { op, ...result, ...(slideId !== undefined && { slideId }) }
}

/** By its lasting name, since the op may move or remove it. */
function addressedSlide({ target }: EditOp, { deck }: OpenedDeck): string | undefined {
  const slide = isFields(target) && !target.part ? deck.slides[slideIndexOf(deck.slides, target.slide)] : undefined
  return slide && slideDurableId(slide)
}

/** An element that is edited keeps its name for good, which takes a creation id. */
function ensureIdentity({ slide, el }: NonNullable<OpContext['named']>): void {
  const { originalXml } = el.anchor
  ensureCreationId(el)
  if (el.anchor.originalXml !== originalXml) slide.structureDirty = true
}

function writeTouchedParts({ opened: { archive }, parts, touchedParts }: OpContext): void {
  for (const path of touchedParts) archive.writeText(path, patchSlideXml(parts.get(path)!))
}

/** Slides show what they inherit from masters and layouts. */
function flushTouchedParts(ctx: OpContext): void {
  if (ctx.touchedParts.size === 0) return
  writeTouchedParts(ctx)
  ctx.opened.deck.slides.forEach((_, index) => materializeSlide(ctx.opened, index))
}

function planLine(index: number, { op, target }: EditOp): string {
  const name = `[${index}] ${op}`
  if (!isFields(target)) return name
  const { part, slide, el } = target as Record<keyof OpTarget, string>
  return `${name} s${part || slide}${el ? `/${el}` : ''}`
}

/** `note` belongs to the message; how the op is used comes last. */
function failureOf(index: number, op: EditOp, step: () => void, note = ''): TxnFailure | undefined {
  try {
    step()
    return undefined
  } catch (error) {
    const usage = isFields(op) && typeof op.op === 'string' ? opUsage(op.op) : undefined
    const text = errorText(error) + note + (usage === undefined ? '' : `\n${usage}`)
    return { index, op, error: text, ...(!(error instanceof GuidedError) && { cause: error }) }
  }
}
