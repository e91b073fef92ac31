// Checks that the fields of many ops share.

import { fromBase64 } from '../../../office-graphics/base64'
import type { GradientStop } from '../../../office-graphics/paints'
import type { Offset } from '../../model'
import type { EditOp } from './edit-op'
import { GuidedError, ensure, needs } from './refusals'

/**
 * Values are unknown on purpose: each has to pass a check before it can be used.
 */
export type Fields = Record<string, unknown>

/** What the format allows for coordinates. */
const MAX_EMU = 27_273_042_316_900

const DATA_URL_EXT = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/gif', 'gif'],
  ['image/bmp', 'bmp'],
  ['image/webp', 'webp'],
  ['image/tiff', 'tif'],
  ['video/mp4', 'mp4'],
  ['video/quicktime', 'mov'],
  ['video/webm', 'webm'],
  ['audio/mpeg', 'mp3'],
  ['audio/wav', 'wav'],
  ['audio/mp4', 'm4a'],
])

/** Refuses a value that the field cannot have. */
export type FieldCheck = (op: EditOp, value: unknown, field: string) => void

/** The fields of a record that are given, each checked, and no others. Null counts as not given. */
export function readFields<Named extends object>(
  op: EditOp,
  value: unknown,
  path: string,
  checks: { readonly [Name in keyof Named]?: FieldCheck },
): Partial<Named> {
  // Begun empty and filled by the names in `checks`, so fields that no check is listed for are
  // dropped.
  const fields: Fields = {}
  for (const [name, check] of Object.entries(checks as Record<string, FieldCheck>)) {
    const field = isFields(value) ? value[name] : undefined
    // False, 0 and an empty text are given values and go on to their check.
    if (field == null) continue
    check(op, field, path + name)
    // The value itself is stored, not a copy, so a nested record is still shared with the op.
    fields[name] = field
  }
  return fields as Partial<Named>
}

export function oneOf(...items: readonly string[]): FieldCheck {
  // The cast changes nothing at run time: `includes` compares strictly, so a number is simply not
  // found.
  return (op, value, field) => ensure(op, items.includes(value as string), `"${field}" must be ${items.join('/')}.`)
}

export function listOf(check: FieldCheck): FieldCheck {
  return (op, value, field) => {
    ensure(op, Array.isArray(value), `"${field}" must be an array.`)
    // The position goes into the message, as in "patch.colorScheme[2]". An empty list passes.
    value.forEach((item: unknown, index) => check(op, item, `${field}[${index}]`))
  }
}

/** Both ends count. */
export function between(least: number, most: number): FieldCheck {
  return (op, value, field) => {
    requireFinite(op, value, field)
    ensure(op, value >= least && value <= most, `"${field}" must be between ${least} and ${most}.`)
  }
}

