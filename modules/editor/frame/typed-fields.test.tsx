// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { LocaleProvider } from '../../../page/strings'
import { AppliedText } from '../../../page/ui'
import { LEADS_AWAY } from '../../../runtime/page-keys'
import { drawForTests } from '../../../test/fakes/react-page'
import { commandsOf } from '../commands/commands'
import { Store } from '../store'
import { EDITOR_STRINGS } from '../strings'
import { EditorFrame } from './EditorFrame'

drawForTests()

test('what stands in a field is taken before a key saves or closes the document', () => {
  const apply = vi.fn()
  // The expectation stands inside the command, because the order matters: the text must have been
  // applied by the time that saving begins, and a look afterwards could not tell which came first.
  const save = vi.fn(() => expect(apply).toHaveBeenLastCalledWith('12'))
  const commands = commandsOf(EDITOR_STRINGS, new Store({}), { save: { text: 'save', shortcut: 'Control+S', run: save } })
  render(
    <LocaleProvider initial="en">
      <EditorFrame commands={commands}>
        <AppliedText value="" onApply={apply} />
      </EditorFrame>
    </LocaleProvider>,
  )
  const field = screen.getByRole('textbox')
  field.focus()
  fireEvent.change(field, { target: { value: '12' } })
  // Nothing in the test takes the focus from the field, so it is the key that has to bring "12" to
  // `apply`.
  fireEvent.keyDown(field, { key: 's', code: 'KeyS', ctrlKey: true })
  expect(save).toHaveBeenCalledOnce()
  fireEvent.change(field, { target: { value: '13' } })
  // No key is pressed this time: the event on the window alone has to have "13" applied.
  fireEvent(window, new Event(LEADS_AWAY))
  expect(apply).toHaveBeenLastCalledWith('13')
})
