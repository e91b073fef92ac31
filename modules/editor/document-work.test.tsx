// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { drawForTests } from '../../test/fakes/react-page'
import { LocaleProvider } from '../../page/strings'
import { DocumentWork, SaveState, WorkLine, type Reading, type SaveReply, type SaveTarget } from '.'
import type { WorkApi } from './document-work'

drawForTests()

/**
 * Fake time in which the recovery timer asks for a copy, so that a missing copy means none was
 * wanted.
 */
const LONG_ENOUGH_MS = 60_000

const nothing = (): (() => void) => () => undefined
const API: WorkApi = {
  reportUnsaved: nothing,
  onRenamed: nothing,
  onGivenUp: nothing,
  answerUnsavedWork: nothing,
  answerSaveToClose: nothing,
  answerEndOfSave: nothing,
}

test('whoever closes while a save is under way waits for it, and is asked only about what it leaves unsaved', async () => {
  // Rejects until the constructor of DocumentWork hands over its real answer, so a missing
  // registration fails the test.
  let endOfSave = (): Promise<boolean> => Promise.reject(new Error('nobody answers'))
  const replies: SaveReply<number>[] = [{ ok: false }, { ok: true }]
  const work = new DocumentWork<number>({
    api: { ...API, answerEndOfSave: answer => ((endOfSave = answer), nothing()) },
    read: () => ({ version: 1, content: 1 }),
    save: async () => replies.shift()!,
  })
  work.opened(1, { isUnsaved: true })
  // No save has run, so the wait ends at once, and the answer is false because the document was
  // opened as unsaved.
  expect(await endOfSave()).toBe(false)
  for (const isSaved of [false, true]) {
    const saved = work.save()
    // endOfSave is asked before save() has settled and waits for the same promise. By then the
    // save has updated isUnsaved: still true after the refused reply, false after the accepted
    // one.
    expect([await endOfSave(), await saved]).toEqual([isSaved, isSaved])
  }
  work.close()
})

test('no copy is made of what a save already writes', async () => {
  vi.useFakeTimers()
  let endReading: (reading: Reading<number, number>) => void = () => undefined
  let endSaving: (reply: SaveReply<number>) => void = () => undefined
  // The first reading hangs until endReading and goes to the recovery copy; the second is there at
  // once and goes to the save.
  const readings = [new Promise<Reading<number, number>>(resolve => (endReading = resolve)), { version: 1, content: 1 }]
  const kept: number[] = []
  const work = new DocumentWork<number>({
    api: API,
    read: () => readings.shift(),
    save: () => new Promise(resolve => (endSaving = resolve)),
    // push returns the new length, so this reports the copy as made; false would have the timer
    // try again.
    keepSafe: content => kept.push(content) > 0,
  })
  work.opened(1, { isUnsaved: true })
  // It is still read for the copy when the user saves.
  await vi.advanceTimersByTimeAsync(LONG_ENOUGH_MS)
  const saved = work.save()
  // save() has begun by the time the copy's reading goes on, so #keepSafe finds its version being
  // saved and gives up.
  endReading({ version: 1, content: 1 })
  await vi.advanceTimersByTimeAsync(LONG_ENOUGH_MS)
  endSaving({ ok: true })
  expect([await saved, kept]).toEqual([true, []])
  work.close()
  vi.useRealTimers()
})

test('what is written while a save hangs is kept safe, and again after it', async () => {
  vi.useFakeTimers()
  let version = 1
  let endSaving: (reply: SaveReply<number>) => void = () => undefined
  const kept: number[] = []
  const work = new DocumentWork<number>({
    api: API,
    read: () => ({ version, content: version }),
    save: () => new Promise(resolve => (endSaving = resolve)),
    keepSafe: content => kept.push(content) > 0,
  })
  work.opened(1, { isUnsaved: true })
  const saved = work.save()
  await vi.advanceTimersByTimeAsync(LONG_ENOUGH_MS)
  expect(kept).toEqual([])
  // read() must deliver the version that changed() tells, so the variable is set in the same step.
  // Version 2 is not the one in the hanging save, and gets its copy.
  work.changed((version = 2))
  await vi.advanceTimersByTimeAsync(LONG_ENOUGH_MS)
  expect(kept).toEqual([2])
  endSaving({ ok: true })
  await saved
  await vi.advanceTimersByTimeAsync(LONG_ENOUGH_MS)
  // The file now has version 1 while the document has 2. A finished save forgets which version had
  // a copy, so 2 is kept a second time.
  expect([kept, work.state.isUnsaved]).toEqual([[2, 2], true])
  work.close()
  vi.useRealTimers()
})

