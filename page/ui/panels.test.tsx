// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { createI18n } from '../../common'
import { drawForTests } from '../../test/fakes/react-page'
import { ColourPalette, NumberField, Segments, ThumbnailList } from '.'
import { colourName } from './colour-names'
import { COLOUR_WORDS } from './colour-words'
import { hexOf, hsvOf } from './colours'

drawForTests()

test('a number applies with Enter and on leaving, in the units that people type; Escape restores it', () => {
  // What was applied, in order; undefined stands for a cleared field.
  const applied: (number | undefined)[] = []
  function Width() {
    const [value, setValue] = useState<number | undefined>(2.5)
    // Serves onApply and onClear alike: clearing calls it without an argument, which records
    // undefined.
    const change = (next?: number): void => (applied.push(next), setValue(next))
    return <NumberField aria-label="Width" value={value} unit="cm" least={0} most={50} step={0.5} onApply={change} onClear={change} />
  }
  render(<Width />)
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Width' })
  const type = (value: string): boolean => fireEvent.change(field, { target: { value } })
  const press = (key: string): boolean => fireEvent.keyDown(field, { key })

  // Each text is converted to the field's centimetres: 25 mm is 25 × 1 / 10 = 2.5, and 72 pt is
  // one inch, 2.54. The attribute is null, not "false", because an accepted text leaves it out.
  for (const [text, number] of [
    ['3,25', 3.25],
    ['25 mm', 2.5],
    ['1in', 2.54],
    ['72 pt', 2.54],
    ['.5 cm', 0.5],
    ['', undefined],
  ] as const) {
    type(text)
    press('Enter')
    expect([applied.at(-1), field.getAttribute('aria-invalid')], text).toEqual([number, null])
  }
  // Leaving applies 4, and the arrow then adds one step of 0.5 to that.
  type('4')
  fireEvent.blur(field)
  press('ArrowUp')
  // The splice also empties the list, so that the check after Escape can show that no refused text
  // was applied.
  expect(applied.splice(0).slice(-2)).toEqual([4, 4.5])

  // No number, above the most, below the least, and a unit that cannot be converted to
  // centimetres.
  for (const text of ['wide', '51', '-1', '3 kg']) {
    type(text)
    press('Enter')
    expect(field.getAttribute('aria-invalid'), text).toBe('true')
  }
  press('Escape')
  expect([field.value, applied]).toEqual(['4.5', []])
  // The second one is for whatever is around the field.
  expect(press('Escape')).toBe(true)
})

test('what is typed after Enter replaces the number, also when that is shown late', () => {
  // The handler ignores the number, so the field shows the old one until a rerender brings the new
  // one.
  const field = (value: number) => <NumberField aria-label="Width" value={value} onApply={() => undefined} />
  const { rerender } = render(field(2))
  const input = screen.getByRole<HTMLInputElement>('textbox', { name: 'Width' })
  const selected = (): string => input.value.slice(input.selectionStart!, input.selectionEnd!)
  // The focus must be real, since the field selects its text again only while it is the active
  // element.
  act(() => input.focus())
  fireEvent.change(input, { target: { value: '4300' } })
  fireEvent.keyDown(input, { key: 'Enter' })
  // Enter has dropped the draft, so the old 2 is back and selected; typing would replace it.
  expect(selected()).toBe('2')
  rerender(field(4300))
  expect(selected()).toBe('4300')
})

test('a choice in sight is walked through by arrow keys, and skips what does not apply', () => {
  const onPick = vi.fn()
  const options = ['a', 'b', 'c'].map(value => ({ value, label: value, isDisabled: value === 'c' }))
  render(<Segments label="Fill" value="a" options={options} onPick={onPick} />)
  fireEvent.keyDown(screen.getByRole('radio', { name: 'a' }), { key: 'ArrowRight' })
  fireEvent.keyDown(screen.getByRole('radio', { name: 'a' }), { key: 'End' })
  fireEvent.click(screen.getByRole('radio', { name: 'c' }))
  // Exactly one call: neither End, with the last option disabled, nor the click on that option may
  // add another.
  expect(onPick.mock.calls).toEqual([['b']])
})

