// What a new presentation begins as: a slide that waits for its title.

import { openPptx, savePptx } from '../../pptx'
import { runTxn } from '../../pptx/edit'
import { createBlankPptx, ensureBuiltinLayout } from '../../pptx/writer'
import { layoutPrompts } from '../texts'

export async function newDeck(): Promise<Uint8Array> {
  const prompts = layoutPrompts()
  const opened = await openPptx(await createBlankPptx(prompts))
  const layoutPath = ensureBuiltinLayout(opened.archive, opened.deck.size, 'titleSlide', prompts)
  const { applied } = runTxn(opened, { ops: [{ op: 'setSlideLayout', target: { slide: 0 }, layoutPath }], now: new Date() })
  if (!applied) throw new Error('A new presentation could not get its title')
  return savePptx(opened)
}
