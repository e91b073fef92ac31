// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { drawForTests } from '../../../test/fakes/react-page'
import { playDeck } from '../../../test/fakes/played-deck'
import type { DeckState } from '../../../main/hosts/slides/channels'
import type { SlidesDesk } from '../desk/desk'
import { Store } from '../../editor'
import { deleteSlides } from '../deck/slide-edits'
import { deleteSelected } from '../deck/selected'
import { group } from '../editing/arranging'
import { finishTyping } from '../editing/open-deck'
import { HeldActs } from '../deck/held-acts'
import { nameOf } from '../deck/nodes'
import { FieldText } from './field-text'
import { holdInput } from './held-input'
import { pressKey } from './keys'

drawForTests()

// Both the letter and the key go through holdInput's listeners on the window. They hear each event
// before the field does and stop it while isThere is false.
test('what is written before a new slide is there waits for it, also a letter with its accent, and saving waits for both', async () => {
  const store = new Store({ isThere: false })
  const editor = {
    store,
    held: new HeldActs(() => store.snapshot.isThere),
    queue: { settle: async () => void written.push('saved') },
    commands: { end: async () => undefined },
    // A getter, because holdInput asks again at each event. A plain property would keep the false
    // of the moment the object was made.
    get isThere() {
      return store.snapshot.isThere
    },
  }
  const field = document.body.appendChild(document.createElement('textarea'))
  // With no text open the field's own text is empty, so takeWritten answers whatever stands in the
  // field and then empties it again.
  const fieldText = new FieldText({ store: new Store({ text: undefined }) } as unknown as SlidesDesk['text'])
  const ends = [holdInput({ editor } as unknown as SlidesDesk, field, fieldText), fieldText.showIn(field)]
  const written: string[] = []
  const takeWritten = (): void => void written.push(fieldText.takeWritten(field))
  // Half-composed input is passed over here, as compositionend brings the finished letter. Without
  // that the letter would be counted twice.
  field.addEventListener('input', event => (event as InputEvent).isComposing || takeWritten())
  field.addEventListener('compositionend', takeWritten)

  const compose = (type: string, data: string): void => {
    // Events made by script do not change a field, so the value is set by hand, as an input method
    // would have done before the end of the letter.
    if (type === 'compositionupdate') field.value = data
    field.dispatchEvent(Object.assign(new CompositionEvent(type, { bubbles: true }), { data }))
  }
  compose('compositionstart', '')
  for (const data of ['´', 'É']) compose('compositionupdate', data)
  // Here the letter is taken out of the field and held as text. The field is empty again before
  // the next key comes, so É cannot be mixed up with s.
  compose('compositionend', 'É')
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 's', bubbles: true, cancelable: true }))
  // Not awaited yet: it has to wait for the held letters, and those are let go further down.
  const finished = finishTyping({ editor, text: { settle: async () => undefined } } as unknown as SlidesDesk)
  // One turn of the event loop, in which a save or a letter that did not wait would show up in the
  // list.
  await new Promise(resolve => setTimeout(resolve))
  expect(written).toEqual([])
  // The change reaches the subscriber in holdInput, which calls held.go().
  store.change({ isThere: true })
  await finished
  expect(written).toEqual(['É', 's', 'saved'])
  // The listeners sit on the window, which the tests share, so they would hear the events of later
  // tests too.
  for (const end of ends) end()
})

