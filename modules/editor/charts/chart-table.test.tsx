// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { LocaleProvider } from '../../../page/strings'
import { KEEPS_PRESSES, REFUSES_KEYS, TAKES_KEYS } from '../../../runtime/page-keys'
import { drawForTests } from '../../../test/fakes/react-page'
import { ChartTable } from './ChartTable'

drawForTests()

/**
 * Gives eight text fields, in this order: Fees, Costs, Leeds, 4, 3, Stirling, 6, 5. The tests
 * compare against that order.
 */
const DATA = {
  categories: ['Leeds', 'Stirling'],
  series: [
    { name: 'Fees', values: [4, 6] },
    { name: 'Costs', values: [3, 5] },
  ],
  pointColors: [],
}

/**
 * Plays the host that owns the chart and the cursor. Each change is applied to the latest state,
 * and onEdit returns nothing, so adding a row or series here does not wait for an answer. Colours
 * are emptied after each change, whatever a deletion says of them.
 */
function Chart() {
  const [chart, setChart] = useState<Parameters<Parameters<Parameters<typeof ChartTable>[0]['onEdit']>[0]>[0]>(DATA)
  const [place, setPlace] = useState({ series: 0, row: 0 })
  return (
    <ChartTable
      chart={chart}
      place={place}
      onPlace={setPlace}
      sample={DATA}
      onEdit={change => setChart(now => ({ ...now, ...change(now), pointColors: [] }))}
    />
  )
}

test('a value that cannot be read leaves the old one, and the row and the series with the cursor are deleted', async () => {
  render(
    <LocaleProvider initial="en">
      <Chart />
    </LocaleProvider>,
  )
  const shown = () => screen.getAllByRole<HTMLInputElement>('textbox').map(({ value }) => value)
  // Focus tells the table where the cursor is, which later decides what can be deleted; blur is
  // what applies the typed text.
  const type = (name: string, value: string): void => {
    const field = screen.getByRole('textbox', { name })
    fireEvent.focus(field)
    fireEvent.change(field, { target: { value } })
    fireEvent.blur(field)
  }
  const remove = async (name: string): Promise<void> => {
    // Counted before the click, so that the poll below can tell when the fields have gone.
    const { length } = shown()
    fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
    fireEvent.click(await screen.findByRole('menuitem', { name }))
    await expect.poll(() => shown().length).toBeLessThan(length)
  }
  type('Fees, Stirling', 'seven')
  expect(shown()).toEqual(['Fees', 'Costs', 'Leeds', '4', '3', 'Stirling', '6', '5'])
  // The first value tells what the others are, and takes it back.
  type('Fees, Stirling', '12%')
  // Below the first row a percentage is stored as a plain amount, 0.12, and the series does not
  // become one of shares.
  expect(shown().slice(-5)).toEqual(['4', '3', 'Stirling', '0.12', '5'])
  type('Fees, Leeds', '15%')
  // In the first row it does: 0.15 is stored and shown as 15, and the 0.12 below now shows as 12
  // without having changed.
  expect(shown().slice(-5)).toEqual(['15', '3', 'Stirling', '12', '5'])
  type('Fees, Leeds', '20')
  // A bare number keeps the shares, so 20 is stored as 20 / 100 = 0.2 and shown as 20 again.
  expect(shown().slice(-5)).toEqual(['20', '3', 'Stirling', '12', '5'])
  type('Fees, Leeds', '1,500')
  // A number with a format of its own ends the shares: 1500 is stored as it is, and the value
  // below shows as 0.12 again.
  expect(shown().slice(-5)).toEqual(['1500', '3', 'Stirling', '0.12', '5'])
  // Typed here mainly for the focus: the cursor is now at Fees and Stirling, the two that the menu
  // offers to delete.
  type('Fees, Stirling', '1,250.50 €')
  await remove('Delete “Fees”')
  expect(shown()).toEqual(['Costs', 'Leeds', '3', 'Stirling', '5'])
  await remove('Delete “Stirling”')
  expect(shown()).toEqual(['Costs', 'Leeds', '3'])
  // What is left can be named, though the cursor was in what has gone.
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
  // The cursor still points at the second row, which no longer exists; placeWithin brings it back
  // to the one that is left.
  await screen.findByRole('menuitem', { name: 'Delete “Leeds”' })
})

