// Where an element stands in the window.

import type { Locator } from 'playwright-core'
import { untilThere } from './steered-browser'

type Box = NonNullable<Awaited<ReturnType<Locator['boundingBox']>>>

/** An editor may just be drawing it anew. */
export function boxOf(element: Pick<Locator, 'boundingBox'>): Promise<Box> {
  return untilThere(async () => (await element.boundingBox()) ?? undefined, 'the element stands nowhere')
}
