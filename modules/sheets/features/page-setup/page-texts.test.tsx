// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test } from 'vitest'
import type { HeaderFooterParts } from '../../../../main/xlsx/contract'
import { LocaleProvider } from '../../../../page/strings'
import { drawForTests } from '../../../../test/fakes/react-page'
import { PageTexts } from './PageTexts'

drawForTests()

test('behind the number of the page one goes on typing', async () => {
  // Keeps the parts in state as a real owner would: PageTexts reports a change by onChange, and
  // the new text reaches its field only when it comes back in parts.
  function Footer() {
    const [parts, setParts] = useState<HeaderFooterParts>({ left: 'Page ' })
    return <PageTexts title="Footer" parts={parts} onChange={next => setParts(next ?? {})} />
  }
  render(
    <LocaleProvider initial="en">
      <Footer />
    </LocaleProvider>,
  )
  // Each part has a button of this name; the first belongs to the left one, which holds the text.
  fireEvent.click(screen.getAllByRole('button', { name: 'Insert' })[0]!)
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Page number' }))
  const field = await screen.findByDisplayValue<HTMLInputElement>('Page &P')
  // "Page " has 5 characters and "&P" 2 more, so a caret right behind the code stands at 7, with
  // nothing selected.
  expect([document.activeElement === field, field.selectionStart, field.selectionEnd]).toEqual([true, 7, 7])
})
