/*
 * Runs one channel table from both ends in a single process: `desk` joins the page's operations to
 * the host's answers through real channels, with a plain object in place of the bridge's link.
 * Requests and messages go from the page through `channels`. Events and questions go the other
 * way, so the tests take their handlers out of two maps and call them as the main process would.
 * Each test builds its own desk, because answers change the note and a channel takes only one
 * answerer.
 */
import { expect, test, vi } from 'vitest'
import type { PageLink } from '../bridge'
import { createChannels } from '../screen/channels'
import type { Page } from '../types'
import { answerPages, channelTable, channelsOf, checked, form, operationsOf, type Check } from '.'

/**
 * An argument that was left out arrives as undefined and fails here like one of the wrong type.
 */
const text: Check<string> = value => {
  if (typeof value !== 'string') throw new Error('no text')
  return value
}

const NOTES = channelTable('notes', {
  requests: { rename: form<(name: string) => string>(), count: form<() => number>() },
  asking: { pickPicture: form<() => string>() },
  messages: { reportTitle: form<(title: string) => void>() },
  events: { renamed: form<string>() },
  questions: { mayClose: form<(isLast: boolean) => boolean>() },
})

/** Two pages, of which only the first shows a note. */
function desk() {
  const channels = createChannels()
  // Both pages are of the same kind, so only the id tells them apart.
  const [page, stranger] = [1, 2].map(id => ({ id, kind: 'notes' }) as Page) as [Page, Page]
  const note = { name: 'Draft', titles: [] as string[] }
  const notes = {
    // Throwing is how a page is turned away: `answerPages` asks for the subject before it runs a
    // check or a handler.
    of: ({ id }: Page) => {
      if (id === stranger.id) throw new Error('no note')
      return note
    },
  }
  // Kept as a function so that a test can register the same answers a second time on the same
  // channels.
  const answer = (): void =>
    answerPages(channels, NOTES, notes, {
      rename: checked([text], async (found, name) => `${found.name} is now ${(found.name = name)}`),
      count: found => found.name.length,
      pickPicture: () => 'seal.png',
      reportTitle: checked([text], ({ titles }, title) => void titles.push(title)),
    })
  answer()
  const listeners = new Map<string, (payload: unknown) => void>()
  const answerers = new Map<string, (...args: readonly unknown[]) => unknown>()
  const apiOf = (from: Page) =>
    operationsOf(
      {
        // Both pages may use every channel of the table, so the stranger is refused for want of a
        // note and not for its channels.
        ask: (channel, ...values) => channels.call(from, channelsOf(NOTES), channel, values),
        tell: (channel, ...values) => channels.tell(from, channelsOf(NOTES), channel, values),
        answer: (channel, handler) => {
          answerers.set(channel, handler)
          return () => void answerers.delete(channel)
        },
        // One handler for each channel is enough here; a second would take the place of the first.
        listen: (channel, handler) => {
          listeners.set(channel, handler)
          return () => void listeners.delete(channel)
        },
      } as PageLink,
      NOTES,
    )
  return { api: apiOf(page), strangersApi: apiOf(stranger), note, listeners, answerers, answer }
}

test('a table connects the operations of a page with the answers of its host', async () => {
  const { api, note, listeners, answerers } = desk()
  // The answer's template reads the old name before it assigns the new one, hence "Draft" in it.
  expect(await api.rename('Minutes')).toBe('Draft is now Minutes')
  // "Minutes" has seven letters: `count` sees the note that `rename` has changed.
  expect(await api.count()).toBe(7)
  // Nothing is awaited: the message has been handled by the time the call returns.
  api.reportTitle('Talk')
  expect(note.titles).toEqual(['Talk'])
  const heard = vi.fn()
  const end = api.onRenamed(heard)
  listeners.get(NOTES.events.renamed)!('Talk')
  end()
  expect([heard.mock.calls, listeners.size]).toEqual([[['Talk']], 0])
  api.answerMayClose(isLast => !isLast)
  expect(answerers.get(NOTES.questions.mayClose)!(true)).toBe(false)
})

test('what is typed from a request on that asks for a file is for that question, until it is answered', async () => {
  const told: string[] = []
  // Keeps the types of the dispatched events, in one list with the moment of the answer, so that
  // their order can be compared.
  vi.stubGlobal('window', { dispatchEvent: ({ type }: Event) => told.push(type) })
  const { api } = desk()
  const answer = api.pickPicture().finally(() => told.push('answered'))
  // Checked before anything is awaited: the event must go out within the call itself, or keys
  // typed right after it would be missed.
  expect(told).toEqual(['will-ask'])
  expect(await answer).toBe('seal.png')
  expect(told).toEqual(['will-ask', 'has-asked', 'answered'])
  vi.unstubAllGlobals()
})

test('wrong arguments and strange pages do not reach the answers, and nobody answers in the place of another', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { api, strangersApi, note, answer } = desk()
  await expect(api.rename(7 as never)).rejects.toThrow('no text')
  await expect((api.rename as () => Promise<string>)()).rejects.toThrow('no text')
  await expect(strangersApi.rename('Mine')).rejects.toThrow('no note')
  // Neither call throws: a message that is refused gives the page no sign of it.
  api.reportTitle(null as never)
  strangersApi.reportTitle('Mine')
  expect(note).toEqual({ name: 'Draft', titles: [] })
  expect(answer).toThrow('"notes:rename" has an answerer already')
  vi.restoreAllMocks()
})
