/*
 * Checks refuseUnknownFields against the usage lines that a tab itself lists, so a name missing
 * there shows up here. The tab serves only for that list, and the desk is disposed before the
 * first operation is looked at. Each row then holds an operation and, where it must be refused,
 * words of the refusal.
 */
import { expect, test } from 'vitest'
import { pptxBytes } from '../../../test/fakes/pptx'
import { openSlidesDesk } from '../../../test/fakes/slides-desk'
import { refuseUnknownFields } from './known-fields'

test('what an operation would pass over is refused, and the rest is not', async () => {
  const desk = await openSlidesDesk()
  const tab = await desk.openTab(desk.file('deck.pptx', await pptxBytes({ slides: [''] })))
  await tab.ask('openDeck')
  const usages = await tab.ask('listOperations')
  await desk.dispose()
  const target = { slide: 's_1', el: 'e_2' }
  const runs = [{ text: 'Fees', fontSize: 20, underline: true }]
  for (const [op, unknown] of [
    [{ op: 'setFont', font: { fontSizePt: 24 } }],
    [{ op: 'setFont', font: { size: 24 } }, 'setFont knows no "size"'],
    [{ op: 'setText', group: 'e_1', paragraphs: [{ runs, level: 1, srcPara: 0, align: 'center' }] }],
    [{ op: 'setText', paragraphs: [{ runs: [{ text: 'Fees', sizePt: 20 }] }] }, 'setText knows no "sizePt"'],
    [{ op: 'addTable', rows: 2, cols: 2, offset: { x: 0, y: 0, w: 9, h: 9 } }, 'addTable knows no "w"'],
    [{ op: 'addChart', kind: 'bar', categories: ['a'], series: [{ name: 'b', values: [1] }], offset: { x: 0, y: 0, cx: 9, cy: 9 } }],
    [{ op: 'addElement', kind: 'line', stroke: { color: '#0000FF', widthEmu: 9525 } }],
    [{ op: 'applyTheme', name: 'Blue', colors: { accent3: '#0000FF' } }],
    [{ op: 'setShapeAdjust', adjust: { adj1: 5000 } }],
    [{ op: 'deleteSlide' }],
  ] as const) {
    const check = (): void => refuseUnknownFields([{ target, ...op }], usages)
    // A string given to toThrow needs to be only a part of the message, which also has the index
    // and the usage.
    if (unknown) expect(check).toThrow(unknown)
    else expect(check, JSON.stringify(op)).not.toThrow()
  }
})
