// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useContext } from 'react'
import { expect, test, vi } from 'vitest'
import type { Lang } from '../../common'
import { drawForTests } from '../../test/fakes/react-page'
import { LocaleContext, LocaleProvider } from '../strings'
import {
  ConfirmDialog,
  Dialog,
  Dropdown,
  FormDialog,
  PasswordField,
  MenuButton,
  MenuItem,
  NumberField,
  Button,
  installPopoverDismiss,
  installScreenTips,
} from '.'

drawForTests()

// The button stands first on purpose: a dialog that simply took its first control would put the
// focus on Book. The field asks for it with `autoFocus`.
test('a dialog begins in the field that it has chosen itself, also behind another control', async () => {
  render(
    <Dialog title="Source" onClose={() => undefined}>
      <button type="button">Book</button>
      <input aria-label="Author" autoFocus />
    </Dialog>,
  )
  await act(() => new Promise(resolve => setTimeout(resolve, 50)))
  expect(document.activeElement).toBe(screen.getByRole('textbox', { name: 'Author' }))
})

test('screen tips wait, follow one another quickly, and stay away after a press', () => {
  vi.useFakeTimers()
  const [first, second] = ['Bold', 'Italic'].map(tip => {
    const element = document.body.appendChild(document.createElement('button'))
    element.dataset.tip = tip
    return element
  })
  const uninstall = installScreenTips(document)
  const shown = (): string | undefined => document.querySelector('[role=tooltip][data-shown]')?.textContent
  // Moves the fake clock on and then reads the tip, so two calls in a row check both sides of a
  // limit: 499 ms is too early, one more is enough.
  const after = (ms: number): string | undefined => (vi.advanceTimersByTime(ms), shown())

  fireEvent.pointerOver(first!)
  expect([after(499), after(1)]).toEqual([undefined, 'Bold'])
  // The first tip is still visible here, so leaving it opens the warm window and the second needs
  // 100 ms instead of 500.
  fireEvent.pointerOver(second!)
  expect([after(99), after(1)]).toEqual([undefined, 'Italic'])
  // The 5000 ms of automatic hiding run from the moment the tip appears, not from the moment the
  // pointer arrives.
  expect([after(4999), after(1)]).toEqual(['Italic', undefined])

  fireEvent.pointerOver(first!)
  after(500)
  fireEvent.pointerDown(first!)
  // The pointer comes over the pressed element again without having been elsewhere, so no timer is
  // started, however long the wait.
  fireEvent.pointerOver(first!)
  expect(after(2000)).toBe(undefined)
  fireEvent.pointerOver(second!)
  // The full delay applies again: the press ended the warm window, and the 2000 ms since would
  // have outlasted it anyway.
  expect([after(499), after(1)]).toEqual([undefined, 'Italic'])

  uninstall()
  expect(document.querySelector('[role=tooltip]')).toBe(null)
  first!.remove()
  second!.remove()
})

test('a popover closes on a press beside it and in another page, and frees the title band while it is open', () => {
  const [inside, outside] = [document.createElement('div'), document.createElement('div')]
  document.body.append(inside, outside)
  const pressesElsewhere = new Set<() => void>()
  // Stands in for the bridge object. Its name is among those that the dismissal looks up on the
  // global object, and the set shows who is still subscribed.
  vi.stubGlobal('ruVadazeTabs', {
    onChromePressed: (handler: () => void) => {
      pressesElsewhere.add(handler)
      return () => pressesElsewhere.delete(handler)
    },
  })
  const close = vi.fn()
  const isBandFree = (): boolean => document.documentElement.classList.contains('dovetrail-popover-open')
  // The two differ in kind: the first has an inside and listens for `pointerdown`, the second has
  // none and listens for `mousedown`. The second is there to keep the count of open popovers above
  // zero.
  const uninstall = [installPopoverDismiss(close, { inside: () => [inside] }), installPopoverDismiss(() => undefined)]
  fireEvent.pointerDown(inside)
  expect(close).toHaveBeenCalledTimes(0)
  fireEvent.pointerDown(outside)
  fireEvent.blur(window)
  for (const press of pressesElsewhere) press()
  // One call each for the press outside, the window's blur and the press in another page. The
  // press inside added none.
  expect(close).toHaveBeenCalledTimes(3)
  uninstall[0]!()
  // Ending the same watch twice must count once. Otherwise the count would go from 2 to 0 and the
  // class would vanish while the second popover is still open.
  uninstall[0]!()
  expect(isBandFree()).toBe(true)
  uninstall[1]!()
  expect(isBandFree()).toBe(false)
  expect(pressesElsewhere.size).toBe(0)
  inside.remove()
  outside.remove()
})

