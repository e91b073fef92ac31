// Opens the deck of the page, and keeps its work safe. The host has the deck, and numbers its states.

import type { SlidesApi } from '../../../bridge'
import type { DeckState } from '../../../main/hosts/slides/channels'
import { DocumentWork } from '../../editor'
import { TextEditing } from '../text/text-editing'
import { createCanvasState, createViewState, type SlidesDesk } from '../desk/desk'
import { formatHere } from '../desk/format-here'
import { DeckEditor } from '../deck/deck-editor'
import { answerHost } from '../deck/answer-host'

/** Any state that the file has. Another page of the deck may have saved it. */
const SAVED = -1

/** Nothing when there is no deck to show; the user has been told why. */
export async function openDeck(api: SlidesApi): Promise<SlidesDesk | undefined> {
  answerHost(api)
  const deck = await api.openDeck()
  if (!deck) return undefined
  const editor = new DeckEditor(api, deck)
  const text = new TextEditing(editor)
  const work = new DocumentWork<number, null>({
    api,
    read: () => ({ version: versionOf(editor.snapshot.deck), content: null }),
    async save(_, { isSaveAs }) {
      await finishTyping({ editor, text })
      const reply = await (isSaveAs ? api.saveAs() : api.save())
      return reply.ok ? { ...reply, version: SAVED } : reply
    },
    keepSafe: () => api.keepUnsaved(),
    finishTyping: () => finishTyping({ editor, text }),
  })
  work.setPath(deck.path ?? null)
  work.opened(SAVED)
  work.changed(versionOf(deck))
  if (deck.isRestored) work.restored()
  editor.store.watch(
    snapshot => snapshot.deck,
    now => {
      work.setPath(now.path ?? null)
      work.changed(versionOf(now))
    },
  )
  const canvas = createCanvasState()
  return { api, editor, text, format: formatHere({ editor, text, canvas }), work, canvas, view: createViewState() }
}

function versionOf({ isUnsaved, state }: DeckState): number {
  return isUnsaved ? state : SAVED
}

/** Of the keys, too, that wait for a slide, and of commands on their way. */
export async function finishTyping(desk: Pick<SlidesDesk, 'editor' | 'text'>): Promise<true> {
  await desk.editor.held.end()
  await desk.editor.commands.end()
  await finishWork(desk)
  return true
}

/** Resolves when the host has everything that was written on this page. A key that was held asks for it before those behind it are pressed. */
export async function finishWork({ editor, text }: Pick<SlidesDesk, 'editor' | 'text'>): Promise<void> {
  await text.settle()
  await editor.queue.settle()
}

/** Hands are faster than the host: `run` waits for letters and commands on their way, and keys and presses behind it wait for all. */
export function takeTurn(desk: SlidesDesk, run: () => unknown): Promise<void> {
  const { editor } = desk
  if (editor.held.isHolding) return new Promise(resolve => editor.held.hold(() => resolve(takeTurn(desk, run))))
  return editor.bring(() =>
    editor.commands.take(async () => {
      await finishWork(desk)
      await run()
    }),
  )
}
