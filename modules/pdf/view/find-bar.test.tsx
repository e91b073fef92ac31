// @vitest-environment happy-dom
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { LocaleProvider } from '../../../page/strings'
import { drawForTests } from '../../../test/fakes/react-page'
import { Store } from '../../editor'
import type { PdfDesk } from '../desk/desk'
import { FindBar } from './FindBar'

drawForTests()

/** The bar over a document of so many pages, of which `ask` finds the words. */
function find(ask: (pages: { from: number; to: number }) => Promise<object[]>, pages: number, latest: object = new Store({ count: 0 })) {
  // Has only what this bar is expected to touch, hence the cast through `unknown`. `ask` is the
  // part that differs between the tests; `latest` can be handed in by a test that reports words
  // later.
  const desk = {
    reader: { ask },
    texts: { read: async () => ({ text: 'fee', boxes: Array<number>(12).fill(0) }) },
    view: new Store({ hits: [], hit: -1, page: 0 }),
    scans: { list: async () => [], latest },
    pdf: { pages: Array(pages).fill({}) },
    ownPages: pages,
    marking: { changes: {} },
  } as unknown as PdfDesk
  render(
    <LocaleProvider initial="en">
      <FindBar desk={desk} onClose={() => undefined} />
    </LocaleProvider>,
  )
  // Found by its English placeholder, which is why the locale is fixed above.
  const field = screen.getByPlaceholderText('Find')
  fireEvent.change(field, { target: { value: 'fee' } })
  return field
}

test('a page that cannot be read hides none of the words on others, and the search comes to its end', async () => {
  // Keeps the expected error out of the test output and records it for the check below.
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // Counted from 0, so the damaged page 1 is the 'Page 2' of the message.
  const [damaged, pages] = [1, 20]
  const ask = async ({ from, to }: { from: number; to: number }) => {
    // Fails for the whole range as soon as it contains the damaged page. The 19 hits expected
    // below can only come together if its neighbours are asked for again without it.
    if (from <= damaged && damaged < to) throw new Error('it takes too long')
    return Array.from({ length: to - from }, (_, at) => ({ page: from + at, start: 0, end: 3 }))
  }
  find(ask, pages)
  // One hit a page on 20 pages, less the damaged one, gives '1 of 19'.
  await waitFor(() => expect(screen.getByRole('status').textContent).toBe(`1 of ${pages - 1}`))
  expect(log).toHaveBeenCalledWith('Page 2 could not be searched.', expect.anything())
  log.mockRestore()
})

test('words of a scan that are read after the search are found all the same', async () => {
  const latest = new Store<{ page?: number; count: number }>({ count: 0 })
  // Finds nothing until `latest` has counted a page, as if the words did not exist before.
  const ask = async () => (latest.snapshot.count > 0 ? [{ page: 0, start: 0, end: 3 }] : [])
  find(ask, 1, latest)
  // Waiting for this makes sure that the first search has ended; otherwise the change below could
  // fall into it and prove nothing.
  await waitFor(() => expect(screen.getByRole('status').textContent).toBe('No matches'))
  // Reports page 0 as read, and from now on `ask` has a hit there.
  latest.change({ page: 0, count: 1 })
  await waitFor(() => expect(screen.getByRole('status').textContent).toBe('1 of 1'))
})

test('Enter counts while the pages are still searched', async () => {
  let answer = (): void => undefined
  // Holds back all answers until `answer()` is called. The promise runs its function at once, so
  // `answer` is already the real one when the test needs it.
  const searched = new Promise<void>(resolve => (answer = resolve))
  const ask = async ({ from, to }: { from: number; to: number }) => {
    await searched
    return Array.from({ length: to - from }, (_, at) => ({ page: from + at, start: 0, end: 3 }))
  }
  const field = find(ask, 20)
  // Beyond the pages that are searched together.
  for (let times = 0; times < 17; times++) fireEvent.keyDown(field, { key: 'Enter' })
  // The 17 presses came while no hit was known, so they must have been remembered to count now.
  answer()
  // The first hit is shown without a key, and 17 steps from 1 lead to 18.
  await waitFor(() => expect(screen.getByRole('status').textContent).toBe('18 of 20'))
  for (let times = 0; times < 3; times++) fireEvent.keyDown(field, { key: 'Enter' })
  // Three more steps go 19, 20 and round to 1 again.
  await waitFor(() => expect(screen.getByRole('status').textContent).toBe('1 of 20'))
})
