// Pasting for the menu of a page, as if the user had pressed its keys, since no page reads the clipboard by itself. What others have
// copied is nobody's business until the user wants it here, so it takes a press.

import type { Page } from '../../../runtime/types'

export async function pasteAfterPress(page: Page): Promise<void> {
  if (await page.takePress()) page.run('paste')
}