test('who takes back what was saved last has unsaved work again, of which a copy is made', async () => {
  vi.useFakeTimers()
  let version = 1
  const kept: number[] = []
  const work = new DocumentWork<number>({
    api: API,
    read: () => ({ version, content: version }),
    save: async () => ({ ok: true }),
    keepSafe: content => kept.push(content) > 0,
  })
  work.opened(0)
  const change = (now: number): void => {
    version = now
    work.changed(now)
  }
  change(1)
  await vi.advanceTimersByTimeAsync(LONG_ENOUGH_MS)
  change(2)
  // The file now has 2, and the mark that 1 has a copy is cleared. Were it left, going back to 1
  // would look as if its copy were still there, and kept would stay at [1].
  await work.save()
  change(1)
  await vi.advanceTimersByTimeAsync(LONG_ENOUGH_MS)
  expect([kept, work.state.isUnsaved]).toEqual([[1, 1], true])
  work.close()
  vi.useRealTimers()
})

test('the host hears that all has been undone, so that it drops the copy, and what is done again is kept again', async () => {
  vi.useFakeTimers()
  let version = 0
  const told: unknown[] = []
  let endKeeping = (_isKept: boolean): void => undefined
  const work = new DocumentWork<number>({
    api: { ...API, reportUnsaved: isUnsaved => void told.push(isUnsaved) },
    read: () => ({ version, content: version }),
    save: async () => ({ ok: true }),
    // Reports and copies go into one list, which shows their order. The promise stays open until
    // endKeeping, so a copy can end before the undoing or after the redoing.
    keepSafe: content => (told.push(content), new Promise(resolve => (endKeeping = resolve))),
  })
  work.opened(0)
  for (const isKeptBefore of [true, false]) {
    work.changed((version = 1))
    await vi.advanceTimersByTimeAsync(LONG_ENOUGH_MS)
    if (isKeptBefore) endKeeping(true)
    work.changed((version = 0))
    await vi.advanceTimersByTimeAsync(LONG_ENOUGH_MS)
    work.changed((version = 1))
    // Ends the copy begun before the undoing. Its late success must not count for the redone
    // version, which needs a new copy.
    if (!isKeptBefore) endKeeping(true)
    await vi.advanceTimersByTimeAsync(LONG_ENOUGH_MS)
    expect(told.splice(0)).toEqual([true, 1, false, true, 1])
    work.changed((version = 0))
    expect(told.splice(0)).toEqual([false])
  }
  work.close()
  vi.useRealTimers()
})

test('what is special about the changes is told until they are saved', async () => {
  // One reply for each press of a button below: a failure with a reason, a save the user called
  // off, and one that moves the document to another path.
  const replies: SaveReply<number>[] = [{ ok: false, error: 'The disk is full.' }, { ok: false }, { ok: true, path: '/b.docx' }]
  const targets: SaveTarget[] = []
  const work = new DocumentWork<number>({
    api: API,
    read: () => ({ version: 1, content: 1 }),
    save: async (_, target) => (targets.push(target), replies.shift()!),
  })
  render(
    <LocaleProvider initial="en">
      <WorkLine work={work} />
      <SaveState work={work} />
    </LocaleProvider>,
  )
  const seen = (): string => document.body.textContent
  expect(seen()).toBe('')
  act(() => {
    work.setPath('/a.docx')
    work.restored()
    work.opened(1, { isUnsaved: true })
  })
  expect(seen()).toBe('Unsaved changes from your last session are back.SaveUnsaved changes')
  const press = (name: string): Promise<void> => act(async () => void fireEvent.click(screen.getByRole('button', { name })))
  await press('Save')
  expect(seen()).toBe('The document could not be saved: The disk is full.Save as…Unsaved changes')
  // The user thinks better of it, and saves after all.
  await press('Save as…')
  // The called-off save left no failure but the restored mark, so the line offers Save again.
  await press('Save')
  expect(seen()).toBe('Saved')
  // The path of the last reply arrives after its target was made, so /b.docx is in none of them.
  expect(targets).toEqual([
    { path: '/a.docx', isSaveAs: false },
    { path: '/a.docx', isSaveAs: true },
    { path: '/a.docx', isSaveAs: false },
  ])
  work.close()
})
