/*
 * Calls the tools of the assistant on a deck opened from a file, then checks their answers and
 * what `read_slides` tells afterwards. Each test opens a desk of its own, and ends the answer
 * before it closes the editor and the desk.
 */
import { expect, test } from 'vitest'
import { assistedDeck } from '../../../test/fakes/assisted-deck'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import { openSlidesDesk } from '../../../test/fakes/slides-desk'

test('a chart whose points stand at numbers takes no names for them, unless it becomes another kind', async () => {
  const desk = await openSlidesDesk()
  const { editor, document, call } = await assistedDeck(await desk.openTab(desk.file('chart.pptx', await pptxBytes({ slides: [''] }))))
  const offset = { x: 0, y: 0, cx: 4e6, cy: 3e6 }
  const series = [{ name: 'Fees', values: [10, 20] }]
  const ops = [{ op: 'addChart', target: { slide: 1 }, kind: 'scatter', categories: ['1', '2'], series, offset }]
  await call('edit_slides', { ops })
  // Hands back the output alone, since a refusal arrives there as text too.
  const edit = async (patch: object): Promise<string> => (await call('edit_chart', { slide: 's_1', el: 'e_2', patch })).output
  expect(await edit({ categories: ['Ana', 'Rui'] })).toMatch(/^Nothing was done: the "categories" of a scatter chart are numbers/)
  // Both texts can be read as numbers, so the scatter chart takes them.
  expect(await edit({ categories: ['3', '4.5'] })).toContain('"applied":true')
  // The kind in the patch counts, not the one that the chart still has, so names are allowed in
  // the same call.
  expect(await edit({ kind: 'bar', categories: ['Ana', 'Rui'] })).toContain('"applied":true')
  const { output } = await call('read_slides', { from: 1 })
  expect(output).toContain('"categories":["Ana","Rui"],"series":[{"name":"Fees","values":[10,20]}]')
  void document.endAnswer?.()
  editor.close()
  await desk.dispose()
})

test('lines of a paragraph are told apart, and stay apart when they are written back', async () => {
  const desk = await openSlidesDesk()
  // One paragraph with a break inside, which has to be told as a vertical tab.
  const address = '<a:p><a:r><a:t>Rua do Ouro</a:t></a:r><a:br/><a:r><a:t>Lisboa</a:t></a:r></a:p>'
  const tab = await desk.openTab(desk.file('lines.pptx', await pptxBytes({ slides: [shapeXml({ id: 2, text: address })] })))
  const { editor, document, call } = await assistedDeck(tab)
  const told = async (): Promise<string> => JSON.parse((await call('read_slides', { from: 1 })).output).slides[0].elements[0].text
  expect(await told()).toBe('Rua do Ouro\vLisboa')
  // The tab goes back within a single run. Reading it again shows that the break was neither lost
  // nor turned into a space.
  const paragraphs = [{ runs: [{ text: 'Gold Street\vLisbon' }] }]
  await call('edit_slides', { ops: [{ op: 'setText', target: { slide: 's_1', el: 'e_2' }, paragraphs }] })
  expect(await told()).toBe('Gold Street\vLisbon')
  void document.endAnswer?.()
  editor.close()
  await desk.dispose()
})