test('a palette is one stop for the Tab key, with arrows in both directions; any other colour can be typed', () => {
  const [onPick, onPickOther] = [vi.fn(), vi.fn()]
  const colours = ['111111', '222222', '333333', '444444'].map(value => ({ value, css: `#${value}` }))
  // Two columns lay the four swatches out as two rows, so ArrowDown goes from the first to the
  // third.
  render(<ColourPalette groups={[{ label: 'Theme', colours, columns: 2 }]} current="111111" onPick={onPick} onPickOther={onPickOther} />)
  const swatch = (value: string): HTMLElement => screen.getByRole('button', { name: RegExp(value) })
  // The swatches that Tab can reach. There must be one at a time, and it moves along with the
  // focus.
  const stops = (): string[] => colours.map(({ value }) => value).filter(value => swatch(value).tabIndex === 0)
  expect(stops()).toEqual(['111111'])
  fireEvent.keyDown(swatch('111111'), { key: 'ArrowDown' })
  expect([stops(), document.activeElement]).toEqual([['333333'], swatch('333333')])

  // The button is found by its Chinese label; no LocaleProvider surrounds the palette here.
  fireEvent.click(screen.getByRole('button', { name: '其他颜色…' }))
  const code = screen.getByRole('textbox')
  fireEvent.change(code, { target: { value: '#2f6db5' } })
  fireEvent.keyDown(code, { key: 'Enter' })
  fireEvent.click(screen.getByRole('button', { name: 'OK' }))
  // The typed code arrives without "#" and in capitals, and Enter followed by OK reports it only
  // once.
  expect(onPickOther.mock.calls).toEqual([['2F6DB5']])
})

test('colours are called what people call them', () => {
  const translated = createI18n(COLOUR_WORDS)
  // Fixes the language, so that colourName gets a function that takes just key and parameters.
  const names = (lang: 'en' | 'pt', ...colours: string[]): string[] =>
    colours.map(hex => colourName(hex, (key, params) => translated(lang, key, params)))
  // C00000 has a lightness of about 0.38, above the limit of 0.32 for dark, so it is plain red
  // like FF0000.
  expect(names('en', '000000', 'FFFFFF', '7F7F7F', 'F2F2F2', 'C00000', 'FF0000')).toEqual(
    'Black, White, Grey, Light grey, Red, Red'.split(', '),
  )
  // 984807 has an orange hue, but its lightness of about 0.31 is below 0.4, which makes it brown.
  expect(names('pt', '1F3864', '984807', 'FFFF00', '70AD47', '8EB4E3', '7030A0')).toEqual(
    'Azul escuro, Castanho, Amarelo, Verde, Azul claro, Roxo'.split(', '),
  )
})

test('a colour comes back from hue, saturation and brightness as it went', () => {
  // Black, white and primaries cover the special cases of no spread and of each channel being
  // strongest; the others test the rounding.
  const all = ['000000', 'FFFFFF', 'FF0000', '00FF00', '0000FF', '1F5BA8', 'C46210', '7A8591', 'FFFF01', '010203']
  expect(all.map(hex => hexOf(hsvOf(hex)))).toEqual(all)
})

test('the focus stays in the list, on what is shown there, and nobody else loses it to the list', () => {
  // The input beside the list stands for any other place that may hold the focus.
  const list = (pages: readonly string[], current = pages[0]!) => (
    <>
      <ThumbnailList
        label="Pages"
        items={pages}
        keyOf={page => page}
        nameOf={page => page}
        selected={[current]}
        current={current}
        onSelect={() => undefined}
      >
        {page => page}
      </ThumbnailList>
      <input />
    </>
  )
  const { rerender } = render(list(['1', '2', '3']))
  screen.getByRole('option', { name: '1' }).focus()
  // The focused page disappears, and the focus must pass to the new current one, not fall back to
  // the body.
  rerender(list(['2', '3']))
  expect(document.activeElement).toBe(screen.getByRole('option', { name: '2' }))
  // The focused page remains, but another becomes current, and the focus follows it.
  rerender(list(['2', '3', '4'], '4'))
  expect(document.activeElement).toBe(screen.getByRole('option', { name: '4' }))
  screen.getByRole('textbox').focus()
  // The list loses its current page again, but this time the focus is outside and must stay there.
  rerender(list(['3']))
  expect(document.activeElement).toBe(screen.getByRole('textbox'))
})

