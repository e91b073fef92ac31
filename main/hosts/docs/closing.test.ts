import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { documentWith, openDocsDesk, type DocsDesk, type DocsTab } from '../../../test/fakes/docs-desk'

let desk: DocsDesk
beforeEach(async () => void (desk = await openDocsDesk()))
afterEach(async () => {
  vi.useRealTimers()
  await desk.dispose()
})

const UNSAVED_MESSAGE = 'This document has unsaved changes.'
const NO_REPLY = 'The document is not responding and may have unsaved changes.'

test('a tab goes when its work is saved or given up, and only then', async () => {
  const [save, drop, stay] = [0, 1, 2]
  for (const [title, tabState, answers, isClosed, isKept] of [
    ['clean', { isUnsaved: false }, [], true, false],
    ['saved', { isUnsaved: true, savesOnClose: true }, [save], true, false],
    ['not to be saved', { isUnsaved: true, savesOnClose: false }, [save], false, true],
    ['given up', { isUnsaved: true }, [drop], true, false],
    ['dismissed', { isUnsaved: true }, [stay], false, true],
  ] as const satisfies readonly (readonly [string, Partial<DocsTab>, readonly number[], boolean, boolean])[]) {
    const tab = await openUnsaved(`${title}.docx`)
    Object.assign(tab, tabState)
    desk.runtime.answers.message.push(...answers)
    await desk.shell.closeTab(tab.id)
    expect(tab.page.isDestroyed, title).toBe(isClosed)
    expect(desk.kept('docs-autosave').length > 0, title).toBe(isKept)
    expect(desk.runtime.shown.message.splice(0).map(({ message }) => message)).toEqual(answers.map(() => UNSAVED_MESSAGE))
    if (!isClosed) await closeForGood(tab)
  }
})

test('what a page that hangs has kept is offered when its document opens next', async () => {
  const [closeAnyway, cancel] = [0, 1]
  const tab = await openUnsaved('a.docx')
  tab.isUnsaved = 'hangs'
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  for (const answer of [cancel, closeAnyway]) {
    desk.runtime.answers.message.push(answer)
    const closing = desk.shell.closeTab(tab.id)
    await vi.advanceTimersByTimeAsync(2_000)
    await vi.advanceTimersByTimeAsync(2_000)
    await closing
    expect(tab.page.isDestroyed).toBe(answer === closeAnyway)
  }
  expect(desk.runtime.shown.message.map(({ message }) => message)).toEqual([NO_REPLY, NO_REPLY])
  vi.useRealTimers()
  desk.runtime.answers.message.push(0)
  expect(await (await desk.openTab(desk.path('a.docx'))).ask('pendingOpen')).toMatchObject({ recovered: true })
})

test('a page that was only busy closes as soon as it answers, and nobody has to decide', async () => {
  const tab = await openUnsaved('busy.docx')
  let answer = (_isUnsaved: boolean): void => undefined
  tab.isUnsaved = new Promise(resolve => (answer = resolve))
  const message = vi.spyOn(desk.runtime.dialogs, 'message').mockImplementationOnce(async (_, { until, cancelButton }) => {
    answer(false)
    await until
    return cancelButton!
  })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const closing = desk.shell.closeTab(tab.id)
  await vi.advanceTimersByTimeAsync(2_000)
  await vi.advanceTimersByTimeAsync(2_000)
  await closing
  expect(message.mock.calls.map(([, question]) => question.message)).toEqual([NO_REPLY])
  expect(tab.page.isDestroyed).toBe(true)
})

test('a tab whose page has no document yet closes without a question', async () => {
  const tab = await desk.openTab(desk.file('a.docx', await documentWith('text')))
  tab.isUnsaved = 'hangs'
  await desk.shell.closeTab(tab.id)
  expect(tab.page.isDestroyed).toBe(true)
})

async function openUnsaved(name: string): Promise<DocsTab> {
  const path = desk.file(name, await documentWith('saved'))
  const tab = await desk.openTab(path)
  await tab.ask('pendingOpen')
  await tab.ask('writeRecovery', path, await documentWith('unsaved'))
  return tab
}

async function closeForGood(tab: DocsTab): Promise<void> {
  tab.isUnsaved = false
  await desk.shell.closeTab(tab.id)
}
