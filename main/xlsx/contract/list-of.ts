// Lists in what a page sends. A list of zod's own complains of every wrong item: of a million that takes minutes, and gigabytes.

import { z } from 'zod'

/** So many items are checked before it is known that one of them is wrong. */
const CHECKED_AT_ONCE = 500

export function listOf<Item extends z.ZodType>(item: Item, { least = 0, most = Infinity }: { least?: number; most?: number } = {}) {
  const some = z.array(item)
  return z
    .array(z.unknown())
    .min(least)
    .max(most)
    .transform((values, context): z.output<Item>[] => {
      const items: z.output<Item>[] = []
      for (let from = 0; from < values.length; from += CHECKED_AT_ONCE) {
        const isWhole = values.length <= CHECKED_AT_ONCE
        const { data, error } = some.safeParse(isWhole ? values : values.slice(from, from + CHECKED_AT_ONCE))
        if (error) {
          const [first] = error.issues
          const [place, ...path] = first!.path
          context.issues.push({ ...first, path: [from + (place as number), ...path] } as z.core.$ZodRawIssue)
          return z.NEVER
        }
        if (isWhole) return data
        for (const item of data) items.push(item)
      }
      return items
    })
}
