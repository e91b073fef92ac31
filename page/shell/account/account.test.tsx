// @vitest-environment happy-dom
import { fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ToldError } from '../../../common'
import type { KestroLoginResult } from '../../../main/service/channels'
import { drawForTests } from '../../../test/fakes/react-page'
import { LocaleProvider } from '../../strings'
import { MessageBox } from '../../ui'
import { mockMain, tellSignIn, unmockMain } from '../mock'
import { AccountProvider } from './account'
import { AccountEntry } from './AccountEntry'

// Mounts the account provider with the entry button and the message box in a simulated DOM, and
// checks what a user would read there. Each test starts with a fresh `mockMain(0)`. `tellSignIn`
// delivers sign-in events, and promises resolved by hand decide which answer comes first, so the
// tests can fix the order of events and answers that the page must cope with.
beforeEach(() => mockMain(0))
afterEach(unmockMain)
drawForTests()

function openPage(): void {
  render(
    <LocaleProvider initial="en">
      <AccountProvider>
        <AccountEntry />
        <MessageBox />
      </AccountProvider>
    </LocaleProvider>,
  )
}

/**
 * The name before ", Settings" changes with the account, so only the end is matched. Being a
 * function, it finds the button as it is now.
 */
const entry = () => screen.getByRole('button', { name: /, Settings$/ })
/**
 * `queryByRole` gives null where `getByRole` would throw, so the tests can assert that the dialog
 * is gone.
 */
const signInDialog = () => screen.queryByRole('dialog', { name: 'Confirm the sign-in in your browser' })
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

/**
 * A timer runs after the promise callbacks that are already queued. Waiting for it gives an
 * unwanted change the chance to appear before a test claims that nothing happened.
 */
const settled = () => new Promise(resolve => setTimeout(resolve))

/**
 * Waits for the code, which reaches the dialog with the `browser-opened` event. Events told
 * afterwards therefore meet a sign-in that is under way.
 */
async function startSignIn(): Promise<void> {
  fireEvent.click(entry())
  fireEvent.click(await screen.findByRole('button', { name: 'Sign in to Tarvon' }))
  await screen.findByText('KX42-7QMP')
}

test('a sign-in tells what hinders it, and can be tried again', async () => {
  openPage()
  await startSignIn()
  // The events build on one another without a restart: `stateAfter` keeps the device limit when an
  // error comes, and the second error replaces the first.
  for (const [event, text] of [
    [{ phase: 'device-limit', limit: 3 }, /limit of linked devices \(3\)\. Remove one/],
    [{ phase: 'error', code: 'denied' }, 'The request was declined in the browser.'],
    [{ phase: 'error', code: 'unsupported' }, /does not support signing in/],
  ] as const) {
    tellSignIn(event)
    await screen.findByText(text)
  }
  // A retry sets the state back to an empty object, which clears both the limit and the error.
  press('Try again')
  await screen.findByText('Waiting for confirmation…')
  press('Open the browser again')
  await waitFor(() => expect(signInDialog()).toBe(null))
  expect(entry().textContent).toBe('Aana.sousa')
})

test('a sign-in that the user gave up stays closed, whatever still arrives of it', async () => {
  const cancel = vi.spyOn(kestroAccount, 'cancelLogin')
  openPage()
  await startSignIn()
  press('Cancel')
  expect(cancel).toHaveBeenCalledOnce()
  // The state is already undefined here, and the provider passes events to `stateAfter` only while
  // there is a sign-in.
  tellSignIn({ phase: 'error', code: 'expired' })
  await settled()
  expect(signInDialog()).toBe(null)
})

test('the first answer about the account does not undo a sign-in that was faster', async () => {
  let answer: (status: KestroLoginResult) => void = () => undefined
  vi.spyOn(kestroAccount, 'authStatus').mockReturnValue(new Promise(resolve => (answer = resolve)))
  openPage()
  // The event comes before the held answer, so `useStatus` no longer counts `loggedIn: false` as
  // news.
  tellSignIn({ phase: 'success', user: { email: 'rui@firm.example' } })
  answer({ loggedIn: false })
  await screen.findByText('rui')
  await settled()
  expect(entry().textContent).toBe('Rrui')
})

test('a sign-out that fails is told, and can be tried again', async () => {
  // Only the first call is rejected; the second sign-out reaches the mock's own `logout`.
  vi.spyOn(kestroAccount, 'logout').mockRejectedValueOnce(new ToldError('The token is still there.'))
  openPage()
  tellSignIn({ phase: 'success', user: { email: 'rui@firm.example' } })
  await screen.findByText('rui')
  fireEvent.click(entry())
  fireEvent.click(await screen.findByRole('button', { name: 'Sign out' }))
  await screen.findByText('The token is still there.')
  press('OK')
  fireEvent.click(await screen.findByRole('button', { name: 'Sign out' }))
  await screen.findByText('Not signed in')
})

test('an address is saved only when the service answers there, and an answer holds for the address that was asked', async () => {
  const set = vi.spyOn(kestroServer, 'set')
  // Holds one resolver for each question, oldest first, so `shift` answers them in the order they
  // were asked.
  const answers: ((isGood: boolean) => void)[] = []
  vi.spyOn(kestroServer, 'test').mockImplementation(() => new Promise(resolve => answers.push(resolve)))
  openPage()
  fireEvent.click(entry())
  const field = await screen.findByRole<HTMLInputElement>('textbox', { name: 'Tarvon server' })
  await waitFor(() => expect(field.value).toBe('https://app.tarvon.example'))
  const save = within(field.form!).getByRole<HTMLButtonElement>('button', { name: 'Save' })
  const type = (value: string) => fireEvent.change(field, { target: { value } })
  // Case, a final slash, a space and a missing scheme do not make an address new; another scheme
  // or an emptied field does.
  for (const [typed, isNew] of [
    ['APP.tarvon.example/ ', false],
    ['http://app.tarvon.example', true],
    ['', true],
  ] as const) {
    type(typed)
    expect(save.disabled, typed).toBe(!isNew)
  }

  type('one.example')
  press('Check')
  // The field changes while the first question is open, so its good answer must not be shown for
  // the second address.
  type('two.example')
  answers.shift()!(true)
  await settled()
  expect(screen.queryByText(/A Tarvon server answers/)).toBe(null)
  fireEvent.click(save)
  answers.shift()!(false)
  await screen.findByText(/No Tarvon server answers there/)
  expect(set).not.toHaveBeenCalled()

  vi.spyOn(console, 'error').mockReturnValue()
  // The service answers well this time, but storing fails; the typed address must stay in the
  // field.
  set.mockRejectedValueOnce(new Error('ENOSPC'))
  fireEvent.click(save)
  answers.shift()!(true)
  await screen.findByText('The settings could not be saved.')
  expect(field.value).toBe('two.example')
  // Boxes that nobody has closed come again in the next test.
  fireEvent.click(screen.getByRole('button', { name: 'OK' }))
})
