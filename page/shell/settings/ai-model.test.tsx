// @vitest-environment happy-dom
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AI_PROVIDERS } from '../../../common'
import { drawForTests } from '../../../test/fakes/react-page'
import { LocaleProvider } from '../../strings'
import { mockMain, unmockMain } from '../mock'
import { SettingsDialog } from './SettingsDialog'

beforeEach(() => mockMain(0))
afterEach(unmockMain)
drawForTests()

function open(): void {
  render(
    <LocaleProvider initial="en">
      <SettingsDialog first="aiModel" onClose={() => undefined} />
    </LocaleProvider>,
  )
}

// The list of providers is left as mockMain gives it, and only the answer of the try is replaced.
test('where the brand offers its service alone, the user can only try it', async () => {
  vi.spyOn(ruVadaze, 'testAiSettings').mockResolvedValue({ ok: false, error: 'Sign in first.' })
  open()
  fireEvent.click(await screen.findByRole('button', { name: 'Test' }))
  await screen.findByText('Sign in first.')
  // By now the answer has been drawn, so the pane is there, and a missing text field is not one
  // that is merely late.
  expect(screen.queryByRole('textbox')).toBe(null)
})

test('a provider of the user’s own is stored with its key, model and address, and tried as it is stored', async () => {
  // Set before open(), so that the pane finds the full list however early it asks. The copy keeps
  // the shared constant out of its hands.
  vi.spyOn(ruVadaze, 'getAiProviders').mockReturnValue([...AI_PROVIDERS])
  const store = vi.spyOn(ruVadaze, 'setAiSettings')
  const tried = vi.spyOn(ruVadaze, 'testAiSettings')
  open()
  fireEvent.click(await screen.findByRole('combobox', { name: 'Provider' }))
  fireEvent.click(screen.getByRole('option', { name: 'OpenAI' }))
  for (const [field, value] of [
    ['API key', ' k '],
    ['Model', 'gpt-5.5'],
    ['Address', 'https://own.example/v1'],
  ] as const) {
    // Typed in and then left, as a user does it. The key goes in as ' k ' and is expected in the
    // store as 'k'.
    fireEvent.change(screen.getByLabelText(field), { target: { value } })
    fireEvent.blur(screen.getByLabelText(field))
  }
  const stored = { provider: 'openai', providers: { openai: { apiKey: 'k', model: 'gpt-5.5', baseUrl: 'https://own.example/v1' } } }
  // The last call counts: earlier ones may hold fewer fields, but this one must have all three
  // together.
  expect(store).toHaveBeenLastCalledWith(stored)
  fireEvent.click(screen.getByRole('button', { name: 'Test' }))
  await screen.findByText('The assistant answers.')
  await waitFor(() => expect(tried).toHaveBeenCalledWith(stored))
})