export function isFields(value: unknown): value is Fields {
  // `typeof` says "object" for null and arrays too, hence the other two tests. Instances such as a
  // `Uint8Array` do pass.
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** A text that says something. */
export function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

export function requireHexColor(op: EditOp, value: unknown, field: string): asserts value is string {
  // The "#" is optional and nothing is normalised, so callers may get "FF0000" as well as
  // "#FF0000". The short form "#F00" is refused.
  const isColor = typeof value === 'string' && /^#?(?:[0-9a-f]{6}|[0-9a-f]{8})$/i.test(value)
  ensure(op, isColor, `"${field}" must be a hex color "#RRGGBB" (or "#RRGGBBAA"), got ${JSON.stringify(value)}.`)
}

export function requireFinite(op: EditOp, value: unknown, field: string): asserts value is number {
  ensure(op, Number.isFinite(value), `"${field}" must be a finite number.`)
}

export const requireNotNegative: FieldCheck = (op, value, field) => {
  requireFinite(op, value, field)
  ensure(op, value >= 0, `"${field}" must be >= 0.`)
}

export const requirePositive: FieldCheck = (op, value, field) => {
  requireFinite(op, value, field)
  ensure(op, value > 0, `"${field}" must be > 0.`)
}

export const requireIndex: FieldCheck = (op, value, field) => ensure(op, isIndex(value), `"${field}" must be a 0-based index.`)

export const requireBoolean: FieldCheck = (op, value, field) => ensure(op, typeof value === 'boolean', `"${field}" must be a boolean.`)

export const requireText: FieldCheck = (op, value, field) => ensure(op, typeof value === 'string', `"${field}" must be a text.`)

/** EMU. */
export const requireLength: FieldCheck = (op, value, field) => {
  // Comes first so that a text or NaN is told to be no number, not to be too long.
  requireFinite(op, value, field)
  ensure(op, isLength(value), `"${field}" is longer than a file can hold.`)
}

export function requireGradientStops(op: EditOp, stops: unknown): asserts stops is GradientStop[] {
  // The number of stops is checked, but not their order: positions 1 and then 0 pass.
  ensure(op, Array.isArray(stops) && stops.length >= 2, 'a gradient needs "stops": at least two {pos, color}.')
  for (const stop of stops as unknown[]) {
    const { pos, color } = isFields(stop) ? stop : {}
    requireFinite(op, pos, 'stops[].pos')
    ensure(op, pos >= 0 && pos <= 1, '"stops[].pos" must be a fraction 0..1.')
    requireHexColor(op, color, 'stops[].color')
  }
}

export function isIndex(value: unknown): value is number {
  // Has no upper end; whether a slide or row stands at the index is for the caller to check.
  return Number.isSafeInteger(value) && (value as number) >= 0
}

/** EMU that a file can hold. */
export function isLength(value: unknown): value is number {
  // NaN fails the comparison and infinity exceeds the limit, so neither needs a test of its own.
  // Negative values pass, as positions may need them.
  return typeof value === 'number' && Math.abs(value) <= MAX_EMU
}

/** A box in EMU. */
export function readRect(op: EditOp, field: string): Offset {
  const rect = op[field]
  const { x, y, cx, cy } = isFields(rect) ? rect : {}
  // The corner may be negative, the size may not; a size of zero is allowed.
  const isRect = isLength(x) && isLength(y) && isLength(cx) && isLength(cy) && cx >= 0 && cy >= 0
  needs(op, isRect, `"${field}": an EMU rect {x, y, cx, cy}.`)
  // A new object with these four fields, so others that came with the rect are left behind.
  return { x, y, cx, cy }
}

/** Puts decoded bytes, and the extension that a data URL tells, into a record that holds a file. */
export function takeBytes(op: EditOp, file: Fields, field: string): Uint8Array {
  const { bytes } = file
  // Must happen before `file.bytes` is overwritten, since the decoded bytes no longer tell a media
  // type. An extension that was given wins over the one in the data URL.
  if (!isText(file.ext)) {
    const ext = dataUrlExt(bytes)
    if (ext !== undefined) file.ext = ext
  }
  const decoded = coerceBytes(op, bytes, field)
  // Changes the record it was given. When `runTxn` checks an op and later prepares it again, a
  // record already treated holds a `Uint8Array`, which `coerceBytes` returns without decoding
  // anew.
  file.bytes = decoded
  return decoded
}

/** The extension of the file in a data URL. */
function dataUrlExt(value: unknown): string | undefined {
  // "data:image/png;base64,…" gives "image/png" and so "png". A type that the map lacks gives
  // undefined, and `takeBytes` then sets no extension.
  const type = typeof value === 'string' ? /^data:([^;,]*)[;,]/.exec(value)?.[1] : undefined
  return DATA_URL_EXT.get(type ?? '')
}

/** Bytes, their base64 text, or a data URL. */
export function coerceBytes(op: EditOp, value: unknown, field: string): Uint8Array {
  if (value instanceof Uint8Array && value.length > 0) return value
  // Cuts a data URL behind its first comma. Without a comma the whole text stays, and its colon
  // fails the next test. White space is removed because base64 often comes in wrapped lines.
  const text = typeof value === 'string' ? value.slice(value.startsWith('data:') ? value.indexOf(',') + 1 : 0).replace(/\s+/g, '') : ''
  // Tests the alphabet before decoding; the URL variant with "-" and "_" is refused.
  const decoded = /^[A-Za-z0-9+/]+={0,2}$/.test(text) ? fromBase64(text) : undefined
  if (decoded && decoded.length > 0) return decoded
  throw new GuidedError(`op "${op.op}" needs "${field}": image/media bytes (base64 string, data URL, or Uint8Array).`)
}
