import type { Frame, Locator } from 'playwright-core'

/** Where these words stand in the text of a Word document. Its headers, its comments and the panels beside it may have the same. */
export function inText(page: Frame, words: string | RegExp): Locator {
  return page.locator('.text').getByText(words)
}
