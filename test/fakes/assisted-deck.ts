// What the assistant does in a presentation, with the real host, but without a window or a model.

import { runTool, type AssistantDocument } from '../../modules/assistant'
import { SLIDES, type DeckState } from '../../main/hosts/slides/channels'
import { DeckAnswer } from '../../modules/slides/assistant/deck-answer'
import { assistantDocument } from '../../modules/slides/assistant/tools'
import { DeckEditor } from '../../modules/slides/deck/deck-editor'
import type { SlidesDesk } from '../../modules/slides/desk/desk'
import type { SlidesTab } from './slides-desk'

/**
 * Nobody keeps the controller, so this signal never fires, and waiting for the user ends at once.
 */
const RUNNING = { stopped: new AbortController().signal, stop: () => undefined, say: () => undefined, waitForUser: async () => undefined }

interface AssistedDeck {
  editor: DeckEditor
  document: Pick<AssistantDocument, 'readText' | 'endAnswer'>
  /** Each call is a turn of its own. */
  call: (name: string, input: object) => Promise<{ output: string; isError?: true }>
}

/**
 * Puts a real deck editor on the host's answers. What the host pushes is collected by the tab and
 * passed on by hand, as no window is there to do it.
 */
export async function assistedDeck(tab: SlidesTab): Promise<AssistedDeck> {
  const listeners = new Set<(deck: DeckState) => void>()
  const { pushed } = tab.page
  // Marks how far the pushed messages have been told. What was pushed before this moment is
  // skipped.
  let heard = pushed.length
  const ask = async (name: string, args: unknown[]): Promise<unknown> => {
    const answer = await (tab.ask(name as never, ...(args as never)) as Promise<unknown>)
    // Changes of the deck reach the listeners before the caller gets its answer, so the editor
    // already knows the new deck when a tool goes on.
    for (; heard < pushed.length; heard++) {
      const { channel, payload } = pushed[heard]!
      if (channel === SLIDES.events.deckChanged) for (const tell of listeners) tell(payload as DeckState)
    }
    return answer
  }
  const events: Record<string, unknown> = {
    onFontsChanged: () => () => undefined,
    onDeckChanged(listener: (deck: DeckState) => void) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
  // A name listed in the events is taken from there, and any other becomes a question to the host:
  // api.openDeck() turns into ask('openDeck', []).
  const api = new Proxy({}, { get: (_, name: string) => events[name] ?? ((...args: unknown[]) => ask(name, args)) }) as SlidesDesk['api']
  const editor = new DeckEditor(api, (await api.openDeck())!)
  // Has only the parts of a desk that are needed without a screen, hence the cast. Settling and
  // closing a text do nothing.
  const desk = {
    api,
    editor,
    text: { focus: undefined, settle: async () => undefined, close: () => undefined },
    view: { change: () => undefined },
  } as unknown as SlidesDesk
  // Texts appear as their keys, so results do not depend on a language.
  const t = (key: string): string => key
  const operations = await api.listOperations()
  const document = assistantDocument(desk, new DeckAnswer(desk, t), { operations, style: undefined }, t)
  // The spread gives each call a run object of its own, so no two calls share one.
  return { editor, document, call: (name, input) => runTool(document.tools!, { id: '1', name, input }, { ...RUNNING }) }
}