test('thumbnails are selected as files are, and moved by keys or mouse, also before the list shows the moves before', () => {
  // Moves are collected here while the list keeps being given 1 to 5, so each move must build on
  // the order before it and not on what is shown.
  let order: readonly string[] = ['1', '2', '3', '4', '5']
  function Pages() {
    const [{ keys, current }, setSelected] = useState({ keys: ['1'] as readonly string[], current: '1' })
    return (
      <ThumbnailList
        label="Pages"
        items={['1', '2', '3', '4', '5']}
        keyOf={page => page}
        nameOf={page => page}
        selected={keys}
        current={current}
        onSelect={(next, to) => setSelected({ keys: next, current: to })}
        onMove={arrange => (order = arrange(order))}
      >
        {page => page}
      </ThumbnailList>
    )
  }
  render(<Pages />)
  const page = (name: string): HTMLElement => screen.getByRole('option', { name })
  const selected = (): string =>
    screen
      .getAllByRole('option', { selected: true })
      .map(option => option.textContent)
      .join('')
  // The events of a real click in their order, as the list may react to pressing as well as to
  // clicking.
  const click = (name: string, keys = {}): void => {
    fireEvent.pointerDown(page(name), { button: 0, ...keys })
    fireEvent.pointerUp(page(name), keys)
    fireEvent.click(page(name), keys)
  }
  // Keys are always sent to page 1, yet they act from the current page, as the expected selections
  // show.
  const press = (key: string, keys = {}): boolean => fireEvent.keyDown(page('1'), { key, ...keys })

  // Each row continues from the one before. Shift extends from 2 to 4, and ArrowUp with Shift
  // shrinks that to 2 and 3; Ctrl then adds 5 and takes 3 out. The last row leaves 3 and 4
  // selected for the moves below.
  for (const [act, expected] of [
    [() => click('2'), '2'],
    [() => click('4', { shiftKey: true }), '234'],
    [() => press('ArrowUp', { shiftKey: true }), '23'],
    [() => click('5', { ctrlKey: true }), '235'],
    [() => click('3', { ctrlKey: true }), '25'],
    [() => click('2'), '2'],
    [() => press('End'), '5'],
    [() => press('a', { ctrlKey: true }), '12345'],
    [() => click('3'), '3'],
    [() => click('4', { shiftKey: true }), '34'],
  ] as const) {
    act()
    expect(selected(), act.toString()).toBe(expected)
  }

  const move = (act: () => void): string => {
    act()
    return order.join('')
  }
  const keys = ['ArrowUp', 'ArrowUp', 'ArrowUp', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp']
  // Pages 3 and 4 travel as a block. The third ArrowUp and the fourth ArrowDown change nothing,
  // because the block is already at the end of the list; the last ArrowUp brings back 12345.
  expect(keys.map(key => move(() => press(key, { altKey: true })))).toEqual([
    '13425',
    '34125',
    '34125',
    '13425',
    '12345',
    '12534',
    '12534',
    '12345',
  ])

  // The test environment does no layout, so each page gets a place by hand: page 3 reaches from
  // 300 to 400.
  for (const option of screen.getAllByRole('option')) {
    const top = Number(option.textContent) * 100
    option.getBoundingClientRect = () => new DOMRect(0, top, 100, 100)
  }
  // Presses at the top edge of the named page and moves on the window; the caller decides whether
  // that ends in a drop or in Escape.
  const drag = (name: string, clientY: number, end: () => void): void => {
    fireEvent.pointerDown(page(name), { button: 0, clientY: Number(name) * 100 })
    fireEvent.pointerMove(window, { clientY })
    end()
  }
  const release = (): boolean => fireEvent.pointerUp(window)
  // Dragging 4 takes the selected 3 along: 110 is near the top of page 1, so both go first, and
  // 330 puts them back behind 2. After Escape, even the later release moves nothing. Page 1 is not
  // selected, so it goes to the end alone.
  expect([
    move(() => drag('4', 110, release)),
    move(() => drag('4', 330, release)),
    move(() => drag('4', 590, () => fireEvent.keyDown(window, { key: 'Escape' }))),
    move(release),
    move(() => drag('1', 590, release)),
  ]).toEqual(['34125', '12345', '12345', '12345', '23451'])
})
