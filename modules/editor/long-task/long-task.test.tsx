// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { drawForTests } from '../../../test/fakes/react-page'
import { setUiLang } from '../../../common'
import type { TaskProgress } from '../../../main/hosts/shared/channels'
import { LocaleProvider } from '../../../page/strings'
import { MessageBox } from '../../../page/ui'
import { KEEPS_KEYS, TAKES_KEYS } from '../../../runtime/page-keys'
import { LongTaskCard } from './LongTaskCard'
import { followHost, longTask, tellEnding } from './long-task'
import { output } from './output'

drawForTests()

/** Speaks for the host. */
const host = {
  // Both do nothing until followHost hands over its listeners. From then on, calling them is the
  // host reporting to the page.
  progress: (_progress: TaskProgress | null): void => undefined,
  files: (_paths: string[]): void => undefined,
  stopTask: vi.fn(),
  mayPrint: vi.fn(async () => true),
  showMade: vi.fn(),
}
/**
 * Inside act, so that what the timers change is drawn before the next expectation.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
/**
 * Texts of neighbouring elements follow each other without a space, hence "Export as PDF3 of
 * 9Stop".
 */
const text = (): string => document.body.textContent

beforeEach(() => {
  // Has to come before the card is rendered, or its timers would run on the real clock.
  vi.useFakeTimers()
  setUiLang('en')
  // Each subscription stores the listener in `host` and answers with an unsubscribe that does
  // nothing.
  followHost({
    onTaskProgress: listener => ((host.progress = listener), () => undefined),
    onFilesMade: listener => ((host.files = listener), () => undefined),
    onPrinted: () => () => undefined,
    stopTask: host.stopTask,
    mayPrint: host.mayPrint,
    showMade: host.showMade,
  })
  render(
    <LocaleProvider initial="en">
      <LongTaskCard />
      <MessageBox />
    </LocaleProvider>,
  )
})
afterEach(() => void vi.useRealTimers())

test('what takes long tells how far it is, in the page and in the host, and ends with a word', async () => {
  // The work puts its own resolve function here, so the test decides when it is over.
  let end = (_result: string): void => undefined
  let tell = (_done: number, _total: number): void => undefined
  const work = longTask('Export as PDF', task => {
    tell = task.tell
    return new Promise<string>(resolve => (end = resolve))
  })
  act(() => tell(2, 9))
  // Work that has only just begun shows no card yet; 600 ms later it is there, and 2 done of 9
  // reads as "3 of 9".
  expect(text()).toBe('')
  await wait(600)
  expect(text()).toBe('Export as PDF3 of 9Stop')
  // The user is asked for a place.
  act(() => tell(9, 9))
  // With all steps done the card is expected to go, although the promise of the work is still
  // open.
  await wait(600)
  expect(text()).toBe('')
  act(() => host.progress({ done: 0, total: 0 }))
  await wait(600)
  expect(text()).toBe('Export as PDFPreparing the document…Stop')
  act(() => host.progress(null))
  // The ending appears at once, without the wait that the progress card has, and before the work
  // itself has resolved.
  act(() => host.files(['/home/ana/Matter 7/Lease.pdf']))
  expect(text()).toBe('“Lease.pdf” has been saved in “Matter 7”.Show in folder')
  fireEvent.click(screen.getByText('Show in folder'))
  expect(host.showMade).toHaveBeenCalledOnce()
  await act(async () => end('done'))
  expect(await work).toBe('done')
  // Longer than the 10 seconds of READING_MS, after which the ending is forgotten.
  await wait(11_000)
  expect(text()).toBe('')
})

test('what the host does for one step of the work hides nothing of how far the whole is', async () => {
  let end = (_result: string): void => undefined
  const work = longTask('Several in a PDF', task => {
    task.tell(1.5, 4)
    return new Promise<string>(resolve => (end = resolve))
  })
  await wait(600)
  // Taken for the whole work, the first would read as "Preparing the document…" and the null would
  // remove the card. The task's own 1.5 of 4 has to stay on show as "2 of 4" both times.
  for (const progress of [{ done: 0, total: 0 }, null]) {
    act(() => host.progress(progress))
    await wait(600)
    expect(text()).toBe('Several in a PDF2 of 4Stop')
  }
  await act(async () => end('done'))
  await work
  await wait(600)
  expect(text()).toBe('')
})

test('who stops it goes on at once, and nothing more comes of it', async () => {
  let signal = AbortSignal.abort()
  const work = longTask('Print', task => {
    signal = task.signal
    task.tell(0, 0)
    // Never resolves, so `work` can only settle because the user stops it.
    return new Promise<string>(() => undefined)
  })
  await wait(2_000)
  // A second task does not replace the first: the user gets a message that names the one still
  // running.
  await act(() => longTask('Export as PDF', async () => tellEnding('never')))
  expect(text()).toContain('“Print” is still running.')
  fireEvent.click(screen.getByText('OK'))
  fireEvent.click(screen.getByText('Stop'))
  // Stopping does three things: the caller gets undefined, the signal given to the work is
  // aborted, and the host is told once.
  expect([await work, signal.aborted, host.stopTask.mock.calls.length]).toEqual([undefined, true, 1])
  await wait(600)
  expect(text()).toBe('')
})

test('who wishes to print again while the printers are asked is told once that there is none', async () => {
  let answer = (_mayPrint: boolean): void => undefined
  // The answer stays open until the test gives it, so that both wishes fall into the same
  // question.
  host.mayPrint.mockImplementation(() => new Promise(resolve => (answer = resolve)))
  const print = vi.fn(async () => undefined)
  const wishes = [output('print', print), output('print', print)]
  expect(host.mayPrint).toHaveBeenCalledOnce()
  answer(false)
  await Promise.all(wishes)
  // The earlier question is settled, so this wish asks anew and puts a new resolve function into
  // `answer`. It is the only one of the three that prints.
  const later = output('print', print)
  answer(true)
  await later
  expect(print).toHaveBeenCalledOnce()
})

test('letters that are typed while the document must stay as it is wait for it, and Escape stops the work', async () => {
  const told: string[] = []
  for (const name of [KEEPS_KEYS, TAKES_KEYS]) window.addEventListener(name, () => told.push(name))
  let end = (_result: string): void => undefined
  const begin = (): Promise<string | undefined> =>
    longTask(
      'Export as PDF',
      ({ tell }) => {
        tell(0, 0)
        return new Promise<string>(resolve => (end = resolve))
      },
      { isModal: true },
    )
  const work = begin()
  await wait(600)
  // "Shift" is no single character, "R" tells KEEPS_KEYS, and "e" finds that already told.
  for (const key of ['Shift', 'R', 'e']) fireEvent.keyDown(screen.getByText('Stop'), { key })
  expect(told).toEqual([KEEPS_KEYS])
  await act(async () => end('done'))
  expect(await work).toBe('done')
  // The dialog is gone with the end of the work, and its cleanup lets the letters through.
  expect(told).toEqual([KEEPS_KEYS, TAKES_KEYS])

  const stopped = begin()
  await wait(600)
  fireEvent.keyDown(screen.getByText('Stop'), { key: 'Escape' })
  // A browser sends `cancel` to an open dialog on Escape; a key event made by hand does not bring
  // that about, so the test sends it.
  await act(async () => fireEvent(screen.getByRole('dialog'), new Event('cancel', { cancelable: true })))
  expect(await stopped).toBeUndefined()
  // Escape is no letter: nothing was kept this time, so there is nothing to release either.
  expect(told).toHaveLength(2)
})
