// Lists of the service, as screens can show them: a record with a wrong field is passed over, since it would take the whole list with it,
// and no list is longer than what was asked for.

import { listOf, recordOf, text, type Check } from '../../common'
import type { RegistryLimits } from './records/limits'

/** What the fields of a record must be; others pass unread. */
export type Shape<Item> = { readonly [Name in keyof Item]?: Check<unknown> }

const MOST_ITEMS = 1_000

export function soundItems<Item>(items: unknown, shape: Shape<Item>, most = MOST_ITEMS): Item[] {
  const sound = listOf(items).filter(item => isSound(item, shape))
  return sound.slice(0, most) as Item[]
}

/** Fails for what no screen could show. */
export function soundItem<Item>(item: unknown, shape: Shape<Item>): Item {
  const [sound] = soundItems([item], shape)
  if (!sound) throw new TypeError('the service has answered something else')
  return sound
}

function isSound<Item>(item: Record<string, unknown>, shape: Shape<Item>): boolean {
  try {
    for (const [name, check] of Object.entries<Check<unknown> | undefined>(shape)) check?.(item[name])
    return true
  } catch {
    return false
  }
}

/** An absent field means the same as null. */
export function orNothing(check: Check<unknown>): Check<unknown> {
  return value => (value === undefined || value === null ? null : check(value))
}

/** Without a word of the service the user may go on; it refuses by itself what is too much. */
export function limitsOf(value: unknown): RegistryLimits {
  const { limit, used, available } = recordOf(value)
  const numberOr = <Other>(given: unknown, other: Other): number | Other => (Number.isFinite(given) ? (given as number) : other)
  return { limit: numberOr(limit, null), used: numberOr(used, 0), available: available !== false }
}

export const optionalText = orNothing(text)
