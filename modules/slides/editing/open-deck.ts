// Opens the deck of the page, and keeps its work safe. The host has the deck, so what counts as a version is whether it is unsaved.

import type { SlidesApi } from '../../../bridge'
import { DocumentWork } from '../../editor'
import { TextEditing } from '../text/text-editing'
import { createCanvasState, createViewState, type SlidesDesk } from '../desk/desk'
import { formatHere } from '../desk/format-here'
import { DeckEditor } from '../deck/deck-editor'
import { answerHost } from '../deck/answer-host'

/** Nothing when there is no deck to show; the user has been told why. */
export async function openDeck(api: SlidesApi): Promise<SlidesDesk | undefined> {
  answerHost(api)
  const deck = await api.openDeck()
  if (!deck) return undefined
  const editor = new DeckEditor(api, deck)
  const text = new TextEditing(editor)
  const work = new DocumentWork<boolean, null>({
    api,
    async read() {
      await finishWork({ editor, text })
      return { version: false, content: null }
    },
    save: (_, { isSaveAs }) => (isSaveAs ? api.saveAs() : api.save()),
    async finishTyping() {
      await finishWork({ editor, text })
      return true
    },
  })
  work.setPath(deck.path ?? null)
  work.opened(false, { isUnsaved: deck.isUnsaved })
  if (deck.isUnsaved) work.changed(true)
  if (deck.isRestored) work.restored()
  editor.store.watch(
    snapshot => snapshot.deck,
    ({ isUnsaved, path }) => {
      work.setPath(path ?? null)
      work.changed(isUnsaved)
    },
  )
  const canvas = createCanvasState()
  return { api, editor, text, format: formatHere({ editor, text, canvas }), work, canvas, view: createViewState() }
}

/** Resolves when the host has everything that was typed on this page. */
export async function finishWork({ editor, text }: Pick<SlidesDesk, 'editor' | 'text'>): Promise<void> {
  await text.settle()
  await editor.queue.settle()
}
