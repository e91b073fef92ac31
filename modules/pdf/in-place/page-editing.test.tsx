// @vitest-environment happy-dom
import { fireEvent, render } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { drawForTests } from '../../../test/fakes/react-page'
import { Store } from '../../editor'
import type { PdfDesk } from '../desk/desk'
import { PageEditing } from './PageEditing'

drawForTests()

test('a click is heard though the page is read while the button is down', async () => {
  const view = new Store({ editing: { kind: 'picture', picture: { page: 1 } } })
  // Set once the component asks for the page, so the test decides when the reading ends.
  let read: (page: object) => void
  const desk = {
    view,
    pdf: { pages: [{ width: 600, height: 800 }] },
    marking: { store: new Store({ changes: { texts: [] } }) },
    blocks: { read: () => new Promise(resolve => (read = resolve)) },
    api: { listPageImages: async () => [] },
  } as unknown as PdfDesk
  const { container } = render(
    <section className="pdf-sheet" data-page={0} data-turns={0}>
      <PageEditing desk={desk} index={0} scale={1} />
    </section>,
  )
  // Taken before the page is read, as a pressed button would hold it. If the drawing that follows
  // put another element in its place, the clicks below would land on a detached one and the
  // picture would stay selected.
  const pressed = container.querySelector('.pdf-ground')!
  read!({ text: { toView: [1, 0, 0, 1, 0, 0] }, blocks: [] })
  // The new drawing comes some time after the promise resolves, so the click is repeated until it
  // counts.
  await vi.waitFor(() => {
    fireEvent.click(pressed)
    expect(view.snapshot.editing).toBeUndefined()
  })
})
