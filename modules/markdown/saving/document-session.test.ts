import { undo } from '@codemirror/commands'
import { EditorState, type Transaction, type TransactionSpec } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MarkdownApi } from '../../../bridge'
import type { MarkdownSaveRequest, MarkdownSaveResult } from '../../../main/hosts/markdown/channels'
import { UNDOABLE } from '../source/source-editor'
import { DocumentSession } from './document-session'
import { LINE_ENDS } from './line-ends'

// Listeners that one test's session puts on the window cannot hear the events of the next test.
beforeEach(() => void vi.stubGlobal('window', new EventTarget()))
afterEach(() => void vi.unstubAllGlobals())

/** The page's end of the host, which the test answers for. */
function openDesk(text: string, path: string | null = null) {
  const saves: { request: MarkdownSaveRequest; answer: (result: MarkdownSaveResult) => void }[] = []
  const dirty: boolean[] = []
  const kept: string[] = []
  let giveUp: () => void
  const view = {
    state: EditorState.create({ doc: text, extensions: [UNDOABLE, LINE_ENDS] }),
    dispatch(spec: Transaction | TransactionSpec) {
      // `undo` hands over a finished transaction, which has its `state`; the session and the tests
      // mostly hand over a spec, which the current state has to turn into one.
      view.state = 'state' in spec ? spec.state : view.state.update(spec).state
      // `session` is declared further down, so nothing may dispatch before its constructor has
      // returned. The first dispatch comes from `session.opened`.
      session.work.changed(view.state.doc)
    },
  }
  const api = {
    save: (request: MarkdownSaveRequest) => new Promise<MarkdownSaveResult>(answer => saves.push({ request, answer })),
    reportUnsaved: (isDirty: boolean) => void dirty.push(isDirty),
    // `push` answers the new length, so keeping a text succeeds here each time.
    keepUnsaved: async (unsaved: string) => kept.push(unsaved) > 0,
    onRenamed: () => () => undefined,
    onGivenUp: (listener: () => void) => ((giveUp = listener), () => undefined),
    answerUnsavedWork: () => () => undefined,
    answerSaveToClose: () => () => undefined,
    answerEndOfSave: () => () => undefined,
  }
  const session = new DocumentSession(api as unknown as MarkdownApi, view as unknown as EditorView)
  session.opened(path, text)
  const type = (insert: string): void => view.dispatch({ changes: { from: view.state.doc.length, insert } })
  const nextSave = async () => {
    // Exactly one save may be waiting: a second one at the same time fails the poll. Taking it off
    // the queue lets the next call count from none again.
    await expect.poll(() => saves.length).toBe(1)
    return saves.shift()!
  }
  return { session, view, type, nextSave, dirty, kept, giveUp: () => giveUp() }
}

test('what is typed while a save is under way is unsaved afterwards; undoing it is not', async () => {
  const { session, view, type, nextSave, dirty } = openDesk('a\r\nb', '/x.md')
  type('1')
  const saving = session.work.save()
  const { request, answer } = await nextSave()
  expect(request.text).toBe('a\r\nb1')
  type('2')
  answer({ ok: true, path: '/x.md' })
  expect(await saving).toBe(true)
  expect(dirty.at(-1)).toBe(true)
  // The editor counts "\r\n" as one character, so "a\nb1" ends at 4 and the "2" stands from 4 to
  // 5. Without it the text equals the saved one, and equality of content is what counts, not the
  // way there.
  view.dispatch({ changes: { from: 4, to: 5 } })
  expect(dirty.at(-1)).toBe(false)
})

test('a text whose file is gone is unsaved until it has one again', async () => {
  const { session, nextSave, dirty } = openDesk('a', '/x.md')
  session.take({ isGone: true })
  expect(dirty.at(-1)).toBe(true)
  // Nothing was typed, yet this must reach the host: `#save` answers at once only when the text is
  // not unsaved, and `isGone` has made it so.
  const saving = session.work.save()
  const { request, answer } = await nextSave()
  expect(request.text).toBe('a')
  answer({ ok: true, path: '/x.md' })
  await saving
  expect(dirty.at(-1)).toBe(false)
})

