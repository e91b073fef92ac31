// What every host does with a request before it looks at its sense: find what is kept for the page, and check the arguments.

import type { Page } from '../../../runtime/types'

export function viewOf<View>({ views }: { views: ReadonlyMap<number, View> }, page: Page): View {
  const view = views.get(page.id)
  if (!view) throw new Error('this page shows no document')
  return view
}

/** Fails for anything else, as no page of the program would send it. */
export function textArgument(value: unknown): string {
  if (typeof value !== 'string') throw new Error('invalid arguments')
  return value
}
