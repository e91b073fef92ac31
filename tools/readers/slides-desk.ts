import type { Page } from 'playwright-core'
import { setup as buildWorkers } from '../../test/built-workers'
import { inBrowserPage } from '../../test/fakes/browser-page'
import { openSlidesDesk, type SlidesDesk } from '../../test/fakes/slides-desk'

/** With the host of presentations at work, and a page to draw slides in. */
export async function atSlidesDesk(work: (desk: SlidesDesk, page: Page) => Promise<void>): Promise<void> {
  const removeWorkers = await buildWorkers()
  try {
    await inBrowserPage(undefined, async page => {
      const desk = await openSlidesDesk()
      try {
        await work(desk, page)
      } finally {
        await desk.dispose()
      }
    })
  } finally {
    removeWorkers()
  }
}