test('a menu goes when its button scrolls away, and stays when the document below the toolbar goes on', async () => {
  render(
    <>
      <div data-testid="document" />
      <div data-testid="panel">
        <MenuButton button={<Button>Insert</Button>}>
          <MenuItem onPick={() => undefined}>Picture</MenuItem>
        </MenuButton>
      </div>
    </>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Insert' }))
  await screen.findByRole('menu')
  // This element is a sibling of the panel and does not contain the button, so its scrolling
  // leaves the button where it is.
  fireEvent.scroll(screen.getByTestId('document'))
  expect(screen.queryByRole('menu')).not.toBe(null)
  fireEvent.scroll(screen.getByTestId('panel'))
  expect(screen.queryByRole('menu')).toBe(null)
})

test('a dropdown is used by keyboard, and its Escape leaves the dialog around it open', async () => {
  const [onPick, onClose] = [vi.fn(), vi.fn()]
  render(
    <Dialog title="Settings" onClose={onClose}>
      <Dropdown
        value="b"
        options={['a', 'b', 'c'].map(value => ({ value, label: value.toUpperCase(), disabled: value === 'c' }))}
        onPick={onPick}
      />
    </Dialog>,
  )
  const button = await screen.findByRole('combobox', { name: 'B' })
  const press = (...keys: string[]): void => keys.forEach(key => fireEvent.keyDown(button, { key }))
  const isOpen = (): boolean => screen.queryByRole('listbox') !== null
  // Below `b` there is just the disabled `c`, so Enter has nothing to pick and the list stays
  // open.
  press('ArrowDown', 'ArrowDown', 'Enter')
  expect([onPick.mock.calls, isOpen()]).toEqual([[], true])
  // The first Escape is used up by the list. The one at the end of the test finds the list closed
  // and reaches the dialog.
  press('Escape')
  expect([isOpen(), onClose.mock.calls]).toEqual([false, []])
  press(' ', 'Home', 'Enter')
  expect([onPick.mock.calls, isOpen()]).toEqual([[['a']], false])
  // The test never hands a pick back as `value`, so the dropdown still stands at `b` and the
  // letter has to move it to `a`.
  press(' ', 'a', 'Enter')
  expect(onPick.mock.calls).toEqual([['a'], ['a']])
  // Letters open the list too. Ctrl+A, with which one begins in a field, is not for the document.
  press('a')
  // `fireEvent` answers false when a handler has prevented the default action, here the browser's
  // selecting of everything.
  expect(fireEvent.keyDown(button, { key: 'a', ctrlKey: true })).toBe(false)
  press('Enter')
  expect(onPick.mock.calls).toEqual([['a'], ['a'], ['a']])
  // So does a double click, with which one begins in a field, too.
  for (const detail of [1, 2]) fireEvent.click(button, { detail })
  // The second click of a double click carries `detail` 2 and must not close what the first has
  // opened. The single click after it does close the list.
  expect(isOpen()).toBe(true)
  fireEvent.click(button, { detail: 1 })
  expect(isOpen()).toBe(false)
  press('Escape')
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('a dialog ends with a press beside it, but not with the one that has brought it', async () => {
  const onClose = vi.fn()
  render(
    <Dialog title="Names" onClose={onClose}>
      This is no name.
    </Dialog>,
  )
  await act(() => new Promise(resolve => setTimeout(resolve, 50)))
  const beside = document.querySelector('.ui-backdrop')!
  // The browser would give the keys to what lies there.
  expect(fireEvent.mouseDown(beside)).toBe(false)
  // A click without a `pointerdown` on the backdrop is the tail of a press that began before the
  // dialog was there. With its own `pointerdown` it closes the dialog.
  fireEvent.click(beside)
  expect(onClose).not.toHaveBeenCalled()
  fireEvent.pointerDown(beside)
  fireEvent.click(beside)
  expect(onClose).toHaveBeenCalledOnce()
})

test('Enter takes what a dialog holds, also for who has clicked beside its fields', () => {
  const onSubmit = vi.fn()
  const draw = (isIncomplete: boolean) => (
    <FormDialog title="Sign" cancelLabel="No" submitLabel="Use" isIncomplete={isIncomplete} onCancel={() => undefined} onSubmit={onSubmit}>
      <canvas />
    </FormDialog>
  )
  const { rerender } = render(draw(true))
  // The key goes to the dialog itself rather than to a field, as it does when the focus is in none
  // of them.
  const press = () => fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Enter' })
  press()
  expect(onSubmit).not.toHaveBeenCalled()
  rerender(draw(false))
  press()
  expect(onSubmit).toHaveBeenCalledTimes(1)
})

test('a refused password is selected each time, so that the next one takes its place', () => {
  const draw = (isRefused: boolean) => <PasswordField isRefused={isRefused} defaultValue="wrong" aria-label="Password" />
  const { rerender } = render(draw(false))
  const field = screen.getByLabelText<HTMLInputElement>('Password')
  for (let attempt = 0; attempt < 2; attempt++) {
    // Puts the caret behind the five letters of "wrong", so a selection from 0 to 5 can come from
    // nothing but the refusal. The second round shows that a later refusal selects again.
    field.setSelectionRange(5, 5)
    rerender(draw(false))
    expect(field.selectionStart).toBe(5)
    rerender(draw(true))
    expect([field.selectionStart, field.selectionEnd]).toEqual([0, 5])
  }
})

test('what a dialog has to say is spoken with its title', () => {
  render(
    <>
      <Dialog title="Failed" onClose={() => undefined}>
        The disk is full.
      </Dialog>
      <ConfirmDialog title="Delete?" cancelLabel="No" confirmLabel="Yes" onCancel={() => undefined} onConfirm={() => undefined}>
        <p>It is gone for good.</p>
      </ConfirmDialog>
    </>,
  )
  // `hidden` also finds dialogs that are kept from assistive technology, which may happen to one
  // of two that are open together.
  const spoken = screen.getAllByRole('dialog', { hidden: true }).map(dialog => {
    const ids = ['aria-labelledby', 'aria-describedby'].map(name => dialog.getAttribute(name)!)
    return ids.map(id => document.getElementById(id)!.textContent)
  })
  expect(spoken).toEqual([
    ['Failed', 'The disk is full.'],
    ['Delete?', 'It is gone for good.'],
  ])
})

test('the page is out of reach until the last dialog has closed', () => {
  const root = document.body.appendChild(document.createElement('div'))
  root.id = 'root'
  const dialogs = (...titles: string[]) => titles.map(title => <Dialog key={title} title={title} onClose={() => undefined} />)
  const { rerender } = render(dialogs('One', 'Two'), { container: root })
  const isOutOfReach = [root.hasAttribute('inert')]
  // Closes one dialog at a time: with One left the page must stay inert, with none left it must be
  // free again.
  for (const left of [['One'], []]) {
    rerender(dialogs(...left))
    isOutOfReach.push(root.hasAttribute('inert'))
  }
  expect(isOutOfReach).toEqual([true, true, false])
  root.remove()
})

test('a menu item has done its work before the next key, and may give the focus away', async () => {
  const target = document.body.appendChild(document.createElement('input'))
  render(
    <MenuButton button={<Button>File</Button>}>
      <MenuItem onPick={() => target.focus()}>Rename</MenuItem>
    </MenuButton>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'File' }))
  const item = await screen.findByRole('menuitem', { name: 'Rename' })
  // Queued before the click, so this timer runs ahead of any equally short one that the click
  // might start. Work put off that way would come too late for the check.
  const nextTask = new Promise(resolve => setTimeout(resolve))
  fireEvent.click(item)
  await nextTask
  expect(document.activeElement).toBe(target)
  // Gives later tasks their turn too, in case closing the menu hands the focus back to its button.
  await new Promise(resolve => setTimeout(resolve))
  expect(document.activeElement).toBe(target)
  target.remove()
})

test('numbers in fields are written as the language has them that was just chosen', async () => {
  let choose!: (lang: Lang) => Promise<void>
  function Size() {
    // Passes the setter out of the component, so that the test can change the language from
    // outside.
    choose = useContext(LocaleContext).setLang
    return <NumberField aria-label="Size" value={11.5} decimals={1} onApply={() => undefined} />
  }
  render(
    <LocaleProvider initial="pt">
      <Size />
    </LocaleProvider>,
  )
  await act(() => choose('en'))
  // Portuguese writes 11,5 with a comma, so a field that kept its first text would fail here.
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('11.5')
})
