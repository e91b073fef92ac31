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
    const { words, isSaved } = useStore(store, ({ words, isSaved }) => ({ words, isSaved }))
    return <p>{`${words} ${isSaved}`}</p>
  }
  render(<Status />)
  act(() => store.change({ text: 'ab' }))
  expect(drawn).toBe(1)
  act(() => store.change({ text: 'ab c', words: 2 }))
  expect([drawn, screen.getByRole('paragraph').textContent]).toEqual([2, '2 true'])
})

test('a component that reads a map is drawn again when another map takes its place', () => {
  const store = new Store({ pages: new Map<number, string>() })
  function Page() {
    return <p>{useStore(store, ({ pages }) => pages).get(1)}</p>
  }
  render(<Page />)
  act(() => store.change({ pages: new Map([[1, 'first']]) }))
  expect(screen.getByText('first')).toBeTruthy()
})