test('letters after a click on a tool are for the slide, but an open list is searched by them', () => {
  // Nothing has to wait here, so the key is not held and the only effect to look at is where the
  // focus goes. No text event is sent either, which is why the field text can be left undefined.
  const editor = { store: new Store({}), isThere: true, held: new HeldActs(() => true) }
  const bar = document.body.appendChild(document.createElement('div'))
  bar.dataset.region = 'bar'
  const field = document.body.appendChild(document.createElement('textarea'))
  const end = holdInput({ editor } as unknown as SlidesDesk, field, undefined!)
  // A plain button and a closed list give the key away; an open list keeps it.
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

test('a click elsewhere has its turn behind the command and the keys before it', async () => {
  const slides = ['s_1', 's_2'].map(id => ({ id, version: 1 }))
  const { editor } = playDeck({ slides } as DeckState, {})
  await expect.poll(() => editor.isThere).toBe(true)
  document.body.innerHTML =
    '<div class="slide-canvas"><i></i><textarea></textarea></div><div class="slide-list"><b role="option"></b></div>'
  const [element, field, slide] = ['i', 'textarea', 'b'].map(name => document.querySelector<HTMLElement>(name)!)
  // A press that is made again looks up what lies at its point by now. Without a real layout the
  // answer has to be given here. Presses in the slide list skip this and keep their own target.
  document.elementFromPoint = () => element!
  const heard: string[] = []
  // These listeners come after those of holdInput on the window, so they note just what was let
  // through or made again.
  for (const type of ['keydown', 'pointerdown', 'pointerup'])
    document.body.addEventListener(type, event =>
      heard.push(`${(event as KeyboardEvent).key ?? type} ${(event.target as Element).localName}`),
    )
  const end = holdInput({ editor } as unknown as SlidesDesk, field as HTMLTextAreaElement, undefined!)
  const act = (): void => {
    const press = (key: string, target = field!) =>
      target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    press('Delete')
    for (const target of [element!, slide!])
      for (const type of ['pointerdown', 'pointerup']) target.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true }))
    press('ArrowDown', slide)
  }
  // The first run has nothing to wait for and gives the order that the held run must match. Taking
  // the entries out with splice leaves the list empty for the second.
  act()
  const inOrder = heard.splice(0)
  let finish = (): void => undefined
  // The command stays open until finish is called, so the whole second run falls into the wait.
  // Delete is held first, and from then on the presses and the arrow key queue up behind it.
  const command = editor.bring(() => new Promise<void>(resolve => (finish = resolve)))
  act()
  expect(heard).toEqual([])
  finish()
  await command
  await editor.held.end()
  expect(heard).toEqual(inOrder)
  // Spelled out as well, since two equally wrong or empty runs would pass the comparison above.
  expect(inOrder).toEqual(['Delete textarea', 'pointerdown i', 'pointerup i', 'pointerdown b', 'pointerup b', 'ArrowDown b'])
  end()
})

test('cutting and pasting have their turn behind the command before them, and what was cut there is pasted', async () => {
  const { editor } = playDeck({ slides: [{ id: 's_1', version: 1 }] } as DeckState, {})
  await expect.poll(() => editor.isThere).toBe(true)
  document.body.innerHTML = '<textarea></textarea>'
  const field = document.querySelector('textarea')!
  // holdInput takes the focused element, not the target of the event, as the one a clipboard event
  // is for.
  field.focus()
  const tell = (type: string, words = ''): void => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', words)
    field.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }))
  }
  // Plays the browser, which answers a cut asked for by script with a cut event before the call
  // returns.
  document.execCommand = type => {
    tell(type)
    return true
  }
  const heard: string[] = []
  const end = holdInput({ editor } as unknown as SlidesDesk, field, undefined!)
  // Runs when the held cut is made again, and so puts its words on the clipboard later than both
  // pastes were asked for.
  field.addEventListener('cut', ({ clipboardData }) => {
    heard.push('cut')
    clipboardData!.setData('text/plain', 'shape')
  })
  field.addEventListener('paste', ({ clipboardData }) => heard.push(clipboardData!.getData('text/plain')))
  const command = editor.bring(() => new Promise(resolve => setTimeout(resolve)))
  tell('paste', 'letter')
  tell('cut')
  tell('paste', 'letter')
  expect(heard).toEqual([])
  await command
  await editor.held.end()
  // Both pastes carried the same words. The first finds no newer copy than when it was held and
  // keeps its own; the second finds that the cut has come in between and takes that.
  expect(heard).toEqual(['letter', 'cut', 'shape'])
  end()
})

