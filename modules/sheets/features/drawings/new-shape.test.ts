/*
 * Checks that a line added to a shape's text leaves the paragraphs above it untouched, mixed runs
 * included, and takes alignment and colour from the last one.
 */
import { expect, test } from 'vitest'
import type { Drawing } from '../../model/features/drawings'
import { rewritten } from './new-shape'

test('lines that stay keep their look, and new ones look like the last', () => {
  const paragraphs = [
    { runs: [{ text: 'Due ' }, { text: 'soon', bold: true }] },
    { align: 'ctr', runs: [{ text: 'Paid', color: '#ff0000' }] },
  ]
  const box = { id: '0', kind: 'shape', drawingIndex: 0, text: 'Due soon\nPaid', paragraphs } as unknown as Drawing
  const last = { align: 'ctr', runs: [{ text: 'in full', color: '#ff0000' }] }
  expect(rewritten(box, 'Due soon\nPaid\nin full').paragraphs).toEqual([...paragraphs, last])
})
