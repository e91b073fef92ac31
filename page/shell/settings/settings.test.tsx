// @vitest-environment happy-dom
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DocumentDefaults } from '../../../common/service-input'
import { drawForTests } from '../../../test/fakes/react-page'
import { LocaleProvider } from '../../strings'
import { AccountProvider } from '../account/account'
import { mockMain, unmockMain } from '../mock'
import { SettingsDialog, type SettingsDialogProps } from './SettingsDialog'

beforeEach(() => mockMain(0))
afterEach(unmockMain)
drawForTests()

function open(first: SettingsDialogProps['first']): void {
  render(
    <LocaleProvider initial="en">
      <AccountProvider>
        <SettingsDialog first={first} onClose={() => undefined} />
      </AccountProvider>
    </LocaleProvider>,
  )
}

test('what is typed before the stored look has come stays, and does not replace the rest of it', async () => {
  // Assigned when the pane asks, so the test decides when the stored look arrives.
  let answer: (stored: DocumentDefaults) => void
  kestroDocumentDefaults.get = () => new Promise(resolve => (answer = resolve))
  const store = vi.fn(async () => true)
  kestroDocumentDefaults.set = store
  open('documents')
  const size = await screen.findByRole('textbox', { name: 'Font size (pt)' })
  fireEvent.change(size, { target: { value: '14' } })
  const save = screen.getByRole('button', { name: 'Save' })
  // Something is typed, but saving must wait: what is stored is still unknown, and a save would
  // replace it unseen.
  expect(save).toHaveProperty('disabled', true)
  await act(async () => answer({ font: 'Georgia', sizeHalfPoints: 24, margins: { left: 1701 } }))
  // To another section and back. Activity hides the pane without removing it, so size is still the
  // same element and keeps its text.
  fireEvent.click(screen.getByRole('button', { name: 'General' }))
  fireEvent.click(screen.getByRole('button', { name: 'Documents' }))
  expect(size).toHaveProperty('value', '14')
  fireEvent.click(save)
  await screen.findByText('Saved')
  // 14 points replace the 24 half-points by 28. The font and the margin come from the late answer;
  // 1701 twips are shown as 3 cm and turn into 1701 again.
  expect(store).toHaveBeenCalledWith({ font: 'Georgia', sizeHalfPoints: 28, margins: { left: 1701 } })
})

test('what is typed while the rest is saved is still to be saved', async () => {
  let answer: (isStored: boolean) => void
  kestroDocumentDefaults.set = () => new Promise(resolve => (answer = resolve))
  open('documents')
  const size = await screen.findByRole('textbox', { name: 'Font size (pt)' })
  fireEvent.change(size, { target: { value: '14' } })
  const save = screen.getByRole('button', { name: 'Save' })
  // Saving is possible once the stored look has been answered, which takes a moment even with the
  // mock.
  await waitFor(() => expect(save).toHaveProperty('disabled', false))
  fireEvent.click(save)
  // Typed between the click and the answer, so the draft is no longer the one that was sent.
  fireEvent.change(size, { target: { value: '15' } })
  await act(async () => answer(true))
  // 15 is still there and can be saved; had the draft been emptied, the field would have gone back
  // to the stored 14.
  expect([size, save]).toMatchObject([{ value: '15' }, { disabled: false }])
})

test('a choice about scans that could not be stored is not shown as made', async () => {
  // The store rejects, which is another way to fail than an answer of false.
  kestroScan.set = async () => Promise.reject(new Error('no space left'))
  vi.spyOn(console, 'error').mockReturnValue()
  open('account')
  const choice = await screen.findByRole('combobox', { name: 'Scanned documents' })
  fireEvent.click(choice)
  fireEvent.click(screen.getByRole('option', { name: 'Ask before sending' }))
  await screen.findByText('The settings could not be saved.')
  // Looked at after the message has come, when the failure has been dealt with: the choice shows
  // its former option, not the one clicked.
  expect(choice.textContent).toBe('Send to Tarvon when opened')
})