test('keys wait for commands after which something else is selected or shown', async () => {
  const drawing = JSON.stringify({ nodes: [{ type: 'shape', id: 'a', box: {} }] })
  const { editor } = playDeck({ slides: [{ id: 's_1', version: 1 }] } as DeckState, {
    readSlides: async ids => ids.map(id => ({ id, version: 1, drawing })),
    edit: async () => ({ applied: true }),
  })
  await expect.poll(() => editor.isThere).toBe(true)
  editor.select([nameOf(editor.shown!.slide.nodes[0]!)])
  for (const command of [group, deleteSelected, deleteSlides]) {
    const done = command(editor)
    // Checked before anything is awaited: a key pressed right after the command must already find
    // the deck waiting.
    expect(editor.isThere).toBe(false)
    await done
    expect(editor.isThere).toBe(true)
  }
})

test('letters behind a command that waited are for the field that it opens', async () => {
  const { editor } = playDeck({ slides: [{ id: 's_1', version: 1 }] } as DeckState, {})
  await expect.poll(() => editor.isThere).toBe(true)
  document.body.innerHTML = '<textarea></textarea><input>'
  const [field, link] = [document.querySelector('textarea')!, document.querySelector('input')!]
  // Writes into whatever has the focus, as the browser does. The letter a takes another way,
  // straight into the canvas field, because no other field is open then.
  document.execCommand = (_, __, letter) => {
    ;(document.activeElement as HTMLInputElement).value += letter
    return true
  }
  const end = holdInput({ editor } as unknown as SlidesDesk, field, undefined!)
  // Stands for a command that opens a field. It hears the key when it is made again, so b and c,
  // though sent to the textarea, find the input focused at their turn.
  field.addEventListener('keydown', ({ ctrlKey }) => ctrlKey && link.focus())
  field.focus()
  const command = editor.bring(() => new Promise(resolve => setTimeout(resolve)))
  for (const [key, ctrlKey] of [['a'], ['k', true], ['b'], ['c']] as const)
    field.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true, cancelable: true }))
  await command
  await editor.held.end()
  expect([field.value, link.value]).toEqual(['a', 'bc'])
  end()
})

test('an element is deleted behind the letters that were typed before, so undoing brings it back first', async () => {
  const done: string[] = []
  const { editor } = playDeck({ slides: [{ id: 's_1', version: 1 }] } as DeckState, {
    readSlides: async ids => ids.map(id => ({ id, version: 1, drawing: JSON.stringify({ nodes: [{ type: 'shape', id: 'a', box: {} }] }) })),
    edit: async ({ ops }) => {
      done.push((ops[0] as { op: string }).op)
      return { applied: true }
    },
  })
  await expect.poll(() => editor.isThere).toBe(true)
  editor.select([nameOf(editor.shown!.slide.nodes[0]!)])
  // Resolves a timer later, so a deletion that did not wait for it would come first in the list.
  const settle = (): Promise<void> => new Promise(resolve => setTimeout(() => resolve(void done.push('letters'))))
  const desk = { editor, text: { settle }, canvas: new Store({}) } as unknown as SlidesDesk
  pressKey(desk, new KeyboardEvent('keydown', { key: 'Delete' }) as unknown as Parameters<typeof pressKey>[1])
  await editor.commands.end()
  expect(done).toEqual(['letters', 'deleteElement'])
})

// Times are counted from the last step forward, not from when the keys were held. Two waits of 3
// seconds and one of 4 make 10 seconds in all without giving up; 6 seconds without any news do.
test('a long row of keys on a slow machine waits for each command in turn, and only what never comes is not waited for', async () => {
  vi.useFakeTimers()
  let isThere = false
  const done: string[] = []
  const held = new HeldActs(() => isThere)
  // Advancing by nothing lets pending promises and due timers run, so the next act has had its
  // chance before the count is checked.
  const come = async (): Promise<void> => {
    isThere = true
    held.go()
    await vi.advanceTimersByTimeAsync(0)
  }
  for (const name of ['new slide', 'picture', 'letter'])
    held.hold(() => {
      // Each act makes the deck wait again, as a command would, so one go() may release just one
      // of them.
      isThere = false
      done.push(name)
    })
  for (const count of [1, 2]) {
    await vi.advanceTimersByTimeAsync(3_000)
    await come()
    expect(done).toHaveLength(count)
  }
  // 4 seconds after the second act the third is still held; 2 more and it goes ahead though
  // isThere is still false.
  await vi.advanceTimersByTimeAsync(4_000)
  expect(done).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(2_000)
  expect(done).toHaveLength(3)
})
