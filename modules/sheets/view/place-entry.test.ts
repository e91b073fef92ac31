// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { Desk } from '../desk/desk'
import type { Layout } from '../grid/layout'
import { placeEntry } from './place-entry'

test('what is told of an entry goes where it can be read', () => {
  // The field needs a parent, because placeEntry sets its marks there.
  document.body.innerHTML = '<div><span></span></div>'
  const field = document.querySelector('span')!
  const selection = { active: { row: 0, column: 0 } }
  const book = { sheet: () => undefined, feature: () => [] }
  // With the entry closed, placeEntry returns before it reads the cell and its style, which this
  // book does not have.
  const desk = { editor: { snapshot: { sheetId: 'One', selection }, book }, entry: { snapshot: { isOpen: false } } } as unknown as Desk
  // The room to the right is 900, 160 and 240; it is compared with 164, 480 and 124, so only the
  // second turns leftwards.
  for (const [x, width, isLeftwards] of [
    [100, 1000, false],
    [840, 1000, true],
    // As little room on either side.
    [60, 300, false],
  ] as const) {
    const options = { width, height: 800, zoom: 1 }
    const boxOf = () => ({ x, y: 100, width: 64, height: 20 })
    placeEntry(desk, field, { options, headingWidth: 40, headingHeight: 20, boxOf } as unknown as Layout)
    expect(field.parentElement!.hasAttribute('data-leftwards'), `${x} of ${width}`).toBe(isLeftwards)
  }
})
