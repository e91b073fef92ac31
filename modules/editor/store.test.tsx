// @vitest-environment happy-dom
import { act, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { drawForTests } from '../../test/fakes/react-page'
import { Store, useStore } from '.'

drawForTests()

test('a component is drawn again only when what it reads has changed', () => {
  const store = new Store({ text: 'a', words: 1, isSaved: true })
  let drawn = 0
  function Status() {
    drawn++
    // The selector makes a new record with each draw, so this holds only because records are
    // compared by their entries and not by identity.
    const { words, isSaved } = useStore(store, ({ words, isSaved }) => ({ words, isSaved }))
    return <p>{`${words} ${isSaved}`}</p>
  }
  render(<Status />)
  // Only `text` is new here, which `Status` does not read, so the count stays at 1.
  act(() => store.change({ text: 'ab' }))
  expect(drawn).toBe(1)
  act(() => store.change({ text: 'ab c', words: 2 }))
  expect([drawn, screen.getByRole('paragraph').textContent]).toEqual([2, '2 true'])
})

test('a component shows what it reads now, also when a map or its own properties change', () => {
  const store = new Store({ pages: new Map<number, string>() })
  function Page({ number }: { number: number }) {
    const known = useStore(store, ({ pages }) => pages)
    const page = useStore(store, ({ pages }) => pages.get(number))
    return <p>{`${page} of ${known.size}`}</p>
  }
  const { rerender } = render(<Page number={1} />)
  act(() =>
    store.change({
      pages: new Map([
        [1, 'first'],
        [2, 'second'],
      ]),
    }),
  )
  expect(screen.getByRole('paragraph').textContent).toBe('first of 2')
  // The store has not changed since the last draw. The second page shows only because a new
  // `number` brings a new `read` function, which makes the hook read the same snapshot again.
  rerender(<Page number={2} />)
  expect(screen.getByRole('paragraph').textContent).toBe('second of 2')
})
