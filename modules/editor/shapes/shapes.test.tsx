// @vitest-environment happy-dom
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { drawForTests } from '../../../test/fakes/react-page'
import { ShapeTable } from '..'

drawForTests()

test('each shape of the table has a name by which it can be told from the others', () => {
  render(<ShapeTable titleOf={group => group} onPick={() => undefined} />)
  const names = screen.getAllByRole('button').map(button => button.getAttribute('aria-label'))
  expect(names).not.toContain('')
  // A set drops what is there twice: two shapes with one name, or one type listed in two groups,
  // would leave it smaller than the list.
  expect(new Set(names).size).toBe(names.length)
})
