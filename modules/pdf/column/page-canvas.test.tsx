// @vitest-environment happy-dom
import { render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { LocaleProvider } from '../../../page/strings'
import { drawForTests } from '../../../test/fakes/react-page'
import { Store } from '../../editor'
import type { PdfDesk } from '../desk/desk'
import { PageCanvas } from './PageCanvas'

// Checks that a page whose drawing fails says so on the screen and logs the error once. The desk
// is a stub with just a store of changes and a reader that refuses each request.
drawForTests()

test('a page that cannot be drawn does not look like an empty one', async () => {
  // Keeps the expected error out of the test's output and counts it.
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const reader = { ask: () => Promise.reject(new Error('it takes too long')) }
  const desk = { marking: { store: new Store({ changes: { notes: {} } }) }, reader } as unknown as PdfDesk
  render(
    <LocaleProvider initial="en">
      <PageCanvas desk={desk} page={0} scale={1} urgency={0} />
    </LocaleProvider>,
  )
  // The refusal arrives asynchronously, so the message has to be awaited before the log is
  // counted.
  await screen.findByText('This page could not be shown.')
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
})
