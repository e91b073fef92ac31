// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { LocaleProvider } from '../../../page/strings'
import { drawForTests } from '../../../test/fakes/react-page'
import { commandsOf } from '../commands/commands'
import { Store } from '../store'
import { EDITOR_STRINGS } from '../strings'
import { EditorFrame } from './EditorFrame'

drawForTests()

/** As a search whose pattern is none. */
function Field() {
  // The word lives in state. Drawn anew after a failure, the field begins with an empty word again
  // and no longer throws.
  const [word, setWord] = useState('')
  if (word.includes('-')) throw new Error('invalid pattern')
  return <input value={word} onChange={event => setWord(event.target.value)} />
}

/**
 * Fails at every draw, unlike Field: a second attempt right after the first fails as well, so this
 * part can only be left out.
 */
function Broken(): never {
  throw new Error('no such shape')
}

test('a part that cannot be drawn takes nothing with it: the document stays as it is, and can be saved', async () => {
  // React reports caught errors to the console, and here they are expected.
  vi.spyOn(console, 'error').mockReturnValue()
  const save = vi.fn()
  const commands = commandsOf(EDITOR_STRINGS, new Store({}), { save: { text: 'save', shortcut: 'Control+S', run: save } })
  const page = (isBroken: boolean) => (
    <LocaleProvider initial="en">
      <EditorFrame commands={commands} side={isBroken && <Broken />}>
        <textarea />
        <Field />
      </EditorFrame>
    </LocaleProvider>
  )
  const { rerender } = render(page(false))
  // The element itself is kept, because a textarea that was mounted anew could look the same and
  // would still have lost what was typed. The name hides the global `document` from here on.
  const [document] = screen.getAllByRole('textbox')
  fireEvent.change(document!, { target: { value: 'typed' } })
  const field = (): HTMLInputElement => screen.getAllByRole<HTMLInputElement>('textbox')[1]!
  // The hyphen makes Field throw while it draws.
  fireEvent.change(field(), { target: { value: 'e-mail' } })
  expect([screen.getAllByRole('textbox')[0] === document, field().value, screen.queryByRole('alert')]).toEqual([true, '', null])

  await act(async () => rerender(page(true)))
  expect([screen.getAllByRole('textbox')[0] === document, (document as HTMLTextAreaElement).value]).toEqual([true, 'typed'])
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  fireEvent.keyDown(document!, { key: 's', code: 'KeyS', ctrlKey: true })
  // One call comes from the button, one from the shortcut pressed in the text.
  expect(save).toHaveBeenCalledTimes(2)
})
