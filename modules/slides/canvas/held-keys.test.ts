// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { drawForTests } from '../../../test/fakes/react-page'
import type { SlidesDesk } from '../desk/desk'
import { Store } from '../../editor'
import { finishTyping } from '../editing/open-deck'
import { FieldText } from './field-text'
import { holdKeys } from './held-keys'

drawForTests()

test('what is written before a new slide is there waits for it, also a letter with its accent, and saving waits for both', async () => {
  const store = new Store({ isThere: false })
  const editor = {
    store,
    heldKeys: undefined,
    queue: { settle: async () => void written.push('saved') },
    commands: { end: async () => undefined },
    // Read from the store at each access, so that one `store.change` both wakes the subscriber in
    // `holdKeys` and lets its `mayPress` pass.
    get isThere() {
      return store.snapshot.isThere
    },
  }
  const field = document.body.appendChild(document.createElement('textarea'))
  const fieldText = new FieldText({ store: new Store({ text: undefined }) } as unknown as SlidesDesk['text'])
  const ends = [holdKeys({ editor } as unknown as SlidesDesk, field, fieldText), fieldText.showIn(field)]
  const written: string[] = []
  const takeWritten = (): void => void written.push(fieldText.takeWritten(field))
  // Held events are stopped at the window in the capture phase and don't get here. What arrives is
  // the `input` that `write` dispatches on replay, which is not composing.
  field.addEventListener('input', event => (event as InputEvent).isComposing || takeWritten())
  field.addEventListener('compositionend', takeWritten)

  const compose = (type: string, data: string): void => {
    if (type === 'compositionupdate') field.value = data
    field.dispatchEvent(Object.assign(new CompositionEvent(type, { bubbles: true }), { data }))
  }
  compose('compositionstart', '')
  for (const data of ['´', 'É']) compose('compositionupdate', data)
  compose('compositionend', 'É')
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 's', bubbles: true, cancelable: true }))
  const finished = finishTyping({ editor, text: { settle: async () => undefined } } as unknown as SlidesDesk)
  // A whole timer turn lets pending promises run, so a save that didn't wait would already show in
  // `written`.
  await new Promise(resolve => setTimeout(resolve))
  expect(written).toEqual([])
  store.change({ isThere: true })
  await finished
  expect(written).toEqual(['É', 's', 'saved'])
  for (const end of ends) end()
})

test('letters after a click on a tool are for the slide, but an open list is searched by them', () => {
  const editor = { store: new Store({}), isThere: true }
  const bar = document.body.appendChild(document.createElement('div'))
  bar.dataset.region = 'bar'
  const field = document.body.appendChild(document.createElement('textarea'))
  // With `isThere` true and nothing held `mustWait` is false, so the missing `fieldText` is never
  // touched.
  const end = holdKeys({ editor } as unknown as SlidesDesk, field, undefined!)
  for (const [attributes, isForSlide] of [
    [{}, true],
    [{ role: 'combobox', 'aria-expanded': 'false' }, true],
    [{ role: 'combobox', 'aria-expanded': 'true' }, false],
  ] as const) {
    const tool = bar.appendChild(document.createElement('button'))
    for (const [name, value] of Object.entries(attributes)) tool.setAttribute(name, value)
    tool.focus()
    tool.dispatchEvent(new KeyboardEvent('keydown', { key: '3', bubbles: true }))
    expect(document.activeElement).toBe(isForSlide ? field : tool)
  }
  end()
})
