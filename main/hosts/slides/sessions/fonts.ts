// Fonts that the user adds while presentations are open.

import type { SlidesContext } from '../context'
import { tm } from '../../../shell'
import { SLIDES } from '../channels'

const FONT_FILES = ['ttf', 'otf', 'ttc', 'otc']

export async function downloadFont(context: SlidesContext, family: string): Promise<void> {
  // The fonts have to be in place before any thread is told to use them, so a download that fails
  // throws here and leaves all decks as they are.
  await context.fontStore.downloadFontFamily(family)
  useNewFonts(context)
}

export async function installFonts(context: SlidesContext): Promise<string[]> {
  const filters = [{ name: tm('fonts'), extensions: FONT_FILES }]
  const families = await context.fontStore.installLocalFontFiles(await context.shell.fileDialogs.open({ filters, isMultiple: true }))
  // An empty list of families spares the open decks a new layout.
  if (families.length > 0) useNewFonts(context)
  return families
}

/** Every deck is laid out anew. */
function useNewFonts({ sessions }: SlidesContext): void {
  // Nobody waits for the threads: the caller goes on at once. Each deck's pages hear of it when
  // their own thread is done, and one that fails is logged without holding up the others.
  for (const { thread, pages } of sessions) {
    const tell = (): void => pages.forEach(page => page.push(SLIDES.events.fontsChanged))
    thread.call('useNewFonts').then(tell, error => console.error('[slides] a presentation keeps its old fonts:', error))
  }
}
