/*
 * Adds a diagram and shapes with differing looks through `edit_slides` and then reads the nodes of
 * the slide. The theme is applied by an earlier call, so its colours are there when the shapes are
 * dressed.
 */
import { expect, test } from 'vitest'
import { assistedDeck } from '../../../test/fakes/assisted-deck'
import { pptxBytes } from '../../../test/fakes/pptx'
import { openSlidesDesk } from '../../../test/fakes/slides-desk'
import { ownNodes } from '../deck/nodes'

test('shapes and diagrams of the assistant have colours of the theme, unless it names others', async () => {
  const desk = await openSlidesDesk()
  const tab = await desk.openTab(desk.file('theme.pptx', await pptxBytes({ slides: [''] })))
  const { editor, document, call } = await assistedDeck(tab)
  const colors = { accent1: '#1F4E45', accent2: '#8C3B2E', accent3: '#4A6FA5', accent4: '#6B4E71', accent5: '#1F4E45', accent6: '#8C3B2E' }
  await call('edit_slides', { ops: [{ op: 'applyTheme', name: 'Firm', colors }] })
  const place = { target: { slide: 1 }, offset: { x: 0, y: 0, cx: 4e6, cy: 3e6 } }
  const ops = [
    { ...place, op: 'addSmartArt', layout: 'process', items: ['a', 'b'] },
    { ...place, op: 'addElement', kind: 'rect' },
    { ...place, op: 'addElement', kind: 'rect', stroke: { color: '#000000', widthEmu: 9525 } },
    { ...place, op: 'addElement', kind: 'rect', fill: '#1F4E45', paragraphs: [{ runs: [{ text: 'Read me' }] }] },
    { op: 'applyHeaderFooter', settings: { slideNum: true } },
  ]
  expect((await call('edit_slides', { ops })).output).toContain('"applied":true')
  const [slide] = await editor.readAll()
  // The nodes come in the order of the operations that added them, so the first four names belong
  // to the first four operations.
  const [group, filled, empty, dark] = ownNodes(slide!.slide)
  // Upper case makes the search independent of how the colours are written, and turns the key
  // "color" into "COLOR" below.
  const fills = (group as { children: object[] }).children.map(node => JSON.stringify(node).toUpperCase())
  expect([fills[0]!.includes('#1F4E45'), fills[1]!.includes('#8C3B2E')]).toEqual([true, true])
  // The second rectangle names a stroke, so it is no longer plain and gets no fill from the theme.
  expect([filled, empty].map(node => (node as unknown as { fill: { kind: string } }).fill.kind)).toEqual(['solid', 'none'])
  // White contrasts more with #1F4E45 than the dark text colour does, and the run names no colour
  // of its own.
  expect(JSON.stringify(dark).toUpperCase()).toContain('"COLOR":"#FFFFFF"')
  void document.endAnswer?.()
  editor.close()
  await desk.dispose()
})