test('whoever adds a row or a series writes there next', async () => {
  render(
    <LocaleProvider initial="en">
      <Chart />
    </LocaleProvider>,
  )
  for (const [item, name] of [
    ['Add row', 'Category 3'],
    ['Add column', 'Series 3'],
  ]) {
    fireEvent.click(screen.getByRole('button', { name: 'Add' }))
    fireEvent.click(await screen.findByRole('menuitem', { name: item }))
    // After the row there are eleven fields, and the third from the end is its category. After the
    // column the new name is the third field, following Fees and Costs.
    await expect.poll(() => (document.activeElement as HTMLInputElement).value).toBe(name)
  }
})

test('what is typed before a new row has come waits for it, and is let go where there will be none', async () => {
  const told: string[] = []
  // Notes the events in the order they come, as the test is about their sequence.
  for (const name of [KEEPS_PRESSES, TAKES_KEYS, REFUSES_KEYS]) window.addEventListener(name, () => told.push(name))
  let answer!: (result: { applied: boolean }) => void
  // The chart comes from the argument alone, and onEdit only hands out a promise. So the test
  // decides separately when an edit is answered and when its row appears.
  const table = (categories: readonly string[]) => (
    <LocaleProvider initial="en">
      <ChartTable
        chart={{ ...DATA, categories: [...categories] }}
        place={{ series: 0, row: 0 }}
        onPlace={() => undefined}
        sample={DATA}
        onEdit={() => new Promise(resolve => (answer = resolve))}
      />
    </LocaleProvider>
  )
  const { rerender } = render(table(DATA.categories))
  const addRow = async (): Promise<void> => {
    fireEvent.click(screen.getByRole('button', { name: 'Add' }))
    fireEvent.click(await screen.findByRole('menuitem', { name: 'Add row' }))
  }
  await addRow()
  // Keys are held back at once, before the edit has been answered.
  expect(told).toEqual([KEEPS_PRESSES])
  answer({ applied: true })
  rerender(table([...DATA.categories, 'York']))
  // The larger number of categories runs the effect that focuses the new field, and the held keys
  // go there.
  expect(told).toEqual([KEEPS_PRESSES, TAKES_KEYS])
  await addRow()
  answer({ applied: false })
  // No row follows this time. The refused edit makes the table give up waiting, so the held keys
  // are dropped; slice(2) skips the events of the first round.
  await expect.poll(() => told.slice(2)).toEqual([KEEPS_PRESSES, REFUSES_KEYS])
})

test('numbers are typed one below the other, as in a workbook', () => {
  render(
    <LocaleProvider initial="en">
      <Chart />
    </LocaleProvider>,
  )
  // Taken once and read again at the end: moving about adds and removes no fields, so these
  // elements stay in place.
  const fields = screen.getAllByRole<HTMLInputElement>('textbox')
  const cell = (name: string): HTMLInputElement => screen.getByRole('textbox', { name })
  // Only types and presses the key. The value is applied when the key moves the focus away, or by
  // the field itself on Enter.
  const type = (value: string, key: string, shiftKey = false): void => {
    fireEvent.change(document.activeElement!, { target: { value } })
    fireEvent.keyDown(document.activeElement!, { key, shiftKey })
  }
  act(() => cell('Fees, Leeds').focus())
  type('4300', 'Enter')
  // A row is three fields wide, so Enter goes from field 3 to field 6, the same series one row
  // down.
  expect(document.activeElement).toBe(cell('Fees, Stirling'))
  type('99', 'ArrowUp')
  expect(document.activeElement).toBe(cell('Fees, Leeds'))
  fireEvent.keyDown(document.activeElement!, { key: 'ArrowDown' })
  // There is none below, and no arrow counts.
  type('98', 'ArrowDown')
  // The focus stays, so 98 is still only typed and not applied.
  expect(document.activeElement).toBe(cell('Fees, Stirling'))
  type('97', 'Enter', true)
  // Shift+Enter went up and so applied 97, which replaced both the 99 applied earlier and the 98
  // that was only typed.
  expect(fields.map(({ value }) => value)).toEqual(['Fees', 'Costs', 'Leeds', '4300', '3', 'Stirling', '97', '5'])
})
