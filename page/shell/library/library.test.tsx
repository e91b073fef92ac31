// @vitest-environment happy-dom
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { LibrarySearchResult } from '../../../main/service/records/drafting'
import { drawForTests } from '../../../test/fakes/react-page'
import { LocaleProvider } from '../../strings'
import { AccountProvider } from '../account/account'
import { mockMain, tellSignIn, unmockMain } from '../mock'
import { LibraryView } from '.'

// Drives the library view as a user would, against the main process mocked in the page. The bridge
// objects are put on the global scope before each test and taken off after it. `show` replaces
// just the search call with a spy that gives a fixed answer, then signs in and renders.
beforeEach(() => mockMain(0))
afterEach(unmockMain)
drawForTests()

function show(answer: LibrarySearchResult) {
  const search = vi.fn(async () => answer)
  kestroDocs.librarySearch = search
  // Told before rendering, when the view is not listening yet: the mock remembers it, and
  // `authStatus` answers from that.
  tellSignIn({ phase: 'success', user: { id: 7 } })
  render(
    <LocaleProvider initial="en">
      <AccountProvider>
        <LibraryView />
      </AccountProvider>
    </LocaleProvider>,
  )
  return search
}

const submit = async (query: string): Promise<void> => {
  // Waits for the field, which is not there until the account is known to be signed in.
  const field = await screen.findByRole('searchbox')
  fireEvent.change(field, { target: { value: query } })
  fireEvent.submit(field)
}

test('another scope searches again for what was found last, and a court hides the documents of others alone', async () => {
  // The space after "Lisbon" must be trimmed for the option to be found by its name, and the
  // second record has no score.
  const hits = [
    { documentId: 'd1', title: 'Penalty reduced', courtInstance: 'Lisbon ', score: 0.125 },
    { documentId: 'd2', title: 'Penalty upheld', courtInstance: 'Porto', matchType: 'vector' },
  ]
  const search = show({ ok: true, value: { hits, clauses: [{ id: 'c', documentId: 'd2', content: 'Ten percent.', similarity: 0.5 }] } })
  fireEvent.click(await screen.findByRole('button', { name: 'Mine and the firm’s' }))
  await submit(' pe ')
  screen.getByText('Three characters at least — describe the clause in words, not by name.')
  expect(search).not.toHaveBeenCalled()
  await submit(' penalty ')
  await screen.findByText('Found: 3')
  expect(search).toHaveBeenLastCalledWith({ query: 'penalty', onlyMine: true, limit: 20 })
  screen.getByText('relevance 0.13')

  fireEvent.click(screen.getByRole('combobox', { name: 'Any court or authority' }))
  fireEvent.click(screen.getByRole('option', { name: 'Lisbon' }))
  screen.getByText('Found: 2')
  expect(screen.queryByText('Penalty upheld')).toBe(null)
  screen.getByText('Ten percent.')

  // The field says "rent" now, yet the scope must search for "penalty". The count of 3 afterwards
  // shows that the new answer has also undone the choice of court.
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'rent' } })
  fireEvent.click(screen.getByRole('button', { name: 'The whole library' }))
  await waitFor(() => expect(search).toHaveBeenLastCalledWith({ query: 'penalty', onlyMine: false, limit: 20 }))
  await screen.findByText('Found: 3')
})

test('a failure says what to do, in place of the results', async () => {
  show({ ok: false, code: 'offline' })
  await submit('penalty')
  await screen.findByText('The service did not answer. Check the connection.')
})