test('a text that moves to another folder gets the new names of its pictures', async () => {
  const { session, view, type, nextSave, dirty } = openDesk('![](assets/a.png)', '/old/x.md')
  const saving = session.work.saveAs()
  const { answer } = await nextSave()
  // Typed after the request was read, so the file lacks this second picture, but its address needs
  // the new name too.
  type(' ![](assets/a.png)')
  answer({ ok: true, path: '/new/x.md', imageRewrites: [{ from: 'assets/a.png', to: 'assets/a-1.png' }] })
  await saving
  expect(view.state.doc.toString()).toBe('![](assets/a-1.png) ![](assets/a-1.png)')
  expect(session.work.state.path).toBe('/new/x.md')
  // The saved version gets the same rewrite but has one picture, while the editor has two.
  expect(dirty.at(-1)).toBe(true)
  // It would leave the new name where the picture was.
  expect(undo(view)).toBe(false)
  type('!')
  expect(undo(view)).toBe(true)
})

test('a text whose pictures keep their names in another folder can still be undone', async () => {
  const { session, view, type, nextSave } = openDesk('![](assets/imóvel.png)', '/old/x.md')
  type('!')
  const saving = session.work.saveAs()
  const { answer } = await nextSave()
  // The document already has the name in `to`, so the rewrite must come out as no change at all.
  // Only then does `#rewritten` leave the undo history alone.
  answer({ ok: true, path: '/new/x.md', imageRewrites: [{ from: 'assets/im%C3%B3vel.png', to: 'assets/imóvel.png' }] })
  await saving
  expect(undo(view)).toBe(true)
})

test('a save that is cancelled or fails leaves the text unsaved', async () => {
  const { session, type, nextSave, dirty } = openDesk('', '/x.md')
  type('a')
  // A cancelled save is `ok` but has no `path`, which `#save` turns into a failure without an
  // error. The text stays unsaved, so the second round reaches the host again.
  for (const result of [
    { ok: true, canceled: true },
    { ok: false, error: 'full' },
  ] as const) {
    const saving = session.work.save()
    ;(await nextSave()).answer(result)
    expect(await saving).toBe(false)
    expect(dirty.at(-1)).toBe(true)
  }
  expect(session.work.state.failure).toBe('full')
})

test('an unsaved text is kept safe when the user rests, in long writing too, and again when the page stays though it was given up', async () => {
  vi.useFakeTimers()
  try {
    const { view, type, kept, giveUp } = openDesk('a\r\nb', '/x.md')
    for (let second = 0; second < 16; second++) {
      type('.')
      await vi.advanceTimersByTimeAsync(1_000)
    }
    // The dots come at seconds 0 to 15. The only copy has the 15 of seconds 0 to 14, so it was
    // made before the last one, though the user never rested longer than a second.
    expect(kept).toEqual([`a\r\nb${'.'.repeat(15)}`])
    await vi.advanceTimersByTimeAsync(5_000)
    expect(kept).toHaveLength(2)
    type('!')
    await vi.advanceTimersByTimeAsync(60_000)
    giveUp()
    await vi.advanceTimersByTimeAsync(60_000)
    // The same text twice: once after the rest, and once more after `giveUp`, though nothing was
    // typed between.
    expect(kept.slice(2)).toEqual([`a\r\nb${'.'.repeat(16)}!`, `a\r\nb${'.'.repeat(16)}!`])
    type('!')
    // This is the text as it was opened, so nothing is unsaved and no fifth copy may follow.
    view.dispatch({ changes: { from: 0, to: view.state.doc.length, insert: 'a\nb' } })
    await vi.advanceTimersByTimeAsync(60_000)
    expect(kept).toHaveLength(4)
  } finally {
    vi.useRealTimers()
  }
})

test('a new document proposes its first words as its name', () => {
  // A picture without words yields an empty name and the search goes on to the next line; front
  // matter is skipped as a whole, and a lone "---" has no letter or digit to offer.
  for (const [text, name] of [
    ['\n\n# The **lease**\n\ntext', 'The lease'],
    ['![](a.png)\n\n- [x](y) first', 'x first'],
    ['---\ntitle: Minutes\n---\n\nOf the board', 'Of the board'],
    ['---\n', undefined],
  ] as const)
    expect(openDesk(text).session.suggestedName(), text).toBe(name)
})
