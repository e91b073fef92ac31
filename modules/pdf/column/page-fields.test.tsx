// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { LocaleProvider } from '../../../page/strings'
import { drawForTests } from '../../../test/fakes/react-page'
import type { PdfDesk } from '../desk/desk'
import type { FormField } from '../engine/messages'
import { Marking } from '../marking/marking'
import { PageFields } from './PageFields'

// Checks that `PageFields` stores a list's option exactly as the form spells it, blanks included.
// The same steps run for two shapes of field, and the result is read from a real `Marking`.
drawForTests()

/**
 * The second option begins with two blanks and has two more inside; trimming or collapsing them
 * would make the comparison fail.
 */
const LIST: FormField = {
  name: 'courts',
  label: 'Courts',
  kind: 'choice',
  box: [0, 0, 100, 50],
  value: '',
  isChecked: false,
  isReadOnly: false,
  hasLines: true,
  options: ['Braga', '  Porto  II'],
  align: 'start',
}

test('what is chosen from a list keeps its blanks: the form knows it by them', async () => {
  // As browsers have it.
  const valueOf = vi.spyOn(HTMLOptionElement.prototype, 'value', 'get').mockImplementation(function (this: HTMLOptionElement) {
    // Without a `value` attribute an option's value is its text with the blanks collapsed, here
    // "Porto II".
    return this.getAttribute('value') ?? this.textContent.trim().replaceAll(/\s+/g, ' ')
  })
  // Without `chosen` the field stores a single `value`; with it, even empty, a list of `values`.
  for (const [field, filled] of [
    [LIST, { value: '  Porto  II' }],
    [{ ...LIST, chosen: [] }, { values: ['  Porto  II'] }],
  ] as const) {
    const marking = new Marking()
    const reader = { ask: () => Promise.resolve([field]) }
    const desk = { marking, reader, pdf: {}, form: { read: () => Promise.resolve([field]) } } as unknown as PdfDesk
    const { unmount } = render(
      <LocaleProvider initial="en">
        <PageFields desk={desk} index={0} scale={1} />
      </LocaleProvider>,
    )
    const list = await screen.findByRole<HTMLSelectElement>('listbox')
    // Selecting from a script fires no event, so the change is sent by hand.
    list.options[1]!.selected = true
    fireEvent.change(list)
    expect(marking.changes.fields).toEqual({ courts: { kind: 'choice', name: 'courts', ...filled } })
    // A list left over from the first round would make the search by role find two.
    unmount()
  }
  valueOf.mockRestore()
})
